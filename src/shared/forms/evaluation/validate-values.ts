/*
 * Checks the values of a form and lists the messages that keep it from being submitted.
 * validateFormValues computes the values first and the runtime state from them, so that visibility
 * and rules are judged on calculated results too. A field that is asked goes through the required
 * check, the check that its entry can be read, and then its limits and rules. Rows and groups go
 * down through validateMembers, which reaches deeper levels by way of validateArrayItem and
 * validateGroupValue. All of them push to one shared list of errors.
 */
import { checkValidationRule } from '#shared/forms/evaluation/check-rule';
import { computeFormValues } from '#shared/forms/evaluation/compute-values';
import { evaluateConditionGroup } from '#shared/forms/evaluation/conditions';
import type { NestedFormField } from '#shared/forms/field';
import { limitRules } from '#shared/forms/field-limits';
import { fieldTypeFacts, isInput, isRepeating } from '#shared/forms/field-types';
import { type AnyFormField, isUnanswered } from '#shared/forms/field-value';
import type { FormValues } from '#shared/forms/form-values';
import { numberOf } from '#shared/forms/numbers';
import { fieldsById, isEmptyValue, valueOfKey } from '#shared/forms/form-values';
import type { FormRuntimeState } from '#shared/forms/evaluation/runtime-state';
import { computeRuntimeState } from '#shared/forms/evaluation/runtime-state';
import { pageOfField } from '#shared/forms/page-of-field';
import type { AppFormField, FormLayout } from '#shared/records/app';
import { isLongNumber, plainText, recordOf } from '#shared/workflow/json-value';

export interface FormValidationError {
  /** The field at the top, also when one inside it is wrong. */
  readonly fieldId: string;
  readonly key: string;
  /** Where the wrong value of an inner field stands, such as "people[0].name". */
  readonly path?: string;
  readonly message: string;
}

/** All that keeps the form from being submitted, in the order of its fields. */
export function validateFormValues(
  fields: readonly AppFormField[],
  layout: FormLayout | null | undefined,
  given: Readonly<FormValues>,
): FormValidationError[] {
  const values = computeFormValues(fields, layout, given);
  const state = computeRuntimeState(fields, layout, values);
  const byId = fieldsById(fields);
  const calculated = new Set(layout?.calculations?.map(({ targetFieldId }) => targetFieldId));
  const errors: FormValidationError[] = [];
  for (const field of fields) {
    if (!isAsked(field, pageOfField(field, layout), state)) continue;
    const value = valueOfKey(values, field.key);
    const fail = (message: string) => errors.push({ fieldId: field.id, key: field.key, message });
    // Taken from the state and not from the field, so that a rule which requires a field or makes
    // it optional counts here.
    const { required, readOnly } = state.fields.get(field.id) ?? {};
    // The checks go on after this message, so one field can end up with several errors.
    if (required && isUnanswered(field, value)) fail(`${field.label} is required.`);
    // Nobody could bring a result back within its limits.
    const isFixed = readOnly || calculated.has(field.id);
    const mistake = entryMistake(field, value, isFixed);
    if (mistake) {
      fail(mistake);
      // An entry that can't be read gets no further messages from limits, rules or rows.
      continue;
    }
    // Only the limits fall away for a fixed field; its own rules still run. A calculated
    // percentage of 120 passes the usual maximum of 100, but a rule of the field can still refuse
    // it.
    for (const rule of [...(isFixed ? [] : limitRules(field)), ...(field.validation ?? [])]) {
      if (rule.enabled === false) continue;
      if (rule.when && !evaluateConditionGroup(rule.when, byId, values)) continue;
      const message = checkValidationRule(rule, value, byId, values);
      // A message of blanks trims to an empty text and gives way to the one from the check.
      if (message) fail(rule.message?.trim() || message);
    }
    if (isRepeating(field.type)) validateArrayRows(field, value, errors);
    if (field.type === 'group') {
      validateGroupValue(field, field.itemFields ?? [], value, errors, field.key);
    }
  }
  return errors;
}

