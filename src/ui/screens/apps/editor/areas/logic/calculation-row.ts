/*
 * Edits one calculation: the field it fills, its operation and the ordered list of fields it
 * reads. Changes to the calculation alone go through `set`, which finds it by id in the layout
 * being edited. A new target also alters the fields themselves and therefore takes a separate
 * path. The labels and the remaining choices are derived from the builder, so they follow the
 * form.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { FormCalculation } from '#shared/forms/layout';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import { FormBuilder } from '../../form-builder';
import { OpenApp } from '../../open-app';
import { OPERATION_OPTIONS } from './logic-choices';
import { retargetCalculation } from './logic-edits';

/**
 * At this number of sources `others` becomes empty, which leaves nothing to add until one is
 * removed.
 */
const MOST_SOURCES = 50;

/** A field that others fill. */
@Component({
  selector: 'qx-calculation-row',
  imports: [IconButtonComponent, IconComponent, SelectComponent],
  templateUrl: './calculation-row.html',
  styleUrl: './calculation-row.css',
})
export class CalculationRowComponent {
  private readonly open = inject(OpenApp);
  protected readonly builder = inject(FormBuilder);

  readonly calculation = input.required<FormCalculation>();
  readonly removed = output();

  protected readonly operations = OPERATION_OPTIONS;
  /** In the order in which they are subtracted, divided or joined. */
  protected readonly sources = computed(() => {
    const labels = new Map(
      this.builder.fieldReferenceOptions().map(({ value, label }) => [value, label]),
    );
    // Maps the stored ids, not the known fields, so the order is kept and an id without a field
    // remains visible and can be removed.
    return this.calculation().sourceFieldIds.map((id) => ({
      id,
      label: labels.get(id) ?? 'Missing field',
    }));
  });
  protected readonly others = computed(() => {
    const { sourceFieldIds } = this.calculation();
    if (sourceFieldIds.length >= MOST_SOURCES) return [];
    return this.builder
      .fieldReferenceOptions()
      .filter(({ value }) => !sourceFieldIds.includes(value));
  });
  /**
   * Issues name the part they concern by id; those of other parts of the form are left out.
   */
  protected readonly issues = computed(() =>
    this.builder.healthIssues().filter(({ componentId }) => componentId === this.calculation().id),
  );

  /**
   * Looks the calculation up again inside the edit, since the input is only there to be read. If
   * it has gone, nothing is changed.
   */
  protected set(values: Partial<FormCalculation>): void {
    const { id } = this.calculation();
    this.open.editLayout(({ calculations }) => {
      const calculation = calculations.find((each) => each.id === id);
      if (calculation) Object.assign(calculation, values);
    });
  }

  /**
   * Uses `edit` because fields change as well as layout: the new target gets `calculationId` and
   * becomes read-only, while the former one loses both marks.
   */
  protected setTarget(fieldId: string): void {
    this.open.edit((draft) => retargetCalculation(draft, this.calculation().id, fieldId));
  }

  protected addSource(fieldId: string): void {
    // Appends, since the position counts: adding c to [a, b] gives [a, b, c], and removing a then
    // makes b the first operand.
    this.set({ sourceFieldIds: [...this.calculation().sourceFieldIds, fieldId] });
  }

  protected removeSource(fieldId: string): void {
    const { sourceFieldIds } = this.calculation();
    this.set({ sourceFieldIds: sourceFieldIds.filter((id) => id !== fieldId) });
  }
}
