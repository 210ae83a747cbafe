/*
 * Turns a filled-in form into a short chat text: a title line, the first "label: value" lines,
 * then a count of the rest. Secrets are hidden in two steps: secret fields are replaced by dots,
 * then copies of their contents are redacted from the text of the other fields. Input fields take
 * part when they, their section and their page are visible and they hold a value.
 */
import { computeRuntimeState } from '#shared/forms/evaluation/runtime-state';
import { isInput } from '#shared/forms/field-types';
import { replaceSecrets, secretsIn } from '#shared/forms/field-value';
import { type FormValues, valueOfKey } from '#shared/forms/form-values';
import { pageOfField } from '#shared/forms/page-of-field';
import type { AppDefinition, AppFormField } from '#shared/records/app';
import { redactWith } from '#shared/redaction/known-secrets';
import { passwordsIn } from '#shared/redaction/logins';
import { counted } from '#shared/text/counted';
import { shortened } from '#shared/text/start-of';
import { isRecord, plainText } from '#shared/workflow/json-value';

const DOTS = '••••••••';
/** Further fields are only counted. */
const MOST_LINES = 8;
const MOST_CHARS = 120;

/**
 * What the user saw and submitted, as a message of the chat. Passwords and PINs are hidden, at any
 * depth.
 */
export function summarizeAppRun(
  { name, formFields, formLayout }: Pick<AppDefinition, 'name' | 'formFields' | 'formLayout'>,
  values: Readonly<FormValues>,
): string {
  // Calculations and rules may have copied a password into other fields, and addresses can hold some.
  const passwords = passwordsIn(JSON.stringify(values));
  // Needs the raw values, since the dotted copy below no longer holds the secrets to look for.
  const redact = redactWith([...secretsIn(formFields, values), ...passwords]);
  const shown = replaceSecrets(formFields, values, () => DOTS);
  const { fields, sections, pages } = computeRuntimeState(formFields, formLayout, values);
  // A field without a known state is left out, while a section or page without one counts as
  // visible.
  const isSeen = (field: AppFormField) =>
    fields.get(field.id)?.visible &&
    sections.get(field.section ?? '')?.visible !== false &&
    pages.get(pageOfField(field, formLayout) ?? '')?.visible !== false;
  // Redaction has to come before shortening: a secret cut off at the limit would no longer match,
  // and its beginning would stay readable.
  const lines = formFields
    .filter((field) => isInput(field.type) && isSeen(field))
    .map((field) => [field.label, describeFieldValue(valueOfKey(shown, field.key), field)] as const)
    .filter(([, text]) => text !== '')
    .map(([label, text]) => `${label}: ${shortened(inOneLine(redact(text)), MOST_CHARS)}`);
  // Eleven lines leave 3 to count; eight or fewer give zero or less, and no last line.
  const left = lines.length - MOST_LINES;
  return [
    `Run “${name}”`,
    ...lines.slice(0, MOST_LINES),
    ...(left > 0 ? [`+${counted(left, 'more field')}`] : []),
  ].join('\n');
}

/** A value in one line, or an empty text when there is none. */
function describeFieldValue(
  value: unknown,
  { type, options = [], optionLabels = [] }: AppFormField,
): string {
  if (value == null || value === '') return '';
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  if (Array.isArray(value)) {
    if (value.some(isRecord)) return counted(value.length, 'row');
    return value.map(plainText).join(', ');
  }
  // An option's label stands at the same index. An unknown option or an empty label falls back to
  // the value.
  if (!isRecord(value)) return optionLabels[options.indexOf(plainText(value))] || plainText(value);
  if (type === 'catalog' && value['id']) return plainText(value['title'] || value['id']);
  const chosen = Object.keys(value).filter((key) => value[key] === true);
  if (chosen.length > 0) return chosen.join(', ');
  // { a: true, b: false } has already become "a" above. { a: false } ends here as "None selected",
  // and so does an empty record.
  const hasFlagsOnly = Object.values(value).every((each) => typeof each === 'boolean');
  return hasFlagsOnly ? 'None selected' : JSON.stringify(value);
}

const inOneLine = (text: string): string => text.replaceAll(/\s+/g, ' ').trim();
