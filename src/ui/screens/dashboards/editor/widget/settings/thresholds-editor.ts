/*
 * Shows the threshold rules of the widget draft as rows to edit, and below them whether and how to
 * alert. It keeps no copy of either: both are computed from the display options of the draft, each
 * edit writes a new list or alert back through setDisplay(), and the rows follow from that. Rules
 * are known by their position alone, and their order matters because the first one that is met
 * decides. The dashboard store is read only for the limit on records.
 */
import { Component, computed, inject } from '@angular/core';

import type { ThresholdRule, Tone, WidgetAlert } from '#shared/dashboards/definition';
import { valueText } from '#shared/dashboards/record-value';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import type { SelectOption } from '../../../../../kit/select/select-option';
import { DashboardStore } from '../../../dashboard-store';
import { WidgetDraft } from './widget-draft';

/**
 * The list of channels is optional, so undefined has to be taken off before its element type can
 * be read.
 */
type Channel = NonNullable<WidgetAlert['channels']>[number];

/**
 * Only 'between' shows the second value field. Changing to another operator hides that field but
 * leaves valueSecondary in the rule, so it is back when 'between' is chosen again.
 */
const OPERATORS: readonly SelectOption<ThresholdRule['operator']>[] = [
  { value: 'greater_than', label: 'Above' },
  { value: 'less_than', label: 'Below' },
  { value: 'between', label: 'Between' },
  { value: 'equals', label: 'Equals' },
];

/**
 * The value 'danger' ties three places together: hasCritical looks for it, add() starts with it,
 * and the note in the template names its label. Change them together.
 */
const STATUSES: readonly SelectOption<Tone>[] = [
  { value: 'success', label: 'Good (green)' },
  { value: 'info', label: 'Info (blue)' },
  { value: 'warning', label: 'Warning (amber)' },
  { value: 'danger', label: 'Critical (red)' },
];

/**
 * The order here is that of the checkboxes. The stored list has the order in which channels were
 * chosen.
 */
const CHANNELS: readonly { readonly id: Channel; readonly label: string }[] = [
  { id: 'desktop', label: 'Desktop notification' },
  { id: 'toast', label: 'In Orvane' },
  { id: 'slack', label: 'Webhook (Slack, Teams…)' },
  { id: 'email', label: 'Email' },
];

/** From which value on something needs attention, and who hears of it. */
@Component({
  selector: 'qx-widget-thresholds-editor',
  imports: [IconButtonComponent, IconComponent, SelectComponent],
  template: `
    <section aria-label="Thresholds">
      <div class="heading">
        <h4>Thresholds</h4>
        <button type="button" class="qx-button qx-button-small" (click)="add()">+ Add</button>
      </div>
      <p class="qx-hint">The first rule the value meets sets its colour and badge.</p>
      <ul>
        @for (rule of rules(); track $index) {
          <li class="row">
            <qx-select
              ariaLabel="Rule"
              [searchable]="false"
              [options]="operators"
              [value]="rule.operator"
              (valueChange)="$event && set($index, { operator: $event })"
            />
            <input
              #value
              class="qx-input short"
              aria-label="Value"
              placeholder="value"
              [value]="valueText(rule.value)"
              (input)="set($index, { value: value.value })"
            />
            @if (rule.operator === 'between') {
              <input
                #upper
                class="qx-input short"
                aria-label="Highest value"
                placeholder="and"
                [value]="valueText(rule.valueSecondary)"
                (input)="set($index, { valueSecondary: upper.value })"
              />
            }
            <qx-select
              ariaLabel="Status"
              [searchable]="false"
              [options]="statuses"
              [value]="rule.statusVariant ?? null"
              (valueChange)="$event && set($index, { statusVariant: $event })"
            />
            <input
              #badge
              class="qx-input"
              aria-label="Badge"
              placeholder="badge"
              [value]="rule.badgeLabel ?? ''"
              (input)="set($index, { badgeLabel: badge.value || undefined })"
            />
            <button
              qxIconButton="trash"
              small
              label="Remove this rule"
              (click)="remove($index)"
            ></button>
          </li>
        }
      </ul>

      <label class="qx-choice">
        <input
          #alerting
          type="checkbox"
          [checked]="alert().enabled"
          (change)="setAlert(alerting.checked)"
        />
        Alert me when this turns Critical — and when it recovers
      </label>
      @if (alert().enabled) {
        @if (!hasCritical()) {
          <p class="qx-note qx-tone-warning" role="status">
            <qx-icon name="warning" [size]="15" />Nothing is watched yet: add a rule with the status
            “Critical (red)”.
          </p>
        }
        @if (rowLimit(); as limit) {
          <p class="qx-note qx-tone-warning" role="status">
            <qx-icon name="warning" [size]="15" />Only the first
            {{ limit.toLocaleString() }} records count. A total in the statement itself, such as
            SELECT sum(amount), counts all rows.
          </p>
        }
        <div class="row channels" role="group" aria-label="Ways to alert">
          @for (channel of channels; track channel.id) {
            <label class="qx-choice">
              <input
                #chosen
                type="checkbox"
                [checked]="alert().channels?.includes(channel.id)"
                (change)="setChannel(channel.id, chosen.checked)"
              />
              {{ channel.label }}
            </label>
          }
        </div>
        <p class="qx-hint">
          Checked every 5 minutes with the dashboard's default filters, whether or not it is open.
          Webhook and email use the destinations set up in Settings → Notifications.
        </p>
      }
    </section>
  `,
  styleUrl: './settings-tab.css',
  styles: `
    .channels {
      column-gap: var(--qx-space-4);
    }
  `,
})
export class ThresholdsEditorComponent {
  private readonly draft = inject(WidgetDraft);
  private readonly store = inject(DashboardStore);

