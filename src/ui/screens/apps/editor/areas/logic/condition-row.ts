/*
 * Edits one condition: a field, an operator and, where the operator needs it, something to compare
 * with. That is either a typed value or another field, and the presence of `compareFieldId`
 * decides which control the template shows. The component changes nothing itself; it emits
 * functions that the parent applies to the condition with the matching id. The last remaining
 * condition cannot be removed here, because its button is disabled.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { FormCondition } from '#shared/forms/condition';

import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import type { Change } from '../../../../../services/editing/record-editing';
import { FormBuilder } from '../../form-builder';
import { hasValue, operatorOptions } from './logic-choices';
import { ValueInputComponent } from './value-input';

/** What a rule asks of one field. */
@Component({
  selector: 'qx-condition-row',
  imports: [IconButtonComponent, SelectComponent, ValueInputComponent],
  template: `
    @let item = condition();
    <qx-select
      ariaLabel="Field"
      placeholder="Choose a field"
      [options]="builder.fieldReferenceOptions()"
      [value]="item.fieldId || null"
      (valueChange)="$event && setField($event)"
    />
    <qx-select
      ariaLabel="Operator"
      [searchable]="false"
      [options]="operators()"
      [value]="item.operator"
      (valueChange)="$event && set({ operator: $event })"
    />
    <button
      small
      qxIconButton="trash"
      label="Remove condition"
      [title]="isOnly() ? 'A rule needs a condition: remove the rule instead' : undefined"
      [disabled]="isOnly()"
      (click)="removed.emit()"
    ></button>
    @if (hasValue(item)) {
      @if (item.compareFieldId) {
        <qx-select
          ariaLabel="Compared with"
          [options]="others()"
          [value]="item.compareFieldId"
          (valueChange)="$event && set({ compareFieldId: $event })"
        />
      } @else {
        <qx-value-input
          isPart
          [field]="field()"
          [value]="item.value"
          (entered)="set({ value: $event })"
        />
      }
      <label class="qx-choice">
        <input
          #compares
          type="checkbox"
          [checked]="!!item.compareFieldId"
          [disabled]="others().length === 0"
          (change)="toggleFieldComparison(compares.checked)"
        />
        Compare field
      </label>
    }
  `,
  styleUrl: './logic-row.css',
})
export class ConditionRowComponent {
  protected readonly builder = inject(FormBuilder);

  readonly condition = input.required<FormCondition>();
  /** Without it, the rule would always apply. */
  readonly isOnly = input(false);
  /**
   * Emits a function to run on the condition in the layout, so that keys it does not name stay as
   * they are.
   */
  readonly changed = output<Change<FormCondition>>();
  readonly removed = output();

  protected readonly hasValue = hasValue;
  /**
   * Depends on the current operator: a condition with 'date-before' lists the date operators too,
   * and they vanish from the list once another operator is chosen.
   */
  protected readonly operators = computed(() => operatorOptions(this.condition().operator));
  /**
   * Undefined when the id matches no field; the value input then falls back to plain text.
   */
  protected readonly field = computed(() =>
    this.builder.fields().find(({ id }) => id === this.condition().fieldId),
  );
  /**
   * Leaves out the field being tested. When nothing remains, the template disables the comparison
   * checkbox.
   */
  protected readonly others = computed(() =>
    this.builder.fieldReferenceOptions().filter(({ value }) => value !== this.condition().fieldId),
  );

  protected set(values: Partial<FormCondition>): void {
    this.changed.emit((condition) => void Object.assign(condition, values));
  }

  /** No other field has the same answers. */
  protected setField(fieldId: string): void {
    // Picking the current field again must not cost the user the value, so only a real change
    // empties it.
    if (fieldId !== this.condition().fieldId) this.set({ fieldId, value: '' });
  }

  /**
   * Switches between the two kinds of comparison. Ticking starts with the first other field;
   * unticking deletes the key, which brings the value input back. `value` is not touched in either
   * case, so with 'Berlin' entered, ticking and unticking shows 'Berlin' again.
   */
  protected toggleFieldComparison(isOn: boolean): void {
    const compareFieldId = this.others()[0]?.value;
    this.changed.emit((condition) => {
      // With no other field to offer, the key is deleted even when the box is ticked, so an
      // undefined id is not stored.
      if (isOn && compareFieldId) condition.compareFieldId = compareFieldId;
      else delete condition.compareFieldId;
    });
  }
}
