/*
 * Draws a checkbox for each choice and keeps the ticked values as a list, in the order they were
 * ticked.
 */
import { Component, computed } from '@angular/core';

import { FieldDirective, rowsOf } from '../../field-control';

/** Any number of choices. */
@Component({
  selector: 'qx-choices-field',
  template: `
    @for (choice of control().choices(); track choice.value) {
      <label class="qx-choice">
        <input
          #box
          type="checkbox"
          [attr.aria-invalid]="isInvalid() || null"
          [disabled]="isLocked()"
          [checked]="chosen().has(choice.value)"
          (change)="toggleMultiValue(choice.value, box.checked)"
        />
        {{ choice.label }}
      </label>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(11rem, 100%), 1fr));
      gap: 0 var(--qx-space-4);
      max-height: 16rem;
      /* Room for the focus of the boxes at the edge. */
      margin-inline: -3px;
      overflow: auto;
    }

    .qx-choice {
      min-height: var(--qx-control);
      padding-inline-start: 3px;
    }
  `,
})
export class ChoicesFieldComponent extends FieldDirective {
  /**
   * A set, so that each box finds its state without a search through the list.
   */
  protected readonly chosen = computed(() => new Set(rowsOf(this.value())));

  protected toggleMultiValue(option: string, isChosen: boolean): void {
    // Taking the option out first means it can't be in the list twice. Ticking it again puts it
    // last: from ["a", "b"], a off and on gives ["b", "a"].
    const others = rowsOf(this.value()).filter((value) => value !== option);
    this.set(isChosen ? [...others, option] : others);
  }
}
