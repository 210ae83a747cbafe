/*
 * Sets how many entries a repeating field may have and starts with, and whether its rows can be
 * reordered or duplicated. The number inputs are drawn from one list of limits, and what is typed
 * is brought into range before it goes out through the inherited set(). The checkboxes emit
 * directly, and which of them appear depends on the type of the field.
 */
import { Component } from '@angular/core';

import { clampInteger } from '#shared/forms/numbers';
import { FORM_LIMITS } from '#shared/forms/limits';
import type { AppFormField } from '#shared/records/app';

import { FieldPartDirective } from './field-part';

type Limit = 'minItems' | 'maxItems' | 'initialItems';

/** How many rows people can enter, and what they can do with them. */
@Component({
  selector: 'qx-row-limits',
  template: `
    @for (limit of limits; track limit.key) {
      <label class="qx-field">
        <span class="qx-label">{{ limit.label }}</span>
        <input
          #count
          type="number"
          class="qx-input"
          [min]="limit.least"
          [max]="most"
          [value]="field()[limit.key] ?? ''"
          [placeholder]="limit.default"
          (change)="setLimit(limit.key, limit.least, count)"
        />
      </label>
    }
    @if (field().type === 'array') {
      <label class="qx-choice">
        <input
          #reorder
          type="checkbox"
          [checked]="field().allowReorder === true"
          (change)="set({ allowReorder: reorder.checked })"
        />
        Allow row reordering
      </label>
    }
    @if (field().type !== 'group') {
      <label class="qx-choice">
        <input
          #duplicate
          type="checkbox"
          [checked]="field().allowDuplicate === true"
          (change)="set({ allowDuplicate: duplicate.checked })"
        />
        Allow row duplication
      </label>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(3, minmax(0, 1fr));
      gap: var(--qx-space-3);
    }

    .qx-choice {
      grid-column: 1 / -1;
    }

    .qx-choice + .qx-choice {
      margin-top: calc(-1 * var(--qx-space-1));
    }
  `,
})
export class RowLimitsComponent extends FieldPartDirective {
  /**
   * Serves as the max of the inputs and again as the upper bound in setLimit, because the max
   * attribute does not keep people from typing a larger number.
   */
  protected readonly most = FORM_LIMITS.arrayItems;
  /**
   * 'least' is the lower bound for both the input and the stored number. 'default' is only a
   * placeholder, shown while the limit is unset and never stored from here.
   */
  protected readonly limits: readonly {
    readonly key: Limit;
    readonly label: string;
    readonly least: number;
    readonly default: string;
  }[] = [
    { key: 'minItems', label: 'Minimum entries', least: 0, default: '0' },
    { key: 'maxItems', label: 'Maximum entries', least: 1, default: '100' },
    { key: 'initialItems', label: 'Initial entries', least: 0, default: '0' },
  ];

  protected setLimit(key: Limit, least: number, input: HTMLInputElement): void {
    // An emptied input removes the limit instead of storing 0, since Number('') would be 0.
    const count = input.value === '' ? undefined : clampInteger(input.value, least, this.most);
    this.set({ [key]: count } satisfies Partial<Pick<AppFormField, Limit>>);
    // Angular writes [value] only when the bound value changes. If -5 is typed over a stored 0 and
    // comes back as 0, the binding sees no difference, and the input would go on showing -5
    // without this line.
    input.value = String(count ?? '');
  }
}
