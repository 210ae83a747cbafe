import { diagramObject, diagramSource, isDiagramIncluded } from '#shared/forms/diagram';
import type { NestedFormField } from '#shared/forms/field';
import { fieldTypeFacts } from '#shared/forms/field-types';
import type { FormValues } from '#shared/forms/form-values';
import { isEmptyValue, mapTexts, objectDisplayText, valueOfKey } from '#shared/forms/form-values';
import { FORM_LIMITS } from '#shared/forms/limits';
import { clampInteger, numberOf } from '#shared/forms/numbers';
import { splitLogin } from '#shared/git/remote-address';
import type { AppFormField } from '#shared/records/app';
import { isRecord, parseExactJson, plainText } from '#shared/workflow/json-value';

/** A field at the top of a form, or inside another field. */
export type AnyFormField = AppFormField | NestedFormField;

const DOTS = '••••••••';

/** What a field, or a new row or group that has it, holds before anybody fills it in. */
export function firstValue(field: AnyFormField): unknown {
  if (!isEmptyValue(field.defaultValue)) return structuredClone(field.defaultValue);
  switch (fieldTypeFacts(field.type).first) {
    case 'minimum':
      return numberOf(field.min) || 0;
    case 'off':
      return false;
    case 'color':
      return '#3b82f6';
    case 'list':
      return [];
    case 'record':
      return blankRecord(field.itemFields);
    case 'rows':
      return Array.from({ length: firstRows(field) }, () => blankRecord(field.itemFields));
    case 'text':
      return '';
  }
}

/** A row or a group that nobody has filled in. */
export const blankRecord = (members: readonly NestedFormField[] = []): FormValues =>
  Object.fromEntries(members.map((member) => [member.key, firstValue(member)]));

function firstRows(field: AnyFormField): number {
  const { initialItems, minItems }: Partial<AppFormField> = field;
  return clampInteger(initialItems ?? minItems ?? 0, 0, FORM_LIMITS.arrayItems);
}

/** A table, a model or a server may write a list as one text. */
const textsIn = (text: string, options: readonly string[] = []): string[] =>
  options.includes(text) ? [text] : text.split(',').flatMap((part) => part.trim() || []);

const YES = new Set(['true', '1', 'yes', 'on']);

/** A stored, given or copied value as the field's control edits it. */
export function coerceFieldValue(field: AnyFormField, value: unknown): unknown {
  if (value == null) return value;
  switch (fieldTypeFacts(field.type).read) {
    case 'unchanged':
      return value;
    case 'texts':
      return typeof value === 'string' ? textsIn(value, field.options) : value;
    case 'json':
      return typeof value === 'string' ? value : (JSON.stringify(value, null, 2) ?? '');
    case 'switch':
      return typeof value === 'boolean' ? value : YES.has(plainText(value).toLowerCase());
    case 'text':
      if (value === '[object Object]') return '';
      return typeof value === 'object' ? objectDisplayText(value) : value;
  }
}

/**
 * The value as a run takes it; undefined when the field submits none. A field for files has their
 * names as its value.
 */
export function submittedValue(field: AppFormField, value: unknown): unknown {
  switch (fieldTypeFacts(field.type).submit) {
    case 'nothing':
      return undefined;
    case 'json': {
      const text = plainText(value).trim();
      const parsed = text === '' ? null : parseExactJson(text);
      return parsed === undefined ? text : parsed;
    }
    case 'choices':
      return field.valueMode === 'boolean-map' ? choiceMap(field, value) : (value ?? null);
    case 'file-names': {
      const names = [value].flat().filter((name) => !isEmptyValue(name));
      return field.multiple ? names : (names[0] ?? null);
    }
    case 'diagram':
      return diagramObject(field, value) ?? null;
    case 'value':
      return value ?? null;
  }
}

function choiceMap({ options = [] }: AppFormField, value: unknown): Record<string, boolean> {
  const chosen = new Set(Array.isArray(value) ? value : []);
  return Object.fromEntries(options.map((option) => [option, chosen.has(option)]));
}

/** The value for a last look before it is submitted. Secrets show as dots, also those of inner fields. */
export function reviewText(field: AnyFormField, value: unknown): string {
  if (field.type === 'diagram' && !isDiagramIncluded(value)) return 'Left out of the document';
  const shown =
    field.type === 'diagram' ? diagramSource(value) : replaceSecret(field, value, () => DOTS);
  if (shown == null || shown === '') return 'Not provided';
  if (Array.isArray(shown)) return shown.map(entryText).join(', ') || 'Not provided';
  if (!isRecord(shown)) return String(shown);
  return Object.entries(shown)
    .map(([name, member]) => `${name}: ${entryText(member)}`)
    .join(', ');
}

const entryText = (value: unknown): string =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : plainText(value);

/**
 * The values of a form with something else in the place of each password and PIN, at any depth.
 * Those that are empty stay.
 */
export function replaceSecrets(
  fields: readonly AnyFormField[],
  values: Readonly<FormValues>,
  replace: (secret: unknown) => unknown,
): FormValues {
  const replaced = fields
    .filter(({ key }) => Object.hasOwn(values, key))
    .map((field) => [field.key, replaceSecret(field, valueOfKey(values, field.key), replace)]);
  return { ...values, ...Object.fromEntries(replaced) };
}

/** Whether the value is no answer to a field that wants one: a box that has to be ticked is not. */
export const isUnanswered = ({ type }: AnyFormField, value: unknown): boolean =>
  isEmptyValue(value) || (type === 'checkbox' && value === false);

const ADDRESS_WITH_LOGIN = /^\s*https?:\/\/[^\s/]+@/i;

/**
 * The passwords and PINs of a form, at any depth, and those inside of addresses. Calculations and
 * rules may have copied them.
 */
export function secretsIn(fields: readonly AnyFormField[], values: Readonly<FormValues>): string[] {
  const secrets: string[] = [];
  replaceSecrets(fields, values, (secret) => secrets.push(plainText(secret)));
  mapTexts(values, (text) => {
    const login = ADDRESS_WITH_LOGIN.test(text) ? splitLogin(text.trim()).login : undefined;
    if (login) secrets.push(login.token);
    return text;
  });
  return secrets;
}

function replaceSecret(
  field: AnyFormField,
  value: unknown,
  replace: (secret: unknown) => unknown,
): unknown {
  if (isEmptyValue(value)) return value;
  if (fieldTypeFacts(field.type).show === 'dots') return replace(value);
  const members = field.itemFields;
  if (!members?.length) return value;
  const inside = (record: unknown): unknown =>
    isRecord(record) ? replaceSecrets(members, record, replace) : record;
  return Array.isArray(value) ? value.map(inside) : inside(value);
}
