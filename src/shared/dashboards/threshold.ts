/*
 * Finds the threshold rule that applies to a value, testing the rules in their given order.
 */
import type { ThresholdRule } from '#shared/dashboards/definition';
import { recordsOf, valueNumber, valueText } from '#shared/dashboards/record-value';

/** The first rule that the value meets. */
export function matchThreshold(
  value: unknown,
  rules: readonly ThresholdRule[] | null | undefined,
): ThresholdRule | undefined {
  return recordsOf(rules).find((rule) => meets(value, rule));
}

function meets(value: unknown, rule: ThresholdRule): boolean {
  // Compared as texts, so that words such as "down" can match too.
  if (rule.operator === 'equals') return valueText(value) === valueText(rule.value);
  const number = valueNumber(value);
  const bound = valueNumber(rule.value);
  // A bound that is NaN needs no such test, since every comparison with it is false.
  if (!Number.isFinite(number)) return false;
  switch (rule.operator) {
    case 'greater_than':
      return number > bound;
    case 'less_than':
      return number < bound;
    // Both ends belong to the range: 70 and 80 each meet 70 to 80.
    case 'between':
      return number >= bound && number <= valueNumber(rule.valueSecondary);
    default:
      return false;
  }
}