/** Why an entry is not what its field asks for, whatever the rules of the field say. */
function entryMistake(
  { type, readOnly }: AnyFormField,
  value: unknown,
  isFixed = readOnly === true,
): string | undefined {
  const isNumber = fieldTypeFacts(type).family === 'number';
  // It would lose the last digits, and an id would become that of another record.
  if (isNumber && isLongNumber(value)) {
    return 'This number has too many digits. Only a text can hold it.';
  }
  // Whether an empty value is allowed is left to the required check of the caller.
  if (isFixed || isEmptyValue(value)) return undefined;
  if (isNumber) return Number.isFinite(numberOf(value)) ? undefined : 'Enter a valid number.';
  // Looks at the value itself and at its members, so a range with NaN at one end is caught too.
  // Number.isNaN converts nothing, so an ordinary text passes.
  if (Object.values({ ...recordOf(value), value }).some(Number.isNaN)) {
    return 'Complete the date or time, or clear it.';
  }
  // Refuses a single word such as "example", while "example.com" and "localhost:3000" pass because
  // of the dot and the colon.
  const isWord = type === 'url' && /^[^\s.:/]+$/.test(plainText(value).trim());
  return isWord && value !== 'localhost'
    ? 'Enter a web address, such as https://example.com.'
    : undefined;
}

/** Whether the user sees the field and can fill it in, or could if it were not for reading only. */
function isAsked(
  { id, type, section }: AppFormField,
  page: string | undefined,
  state: FormRuntimeState,
): boolean {
  const field = state.fields.get(id);
  // A section or page that the state doesn't know gives undefined, which is not false, so it hides
  // nothing. A field that is missing from the state is not asked. The type "hidden" fails isInput
  // even when a rule shows the field.
  return Boolean(
    field?.visible &&
    field.enabled &&
    state.sections.get(section ?? '')?.visible !== false &&
    state.pages.get(page ?? '')?.visible !== false &&
    isInput(type),
  );
}

export function validateArrayRows(
  field: AppFormField,
  value: unknown,
  errors: FormValidationError[],
): void {
  // Anything but a list counts as no rows, so with a minItems of 1 an untouched field fails here
  // even when it is not required.
  const rows: unknown[] = Array.isArray(value) ? value : [];
  const { id: fieldId, key, minItems, maxItems, itemFields = [] } = field;
  if (minItems != null && rows.length < minItems) {
    errors.push({ fieldId, key, message: `Add at least ${minItems} item(s).` });
  }
  if (maxItems != null && rows.length > maxItems) {
    errors.push({ fieldId, key, message: `Add no more than ${maxItems} item(s).` });
  }
  rows.forEach((row, index) => validateArrayItem(field, itemFields, row, index, errors));
}

/**
 * The path counts from 0 and the message from 1: the first row of "people" has the path
 * "people[0]" and the words "in item 1". Nested rows hand in a longer path, such as
 * "people[0].phones[1]".
 */
export const validateArrayItem = (
  owner: AppFormField,
  members: readonly NestedFormField[],
  row: unknown,
  index: number,
  errors: FormValidationError[],
  path = `${owner.key}[${index}]`,
): void => validateMembers(owner, members, row, errors, path, ` in item ${index + 1}`);

export const validateGroupValue = (
  owner: AppFormField,
  members: readonly NestedFormField[],
  value: unknown,
  errors: FormValidationError[],
  path: string,
): void => validateMembers(owner, members, value, errors, path, '');

function validateMembers(
  owner: AppFormField,
  members: readonly NestedFormField[],
  given: unknown,
  errors: FormValidationError[],
  parentPath: string,
  place: string,
): void {
  const record = recordOf(given);
  // A member can be compared with its neighbours, and with nothing outside its row or group.
  const neighbours = fieldsById(members);
  for (const member of members) {
    const { key, label, itemFields } = member;
    const value = valueOfKey(record, key);
    const path = `${parentPath}.${key}`;
    // The id and key are those of the field at the top, at whatever depth the member stands; the
    // path alone tells where.
    const fail = (message: string) =>
      errors.push({ fieldId: owner.id, key: owner.key, path, message });
    if (member.required && isUnanswered(member, value)) fail(`${label} is required${place}.`);
    // The runtime state holds no inner fields, so the member's own readOnly setting decides here,
    // through the default of entryMistake.
    const mistake = entryMistake(member, value);
    if (mistake) {
      fail(`${label}: ${mistake}`);
      continue;
    }
    const limits = member.readOnly ? [] : limitRules(member);
    for (const rule of [...limits, ...(member.validation ?? [])]) {
      if (rule.enabled === false) continue;
      const message = checkValidationRule(rule, value, neighbours, record);
      if (message) fail(rule.message?.trim() || `${label}: ${message}`);
    }
    if (!itemFields?.length) continue;
    // The shape of the value decides how to go deeper, not the type of the member. The test for
    // null below is needed because typeof null is "object" as well.
    if (Array.isArray(value)) {
      value.forEach((row, index) =>
        validateArrayItem(owner, itemFields, row, index, errors, `${path}[${index}]`),
      );
    } else if (typeof value === 'object' && value !== null) {
      validateGroupValue(owner, itemFields, value, errors, path);
    }
  }
}
