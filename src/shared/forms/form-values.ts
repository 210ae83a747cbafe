import { numberOf } from '#shared/forms/numbers';
import { isRecord, plainText } from '#shared/workflow/json-value';

/** What a form holds: the value of each field at the top, by the field's key. */
export type FormValues = Record<string, unknown>;

/** The fields that rules, conditions and calculations can name, by id. */
export type FieldsById = ReadonlyMap<string, { readonly key: string }>;

export const fieldsById = <Field extends { readonly id: string }>(
  fields: readonly Field[],
): ReadonlyMap<string, Field> => new Map(fields.map((field) => [field.id, field]));

/** Only what the form itself holds: a key such as "constructor" finds nothing else. */
export const valueOfKey = (values: Readonly<FormValues>, key: string): unknown =>
  Object.hasOwn(values, key) ? values[key] : undefined;

export function fieldValueById(
  fields: FieldsById,
  values: Readonly<FormValues>,
  id: string,
): unknown {
  const field = fields.get(id);
  return field && valueOfKey(values, field.key);
}

/** Whether nobody has filled in the value. A switch that is off has been. */
export function isEmptyValue(value: unknown): boolean {
  if (Array.isArray(value)) return value.length === 0;
  if (isRecord(value)) return Object.values(value).every(isEmptyValue);
  return value == null || value === '';
}

/**
 * The value with each text in it changed, at any depth. Keys stay, and so does a number, unless the
 * text that writes it changes.
 */
export function mapTexts(value: unknown, change: (text: string) => string): unknown {
  if (typeof value === 'string') return change(value);
  if (typeof value === 'number') {
    const written = String(value);
    const changed = change(written);
    return changed === written ? value : changed;
  }
  if (Array.isArray(value)) return value.map((item) => mapTexts(item, change));
  if (!isRecord(value)) return value;
  const members = Object.entries(value);
  return Object.fromEntries(members.map(([key, member]) => [key, mapTexts(member, change)]));
}

/** The form in which equal values are the same text: a number, for one, and the text that writes it. */
export function comparableValue(value: unknown): string {
  const form = comparableForm(value);
  return typeof form === 'string' ? form : JSON.stringify(form);
}

function comparableForm(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(comparableForm);
  if (!isRecord(value)) return plainText(value);
  const members = Object.entries(value).map(([key, member]) => [key, comparableForm(member)]);
  return members.toSorted(([one], [other]) => (String(one) < String(other) ? -1 : 1));
}

/** Below, at or above 0, as the left value comes before, with or after the right. NaN when one is missing. */
export function compareValues(left: unknown, right: unknown): number {
  if (isEmptyValue(left) || isEmptyValue(right)) return Number.NaN;
  const difference = numberOf(left) - numberOf(right);
  if (!Number.isNaN(difference)) return difference;
  const [one, other] = [valueText(left), valueText(right)];
  if (one === other) return 0;
  return one < other ? -1 : 1;
}

export function valueContains(value: unknown, part: unknown): boolean {
  if (!Array.isArray(value)) return valueText(value).includes(valueText(part));
  const wanted = comparableValue(part);
  return value.some((item) => comparableValue(item) === wanted);
}

/** The value at a path such as "owner.name", or undefined. */
export const valueAtPath = (value: unknown, path: string): unknown =>
  path
    .split('.')
    .reduce<unknown>(
      (inner, name) =>
        typeof inner === 'object' && inner !== null
          ? valueOfKey(inner as FormValues, name)
          : undefined,
      value,
    );

/** The value as a person reads it. */
export const valueText = (value: unknown): string =>
  typeof value === 'object' && value !== null ? objectDisplayText(value) : plainText(value);

const NAMING_MEMBERS = [
  'displayName',
  'fullName',
  'name',
  'title',
  'label',
  'value',
  'email',
  'username',
];

/** The name that a record carries, else its plain members; the entries of a list. */
export function objectDisplayText(value: object): string {
  if (Array.isArray(value)) return value.map(valueText).filter(Boolean).join(', ');
  const record = value as FormValues;
  const name = NAMING_MEMBERS.find((member) => valueOfKey(record, member) != null);
  if (name) return valueText(record[name]);
  const plain = Object.values(record).filter((member) => typeof member !== 'object');
  return plain.map(plainText).filter(Boolean).join(' ');
}