  /** The source of the widget, as it is stored, holds more records than these. */
  protected readonly rowLimit = computed(
    () => this.store.widgetStates().get(this.draft.widget().id)?.result?.sourceRowLimit,
  );
  protected readonly operators = OPERATORS;
  protected readonly statuses = STATUSES;
  protected readonly channels = CHANNELS;
  /**
   * A template reaches only members of its class, so the imported function is made one.
   */
  protected readonly valueText = valueText;

  /**
   * A widget without thresholds reads as an empty list, so the methods below can copy it without a
   * check.
   */
  protected readonly rules = computed(() => this.draft.display().thresholds ?? []);
  /**
   * Without a stored alert, enabled is undefined, which leaves the checkbox off and the channels
   * hidden.
   */
  protected readonly alert = computed(() => this.draft.display().alert ?? {});
  /**
   * Decides about the note that nothing is watched, which shows only while alerts are on.
   */
  protected readonly hasCritical = computed(() =>
    this.rules().some(({ statusVariant }) => statusVariant === 'danger'),
  );

  /**
   * The new rule goes last, so those before it keep precedence. Its value is empty, and
   * WidgetDraft.result() drops it if it stays that way.
   */
  protected add(): void {
    const rule: ThresholdRule = { operator: 'greater_than', value: '', statusVariant: 'danger' };
    this.draft.setDisplay({ thresholds: [...this.rules(), rule] });
  }

  /**
   * Merges the change into one rule and leaves the others as they are. With a rule { operator:
   * 'greater_than', value: '80' } at 0, set(0, { operator: 'between' }) keeps the '80'. A cleared
   * badge arrives as undefined, which overwrites the old label here and disappears in
   * WidgetDraft.result(). Values arrive as the text of the input, not as numbers.
   */
  protected set(index: number, change: Partial<ThresholdRule>): void {
    // Builds a new list instead of writing into the rule, because that object may still belong to
    // the widget that the dashboard keeps.
    const thresholds = this.rules().map((rule, position) =>
      position === index ? { ...rule, ...change } : rule,
    );
    this.draft.setDisplay({ thresholds });
  }

  /**
   * The rules after it move up by one, so positions taken before the call no longer fit.
   */
  protected remove(index: number): void {
    this.draft.setDisplay({ thresholds: this.rules().toSpliced(index, 1) });
  }

  /** Begins with the ways that need no set-up. */
  protected setAlert(enabled: boolean): void {
    // Only a missing list gets the two defaults. Someone who unchecked every channel has an empty
    // list, and that is kept. Turning alerts off keeps the channels as well, so they are there
    // when alerts are turned on again.
    const channels = this.alert().channels ?? ['desktop', 'toast'];
    this.draft.setDisplay({ alert: { ...this.alert(), enabled, channels } });
  }

  /**
   * Takes the channel out first and puts it back at the end if chosen, so it can't be listed
   * twice. From ['desktop', 'toast'], choosing 'slack' gives ['desktop', 'toast', 'slack'], and
   * unchecking 'desktop' gives ['toast'].
   */
  protected setChannel(id: Channel, isChosen: boolean): void {
    const others = (this.alert().channels ?? []).filter((channel) => channel !== id);
    const channels = isChosen ? [...others, id] : others;
    // The spread keeps enabled, so unchecking the last channel does not turn the alert off.
    this.draft.setDisplay({ alert: { ...this.alert(), channels } });
  }
}
