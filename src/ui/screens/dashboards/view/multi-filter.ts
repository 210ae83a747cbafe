/*
 * A button that opens a panel of checkboxes for the values of one filter. It keeps no selection of
 * its own: the chosen set follows from the value input, and each tick emits a whole new list,
 * which the parent has to pass back in before the checkboxes and the summary agree with it.
 */
import { Component, computed, input, output, viewChild } from '@angular/core';

import { isBlank, valueText } from '#shared/dashboards/record-value';

import { IconComponent } from '../../../kit/icon/icon';
import { FloatingPanelDirective } from '../../../kit/menu/floating-panel';
import { type PanelPlace, positionsAt } from '../../../kit/menu/panel-place';
import type { FilterOption } from '../filter-options';

const positions = positionsAt(4, ['below-start', 'above-start', 'below-end', 'above-end']);

/** Chooses any number of values of a filter. */
@Component({
  selector: 'qx-multi-filter',
  imports: [FloatingPanelDirective, IconComponent],
  template: `
    <button
      #trigger
      type="button"
      class="qx-input"
      aria-haspopup="dialog"
      [attr.aria-expanded]="panel().isOpen()"
      [attr.aria-label]="label() + ': ' + summary()"
      (click)="panel().toggle()"
    >
      <span>{{ summary() }}</span>
      <qx-icon name="chevron-down" [size]="14" />
    </button>
    <ng-template [qxFloatingPanel]="trigger" [place]="place" tabInside>
      <div class="qx-popover" role="group" [attr.aria-label]="label()">
        @for (option of choices(); track option.value) {
          <label class="qx-choice">
            <input
              type="checkbox"
              [checked]="chosen().has(option.value)"
              (change)="toggle(option.value)"
            />
            {{ option.label }}
          </label>
        } @empty {
          <p>No options</p>
        }
        <button type="button" class="qx-button qx-button-small" (click)="clear()">Clear</button>
      </div>
    </ng-template>
  `,
  styles: `
    button.qx-input {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
      text-align: start;
      cursor: pointer;
    }

    span {
      flex: 1;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .qx-popover {
      display: grid;
      gap: var(--qx-space-2);
      justify-items: start;
      max-height: 20rem;
      padding: var(--qx-space-3);
      overflow: auto;
    }

    p {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
    }
  `,
})
export class MultiFilterComponent {
  readonly label = input('');
  readonly options = input<readonly FilterOption[]>([]);
  /** A list, or the only chosen value. */
  readonly value = input<unknown>();
  readonly valueChange = output<readonly string[]>();

  protected readonly panel = viewChild.required(FloatingPanelDirective);
  /**
   * Keeps the panel at least as wide as its button.
   */
  protected readonly place = (trigger: DOMRect): PanelPlace => ({
    positions,
    minWidth: Math.round(trigger.width),
  });
  /**
   * The empty value stands for no choice. Here an empty set says that, and the Clear button brings
   * it about.
   */
  protected readonly choices = computed(() => this.options().filter(({ value }) => value !== ''));
  protected readonly chosen = computed(() => {
    // Both forms become a list: "x" gives ["x"], and ["x", "y"] stays as it is. Blank entries are
    // dropped, so an unset value chooses nothing.
    const values = [this.value()].flat().filter((value) => !isBlank(value));
    // Compared as texts, because the values of the options are texts. The set also drops
    // duplicates.
    return new Set(values.map(valueText));
  });
  protected readonly summary = computed(() => {
    // A set keeps the order of insertion. Three values leave two in more, which gives "3
    // selected".
    const [first, ...more] = this.chosen();
    if (first === undefined) return 'All';
    if (more.length > 0) return `${more.length + 1} selected`;
    // A chosen value that is not among the options is still shown, by its own text.
    return this.choices().find(({ value }) => value === first)?.label ?? first;
  });

  protected toggle(value: string): void {
    // The order is that of choosing: with a and b chosen, toggling a emits [b], and toggling it
    // once more after that has come back emits [b, a].
    const others = [...this.chosen()].filter((other) => other !== value);
    this.valueChange.emit(this.chosen().has(value) ? others : [...others, value]);
  }

  protected clear(): void {
    // Clearing closes the panel, while a toggle leaves it open for the next choice.
    this.panel().close();
    this.valueChange.emit([]);
  }
}
