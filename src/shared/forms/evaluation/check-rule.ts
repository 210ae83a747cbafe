/*
 * Holds one value to one validation rule and gives back the message to show, or undefined when
 * nothing is wrong. A rule's type picks an entry from a table that pairs a message with a test;
 * the test gets the value, the rule's own limit and the value of the compared field. The helpers
 * below the table read texts, numbers and lists for those tests. Nothing is kept between calls,
 * and neither the values nor the rule are changed.
 */
import { dateTimeValue } from '#shared/forms/evaluation/dates';
import type { FieldsById, FormValues } from '#shared/forms/form-values';
import {
  comparableValue,
  compareValues,
  fieldValueById,
  isEmptyValue,
  valueText,
} from '#shared/forms/form-values';
import { numberOf } from '#shared/forms/numbers';
import { matchesPattern } from '#shared/forms/safe-pattern';
import type { ValidationRule } from '#shared/forms/validation-rule';

/** Whether a value passes, by what the rule says and by the value that it is compared with. */
type Check = readonly [
  message: string,
  passes: (value: unknown, limit: unknown, other: unknown) => boolean,
];

/**
 * Lists count their items, anything else the characters of its text: 12345 has length 5.
 */
const lengthOf = (value: unknown): number =>
  Array.isArray(value) ? value.length : valueText(value).length;

/** A field that nobody has filled in sets no bound. */
const bound =
  (holds: (order: number) => boolean): Check[1] =>
  (value, _limit, other) =>
    isEmptyValue(other) || holds(compareValues(value, other));

/** Rules for files are not here: only whoever holds the files can check them. */
const CHECKS: Partial<Record<ValidationRule['type'], Check>> = {
  min: ['Enter {value} or more.', (value, limit) => inBounds(value, numberOf(limit), Infinity)],
  max: ['Enter {value} or less.', (value, limit) => inBounds(value, -Infinity, numberOf(limit))],
  'min-length': [
    'Enter at least {value} characters or items.',
    (value, limit) => !(lengthOf(value) < numberOf(limit)),
  ],
  'max-length': [
    'Enter no more than {value} characters or items.',
    (value, limit) => !(lengthOf(value) > numberOf(limit)),
  ],
  'exact-length': [
    'Enter exactly {value} characters or items.',
    (value, limit) => lengthOf(value) === numberOf(limit),
  ],
  email: ['Enter a valid email address.', (value) => isEmail(valueText(value))],
  url: ['Enter a valid http or https URL.', (value) => isHttpUrl(valueText(value))],
  number: ['Enter a valid number.', (value) => Number.isFinite(numberOf(value))],
  integer: ['Enter a whole number.', (value) => Number.isInteger(numberOf(value))],
  'decimal-precision': [
    'Use no more than {value} decimal places.',
    (value, limit) => decimalPlaces(value) <= numberOf(limit),
  ],
  'allowed-values': ['Choose an allowed value.', (value, limit) => isAllowed(value, limit)],
  'date-min': [
    'Choose {value} or later.',
    (value, limit) => dateTimeValue(value) >= dateTimeValue(limit),
  ],
  'date-max': [
    'Choose {value} or earlier.',
    (value, limit) => dateTimeValue(value) <= dateTimeValue(limit),
  ],
  'equals-field': [
    'The values must match.',
    (value, _limit, other) => comparableValue(value) === comparableValue(other),
  ],
  'not-equals-field': [
    'The values must be different.',
    (value, _limit, other) => comparableValue(value) !== comparableValue(other),
  ],
  'greater-than-field': [
    'Enter a value greater than the selected field.',
    bound((order) => order > 0),
  ],
  'greater-than-or-equal-field': [
    'Enter a value equal to or greater than the selected field.',
    bound((order) => order >= 0),
  ],
  'less-than-field': ['Enter a value less than the selected field.', bound((order) => order < 0)],
  'less-than-or-equal-field': [
    'Enter a value equal to or less than the selected field.',
    bound((order) => order <= 0),
  ],
  'unique-items': [
    'Entries must be unique.',
    (value) =>
      !Array.isArray(value) ||
      new Set(value.map((item) => JSON.stringify(item))).size === value.length,
  ],
  pattern: [
    'Enter a value in the requested format.',
    (value, limit) => matchesPattern(valueText(limit), valueText(value)),
  ],
};

/** What is wrong with the value, or undefined. Only "required" minds an empty one. */
export function checkValidationRule(
  { type, value: limit, compareFieldId }: ValidationRule,
  value: unknown,
  fields: FieldsById,
  values: Readonly<FormValues>,
): string | undefined {
  // This comes before the table, so an empty optional field passes "min" or "email" without being
  // tested.
  if (isEmptyValue(value)) return type === 'required' ? 'This field is required.' : undefined;
  // An inherited name such as "toString" must not be found as a rule. A type without an entry
  // leaves both parts undefined, and the value passes.
  const [message, passes] = (Object.hasOwn(CHECKS, type) && CHECKS[type]) || [];
  // Without a field to compare with, the rule's own value takes that place.
  const other = compareFieldId ? fieldValueById(fields, values, compareFieldId) : limit;
  if (!message || passes?.(value, limit, other)) return undefined;
  // Given as a function, the limit is put in literally; as a plain string, a "$&" in it would be
  // expanded.
  return message.replace('{value}', () => valueText(limit));
}

/** A bound that is no number holds nothing back, but the value has to be one. */
function inBounds(value: unknown, least: number, most: number): boolean {
  const number = numberOf(value);
  // Any comparison with NaN is false, so the negated form lets an unreadable limit pass where
  // `number >= least` would refuse everything.
  return Number.isFinite(number) && !(number < least) && !(number > most);
}

/** Of several choices, each has to be allowed. */
function isAllowed(value: unknown, allowed: unknown): boolean {
  if (!Array.isArray(allowed)) return false;
  // Both sides go through `comparableValue`, so a choice of "5" matches an allowed 5.
  const forms = new Set(allowed.map(comparableValue));
  const has = (item: unknown) => forms.has(comparableValue(item));
  // The value is tried as a whole first, then item by item when it is a list.
  return has(value) || (Array.isArray(value) && value.every(has));
}

function isEmail(text: string): boolean {
  const [name, domain, ...rest] = text.split('@');
  // The dot has to stand inside the domain, not at either end: "b.c" is cut to "." and passes, "b"
  // is cut to nothing and fails.
  const dotted = domain?.slice(1, -1).includes('.');
  return Boolean(name && dotted && rest.length === 0 && !/\s/.test(text));
}

function isHttpUrl(text: string): boolean {
  // `URL.parse` gives null for a text that is no URL instead of throwing, and the empty protocol
  // is then not in the list.
  return ['http:', 'https:'].includes(URL.parse(text)?.protocol ?? '');
}

function decimalPlaces(value: unknown): number {
  // The exponent moves the decimal point: "1.25" has 2 places, "1.25e-2" has 2 + 2 = 4, and
  // "1.5e3" would have -2, which becomes 0.
  const [, digits = '', exponent = '0'] =
    /^[^.e]*(?:\.(\d*))?(?:e([+-]?\d+))?$/i.exec(valueText(value).trim()) ?? [];
  return Math.max(0, digits.length - Number(exponent));
}
