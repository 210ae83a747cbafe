/*
 * Decides whether conditions hold for the current values of a form. A group walks through its
 * conditions and inner groups; each condition fetches its left side from a field and its right
 * side from another field or from itself, and hands both to the test that its operator names. The
 * functions keep no state, so the same values give the same answer.
 */
import type { FormCondition, FormConditionGroup } from '#shared/forms/condition';
import { dateTimeValue } from '#shared/forms/evaluation/dates';
import type { FieldsById, FormValues } from '#shared/forms/form-values';
import {
  comparableValue,
  compareValues,
  fieldValueById,
  isEmptyValue,
  valueContains,
  valueText,
} from '#shared/forms/form-values';

/** Read in the place of a missing group. It always holds. */
export const EMPTY_GROUP: FormConditionGroup = { operator: 'and', conditions: [] };

type Test = (left: unknown, right: unknown) => boolean;

/**
 * Turns a test round, so that a pair such as "contains" and "not-contains" cannot drift apart.
 */
const not =
  (test: Test): Test =>
  (left, right) =>
    !test(left, right);

const equals: Test = (left, right) => comparableValue(left) === comparableValue(right);
/**
 * In a text, "selected" wants the whole value: "abc" contains "bc", but "bc" is not selected in
 * it.
 */
const selected: Test = (left, right) =>
  Array.isArray(left) ? valueContains(left, right) : equals(left, right);

/**
 * A date that cannot be read is NaN and fails all four date tests, so "date-on-or-after" must not
 * be written as `not` of "date-before".
 */
const TESTS: Readonly<Record<FormCondition['operator'], Test>> = {
  equals,
  'not-equals': not(equals),
  contains: valueContains,
  'not-contains': not(valueContains),
  'starts-with': (left, right) => valueText(left).startsWith(valueText(right)),
  'ends-with': (left, right) => valueText(left).endsWith(valueText(right)),
  'greater-than': (left, right) => compareValues(left, right) > 0,
  'greater-than-or-equal': (left, right) => compareValues(left, right) >= 0,
  'less-than': (left, right) => compareValues(left, right) < 0,
  'less-than-or-equal': (left, right) => compareValues(left, right) <= 0,
  empty: isEmptyValue,
  'not-empty': not(isEmptyValue),
  selected,
  'not-selected': not(selected),
  'date-before': (left, right) => dateTimeValue(left) < dateTimeValue(right),
  'date-after': (left, right) => dateTimeValue(left) > dateTimeValue(right),
  'date-on-or-before': (left, right) => dateTimeValue(left) <= dateTimeValue(right),
  'date-on-or-after': (left, right) => dateTimeValue(left) >= dateTimeValue(right),
};

export function evaluateCondition(
  condition: FormCondition,
  fields: FieldsById,
  values: Readonly<FormValues>,
): boolean {
  const { fieldId, operator, value, compareFieldId } = condition;
  // An unknown operator does not hold; calling its missing test would throw.
  if (!Object.hasOwn(TESTS, operator)) return false;
  // A field to compare with wins over a fixed value.
  const right = compareFieldId ? fieldValueById(fields, values, compareFieldId) : value;
  return TESTS[operator](fieldValueById(fields, values, fieldId), right);
}

/** Whether the group holds. One without conditions does. */
export function evaluateConditionGroup(
  { operator, conditions = [], groups = [] }: FormConditionGroup,
  fields: FieldsById,
  values: Readonly<FormValues>,
): boolean {
  // Needed for "or": `some` on an empty list is false.
  if (conditions.length + groups.length === 0) return true;
  const holds = (condition: FormCondition) => evaluateCondition(condition, fields, values);
  const groupHolds = (group: FormConditionGroup) => evaluateConditionGroup(group, fields, values);
  // The operator joins conditions and inner groups alike, while each inner group applies its own.
  // Whatever is not "or" counts as "and".
  return operator === 'or'
    ? conditions.some(holds) || groups.some(groupHolds)
    : conditions.every(holds) && groups.every(groupHolds);
}

/** The conditions of a group and then those of its inner groups, depth first. */
export const flattenConditions = ({
  conditions = [],
  groups = [],
}: FormConditionGroup): FormCondition[] => [...conditions, ...groups.flatMap(flattenConditions)];
