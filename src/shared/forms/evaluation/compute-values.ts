import { applyCalculation, inDependencyOrder } from '#shared/forms/evaluation/calculation';
import { EMPTY_GROUP, evaluateConditionGroup } from '#shared/forms/evaluation/conditions';
import { coerceFieldValue } from '#shared/forms/field-value';
import type { FieldsById, FormValues } from '#shared/forms/form-values';
import { fieldsById, fieldValueById, isEmptyValue, valueOfKey } from '#shared/forms/form-values';
import type { FormCalculation, LogicAction, LogicRule } from '#shared/forms/layout';
import type { AppFormField, FormLayout } from '#shared/records/app';

type TypedFields = ReadonlyMap<string, AppFormField>;

/** Rules that change values for each other settle in a few rounds. Those in a circle never do. */
const MOST_ROUNDS = 10;

/** The values after all that calculations and rules write. The given ones stay as they are. */
export function computeFormValues(
  fields: readonly AppFormField[],
  layout: FormLayout | null | undefined,
  values: Readonly<FormValues>,
): FormValues {
  const result = { ...values };
  const byId = fieldsById(fields);
  const calculations = inDependencyOrder(layout?.calculations ?? []);
  const calculate = () => {
    for (const calculation of calculations) applyCalculation(calculation, result, byId);
  };
  // Rules see results, never what was calculated before the last key was pressed.
  calculate();
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const before = { ...result };
    applyRules(layout?.rules ?? [], result, byId, calculations);
    if (fields.every(({ key }) => result[key] === before[key])) break;
    calculate();
  }
  return result;
}

function applyRules(
  rules: readonly LogicRule[],
  values: FormValues,
  fields: TypedFields,
  calculations: readonly FormCalculation[],
): void {
  for (const rule of rules) {
    if (!ruleHolds(rule, fields, values)) continue;
    for (const action of rule.actions ?? []) {
      // Over anything else, nobody could type into the field.
      const unwanted =
        action.type === 'set-default' &&
        !isEmptyValue(fieldValueById(fields, values, action.targetId));
      if (!unwanted) applyValueAction(action, values, fields, calculations);
    }
  }
}

export const ruleHolds = (
  { enabled, when }: LogicRule,
  fields: FieldsById,
  values: Readonly<FormValues>,
): boolean => enabled !== false && evaluateConditionGroup(when ?? EMPTY_GROUP, fields, values);

/** Writes what the action gives its field. What it wrote stays when its rule holds no longer. */
export function applyValueAction(
  action: LogicAction,
  values: FormValues,
  fields: TypedFields,
  calculations: readonly FormCalculation[],
): void {
  const target = action.target === 'field' && fields.get(action.targetId);
  if (!target) return;
  switch (action.type) {
    case 'set-value':
    case 'set-default':
      return write(values, target, action.value);
    case 'clear-value':
      return write(values, target, null);
    case 'copy-value':
      if (!action.sourceFieldId) return;
      return write(values, target, fieldValueById(fields, values, action.sourceFieldId));
    case 'calculate': {
      const calculation = calculations.find(({ id }) => id === action.calculationId);
      if (calculation) applyCalculation(calculation, values, fields);
    }
  }
}

/**
 * The value as the field's control edits it. A list or a record is copied, but only when it differs:
 * what is drawn from it stays.
 */
function write(values: FormValues, field: AppFormField, given: unknown): void {
  const value = coerceFieldValue(field, given);
  const current = valueOfKey(values, field.key);
  const same = typeof value === 'object' && JSON.stringify(value) === JSON.stringify(current);
  if (!same) values[field.key] = structuredClone(value);
}
