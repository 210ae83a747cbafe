/*
 * Builds fields, conditions, actions, rules, calculations and layouts for tests, with defaults for
 * what a test does not care about.
 */
import type { FormCondition } from '#shared/forms/condition';
import type { FormCalculation, LogicAction, LogicRule } from '#shared/forms/layout';
import type { AppFormField, FormLayout } from '#shared/records/app';

/** A text field whose id is its key, unless told otherwise. */
export const field = (id: string, more: Partial<AppFormField> = {}): AppFormField => ({
  id,
  key: id,
  label: id,
  type: 'text',
  required: false,
  width: 'full',
  ...more,
});

/**
 * The id comes from field and operator, so two conditions on one field with the same operator
 * share it.
 */
export const when = (
  fieldId: string,
  operator: FormCondition['operator'],
  value?: unknown,
): FormCondition => ({ id: `${fieldId}-${operator}`, fieldId, operator, value });

/**
 * Spread last, more can replace a default, as with a target of 'page'.
 */
export const act = (
  type: LogicAction['type'],
  targetId: string,
  more: Partial<LogicAction> = {},
): LogicAction => ({ id: `${type}-${targetId}`, type, target: 'field', targetId, ...more });

export const rule = (
  id: string,
  conditions: FormCondition[],
  actions: LogicAction[],
): LogicRule => ({ id, name: id, enabled: true, when: { operator: 'and', conditions }, actions });

/**
 * A calculation for 'total' gets the id make-total and the name "make total", which is the name
 * that messages show.
 */
export const calculate = (
  targetFieldId: string,
  operation: FormCalculation['operation'],
  sourceFieldIds: string[],
  precision?: number,
): FormCalculation => ({
  id: `make-${targetFieldId}`,
  name: `make ${targetFieldId}`,
  targetFieldId,
  operation,
  sourceFieldIds,
  precision,
});

export const layout = (more: Partial<FormLayout> = {}): FormLayout => ({
  mode: 'default',
  orientation: 'horizontal',
  sections: [],
  ...more,
});
