/*
 * Lets a user tick notification channels for a workflow step and then the destinations that belong
 * to the ticked channels. Data comes in through the `step` input and the settings store, passes
 * through computed signals and ends in the template. Edits go out the other way as `Change`
 * functions on `changed`, which the listener has to apply to the step. No selection is stored
 * here, so the computed values follow the input and not the click. When settings exist but yield
 * no destinations, a link leads to the page where they are set up.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { NotificationChannel } from '#shared/notification-channels';
import type { WorkflowStep } from '#shared/workflow/definition';

import { SettingsStore } from '../../../../services/settings-store';
import { type Change, WorkflowEditing } from '../../editing/workflow-editing';
import { toggled } from '../step-edits';
import { stepsTabOf } from '../workflow-address';
import {
  CHANNELS,
  type NotificationTarget,
  isChannelReady,
  listOf,
  notificationTargets,
  toggleChannel,
} from './destinations';

/** Chooses on which channels a step sends its message, and to whom. */
@Component({
  selector: 'qx-notification-choice',
  imports: [RouterLink],
  template: `
    <div class="choices">
      @for (channel of channels(); track channel.id) {
        <label class="qx-choice" [title]="channel.title" [class.faint]="channel.isOff">
          <input
            type="checkbox"
            [checked]="channel.isChosen"
            [disabled]="channel.isOff"
            (change)="toggleChannel(channel.id)"
          />
          {{ channel.label }}
          @if (channel.isOff) {
            <small>Not set up</small>
          }
        </label>
      }
    </div>
    @if (offered().length > 0) {
      <div class="choices targets" role="group" aria-label="Destinations">
        @for (target of offered(); track target.id) {
          <label class="qx-choice">
            <input
              type="checkbox"
              [checked]="targets().includes(target.id)"
              (change)="toggleTarget(target.id)"
            />
            <span>
              <strong>{{ target.label }}</strong> <small>{{ target.detail }}</small>
            </span>
          </label>
        }
      </div>
    }
    @if (isUnconfigured()) {
      <div class="invitation">
        <strong>Add reusable delivery destinations</strong>
        <p>
          Email and Webhook become selectable after an active destination is configured. Configure
          once, then reuse it in every workflow.
        </p>
        <a routerLink="/workflows/notification-channels" [queryParams]="{ returnTo: returnTo() }"
          >Configure notification channels</a
        >
      </div>
    }
  `,
  styleUrl: './notification-choice.css',
})
export class NotificationChoiceComponent {
  /**
   * This is the store's signal, not a snapshot, so the computed values below run again when the
   * settings change.
   */
  private readonly settings = inject(SettingsStore).settings;
  private readonly editing = inject(WorkflowEditing);

  /**
   * Must be bound by the parent, as a required input throws when it is read without a value.
   */
  readonly step = input.required<WorkflowStep>();
  readonly changed = output<Change<WorkflowStep>>();

  /**
   * Missing settings and settings without destinations both give `[]`; `isUnconfigured` tells the
   * two apart.
   */
  private readonly known = computed(() => {
    const settings = this.settings();
    return settings ? notificationTargets(settings) : [];
  });
  protected readonly isUnconfigured = computed(
    () => this.settings() !== null && this.known().length === 0,
  );
  /**
   * Holds ids as the step stores them, which may include some that `known` no longer contains.
   */
  protected readonly targets = computed(() => listOf(this.step(), 'targets'));
  protected readonly channels = computed(() => {
    const settings = this.settings();
    const chosen = listOf(this.step(), 'channels');
    return CHANNELS.map((channel) => {
      // Without settings, a channel that has a `missing` text counts as not ready, so it is
      // disabled unless the step already uses it.
      const isReady = !channel.missing || (settings && isChannelReady(channel.id, settings));
      const isChosen = chosen.includes(channel.id);
      // What was chosen can always be taken back.
      const isOff = !isReady && !isChosen;
      // For a channel that is not ready, chosen gives `isOff` false and a usable checkbox, and not
      // chosen gives `isOff` true; both show the `missing` text as title.
      return { ...channel, isChosen, isOff, title: isReady ? channel.hint : channel.missing };
    });
  });
  /** Those of the chosen channels, and what was chosen but is gone. */
  protected readonly offered = computed((): readonly NotificationTarget[] => {
    const channels = listOf(this.step(), 'channels');
    const known = this.known();
    // Compares with every known destination, not just those of the chosen channels, so a known
    // target whose channel is unticked is not reported as lost.
    const lost = this.targets().filter((id) => !known.some((target) => target.id === id));
    // Known destinations come first and lost ones last. The `toast` type on a lost entry only
    // completes the `NotificationTarget` shape; the template shows label and detail.
    return [
      ...known.filter(({ type }) => channels.includes(type)),
      ...lost.map((id) => ({ id, label: id, type: 'toast' as const, detail: 'Not available' })),
    ];
  });
  /**
   * Goes into the link's query parameters, so that the settings page is told which workflow's
   * steps tab the user came from.
   */
  protected readonly returnTo = computed(() => stepsTabOf(this.editing.workflow()));

  /**
   * The call inside the arrow function reaches the imported `toggleChannel`, because the method is
   * only reachable through `this`.
   */
  protected toggleChannel(channel: NotificationChannel): void {
    const targets = this.known();
    this.changed.emit((step) => toggleChannel(step, channel, targets));
  }

  protected toggleTarget(id: string): void {
    // The current list is taken from the step that the function receives, so two quick toggles
    // applied in turn both count.
    this.changed.emit((step) => {
      step.inputs['targets'] = toggled(listOf(step, 'targets'), id);
    });
  }
}
