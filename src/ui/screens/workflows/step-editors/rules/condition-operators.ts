import type { ConditionOperator } from '#shared/workflow/definition';

import type { SelectOption } from '../../../../kit/select/select-option';

const COMPARED = 'value to compare (supports {{ }} templates)';
const PATTERN = 'regex pattern, e.g. ^\\d+$ or /pattern/gi';
const NUMBER = 'number (or {{ }} expression)';

/** Each operator with what its value field asks for. Those without one compare with nothing. */
const OPERATORS: readonly [ConditionOperator, label: string, placeholder?: string][] = [
  ['equals', 'Equals', COMPARED],
  ['notEquals', 'Does not equal', COMPARED],
  ['contains', 'Contains', COMPARED],
  ['notContains', 'Does not contain', COMPARED],
  ['startsWith', 'Starts with', 'prefix text'],
  ['endsWith', 'Ends with', 'suffix text'],
  ['matches', 'Matches regex', PATTERN],
  ['notMatches', 'Does not match regex', PATTERN],
  ['greaterThan', 'Greater than', NUMBER],
  ['greaterThanOrEqual', 'Greater than or equal', NUMBER],
  ['lessThan', 'Less than', NUMBER],
  ['lessThanOrEqual', 'Less than or equal', NUMBER],
  ['isEmpty', 'Is empty / null'],
  ['isNotEmpty', 'Is not empty / null'],
  ['isTrue', 'Is true'],
  ['isFalse', 'Is false'],
];

export const operatorOptions: readonly SelectOption<ConditionOperator>[] = OPERATORS.map(
  ([value, label]) => ({ value, label }),
);

const placeholders = new Map(OPERATORS.map(([value, , placeholder]) => [value, placeholder]));

/** What the value field of a rule asks for, or nothing when the operator takes no value. */
export const valuePlaceholder = (operator: ConditionOperator): string | undefined =>
  placeholders.has(operator) ? placeholders.get(operator) : COMPARED;
