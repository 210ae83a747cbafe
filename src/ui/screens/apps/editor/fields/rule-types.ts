/*
 * Describes the validation rule types: what each is called, whether it is offered, and what form
 * of value it compares with. Labels, the list of options and the switch from one type to another
 * are all worked out from one table. The form of the value matters most when a rule changes type,
 * because it decides whether the old value can stay.
 */
import type { ValidationRule } from '#shared/forms/validation-rule';

type RuleType = ValidationRule['type'];

/** What a rule compares with. */
type RuleValue = 'none' | 'number' | 'text' | 'list' | 'day' | 'field';

interface RuleFacts {
  /** Without one, the rule is not offered, but kept where a form has it. */
  readonly label?: string;
  /**
   * Types with the same entry here exchange their values when a rule changes type, so it has to
   * tell truly different forms apart.
   */
  readonly value: RuleValue;
}

/**
 * Typed over every rule type, so each needs an entry, offered or not. The order here is the order
 * of the options.
 */
const RULES: Readonly<Record<RuleType, RuleFacts>> = {
  required: { label: 'Required', value: 'none' },
  min: { label: 'Minimum value', value: 'number' },
  max: { label: 'Maximum value', value: 'number' },
  'min-length': { label: 'Minimum length', value: 'number' },
  'max-length': { label: 'Maximum length', value: 'number' },
  'exact-length': { label: 'Exact length', value: 'number' },
  pattern: { label: 'Regular expression', value: 'text' },
  email: { label: 'Valid email', value: 'none' },
  url: { label: 'Valid URL', value: 'none' },
  number: { label: 'Number', value: 'none' },
  integer: { label: 'Whole number', value: 'none' },
  'decimal-precision': { label: 'Decimal places', value: 'number' },
  'allowed-values': { label: 'Allowed values', value: 'list' },
  'date-min': { label: 'Earliest date', value: 'day' },
  'date-max': { label: 'Latest date', value: 'day' },
  'file-type': { value: 'text' },
  'file-size': { value: 'number' },
  'file-count': { value: 'number' },
  'equals-field': { label: 'Matches another field', value: 'field' },
  'not-equals-field': { value: 'field' },
  'greater-than-field': { value: 'field' },
  'greater-than-or-equal-field': { label: 'At least another field', value: 'field' },
  'less-than-field': { value: 'field' },
  'less-than-or-equal-field': { label: 'At most another field', value: 'field' },
  'unique-items': { label: 'Unique entries', value: 'none' },
};

export const ruleValue = (type: RuleType): RuleValue => RULES[type].value;

/**
 * Types without a label still get a readable name: 'not-equals-field' becomes 'Not equals field'.
 */
export const ruleLabel = (type: RuleType): string =>
  RULES[type].label ?? type.replaceAll('-', ' ').replace(/^./, (first) => first.toUpperCase());

export const RULE_TYPE_OPTIONS = (Object.keys(RULES) as RuleType[])
  .filter((type) => RULES[type].label)
  .map((type) => ({ value: type, label: ruleLabel(type) }));

/** The rule as one of another type. What it compared with stays where that has the same form. */
export function changeRuleType(
  rule: ValidationRule,
  type: RuleType,
  firstField: string | undefined,
): void {
  // Read before the type is overwritten, or both would describe the new type.
  const before = ruleValue(rule.type);
  const after = ruleValue(type);
  rule.type = type;
  // From 'min' to 'max-length' a 5 stays, as both compare with a number. From 'min' to 'pattern'
  // it goes.
  if (before === after) return;
  delete rule.value;
  delete rule.compareFieldId;
  // Without another field to compare with, compareFieldId stays unset.
  if (after === 'field' && firstField) rule.compareFieldId = firstField;
}
