/*
 * Turns the loose members of one drafted field into typed ones, where a value of the wrong kind
 * becomes a fallback or undefined instead of an error. normalizeField takes a resolver and hands
 * it to the validation rules and to both kinds of source, so what they say about other fields
 * comes out as ids. That resolver has to know the names of all fields, so the fields must be named
 * before this runs. Fields inside a field take another path: normalizeItemFields calls itself for
 * deeper levels and names its members by their place.
 */
import type { Resolve } from '#shared/forms/drafts/draft-names';
import { normalizeValidationRules } from '#shared/forms/drafts/draft-rules';
import { listOf, optionalInteger, textOrNothing, wordsOf } from '#shared/forms/drafts/draft-values';
import { APP_FIELD_WIDTHS, type NestedFormField } from '#shared/forms/field';
import { APP_FIELD_TYPES } from '#shared/forms/field-types';
import { FORM_LIMITS } from '#shared/forms/limits';
import { oneOf } from '#shared/one-of';
import type { AppFormField } from '#shared/records/app';
import { isRecord, type JsonRecord, recordOf } from '#shared/workflow/json-value';

/**
 * The limit holds for each list of item fields by itself, nested ones too. Entries after the
 * hundredth are cut off before they are read.
 */
const MAX_MEMBERS = 100;
const OPTION_SOURCES = ['static', 'field', 'context'] as const;
const DEFAULT_SOURCES = ['static', 'field', 'context', 'calculation', 'today'] as const;

/**
 * A type that the list lacks falls back to 'text', so a drafted type of 'x' still gives a field
 * that can be stored.
 */
export const normalizeFieldType = (value: unknown) => oneOf(value, APP_FIELD_TYPES, 'text');
export const normalizeFieldWidth = (value: unknown) => oneOf(value, APP_FIELD_WIDTHS, 'full');

/**
 * An entry without usable words turns into an empty text and is not dropped, so the result is as
 * long as the given list: [{}] gives [''].
 */
const textsOf = (given: unknown): string[] => listOf(given).map((entry) => wordsOf(entry));

/**
 * What draftForm settles for a field. It spreads the result of normalizeField after id, key and
 * label, so a member of one of these names in that result would overwrite the settled one.
 */
type Settled = 'id' | 'key' | 'label' | 'section' | 'page';

/** All of a field but its names and its place in the form. */
export const normalizeField = (given: JsonRecord, field: Resolve): Omit<AppFormField, Settled> => ({
  type: normalizeFieldType(given.type),
  required: Boolean(given.required),
  width: normalizeFieldWidth(given.width),
  placeholder: wordsOf(given.placeholder),
  helpText: wordsOf(given.helpText),
  options: textsOf(given.options),
  itemFields: normalizeItemFields(given.itemFields),
  minItems: optionalInteger(given.minItems, 0, FORM_LIMITS.arrayItems),
  maxItems: optionalInteger(given.maxItems, 1, FORM_LIMITS.arrayItems),
  initialItems: optionalInteger(given.initialItems, 0, FORM_LIMITS.arrayItems),
  allowReorder: given.allowReorder !== false,
  allowDuplicate: given.allowDuplicate !== false,
  validation: normalizeValidationRules(given.validation, field),
  optionSource: normalizeOptionSource(given.optionSource, field),
  defaultSource: normalizeDefaultSource(given.defaultSource, field),
  calculationId: textOrNothing(given.calculationId),
  readOnly: given.readOnly === true,
  disabled: given.disabled === true,
  defaultValue: given.defaultValue,
  row: textOrNothing(given.row) ?? null,
});

/** The fields inside a field. What their checks name stands beside them, and stays as it is. */
export const normalizeItemFields = (given: unknown): NestedFormField[] =>
  listOf(given, MAX_MEMBERS).map((entry, index) => {
    // An entry that is no object still gives a member made of fallbacks, so the numbers in the
    // names follow the place in the draft: the second entry without a key gets "itemField2".
    const member = recordOf(entry);
    // A missing list of options or item fields stays undefined here, while normalizeField makes an
    // empty list of it.
    const { min, max, step, options, itemFields } = member;
    return {
      id: wordsOf(member.id, `item-${index + 1}`),
      key: wordsOf(member.key, `itemField${index + 1}`),
      label: wordsOf(member.label, `Item Field ${index + 1}`),
      type: normalizeFieldType(member.type),
      required: Boolean(member.required),
      readOnly: member.readOnly === true || undefined,
      width: normalizeFieldWidth(member.width),
      placeholder: textOrNothing(member.placeholder),
      helpText: textOrNothing(member.helpText),
      options: Array.isArray(options) ? textsOf(options) : undefined,
      min: bound(min),
      max: bound(max),
      step: typeof step === 'number' && Number.isFinite(step) ? step : undefined,
      minLength: optionalInteger(member.minLength, 0, 1_000_000),
      maxLength: optionalInteger(member.maxLength, 1, 1_000_000),
      validation: normalizeValidationRules(member.validation, (name) => name),
      itemFields: Array.isArray(itemFields) ? normalizeItemFields(itemFields) : undefined,
      defaultValue: member.defaultValue,
    };
  });

/**
 * Goes by the type and not by truth, so a bound of 0 is kept. Text passes as it is written, unlike
 * a step, which must be a finite number.
 */
const bound = (value: unknown): string | number | undefined =>
  typeof value === 'string' || typeof value === 'number' ? value : undefined;

/**
 * Gives undefined for the whole source unless its type is one of the known ones, letter for
 * letter. Its other members mean nothing without the type.
 */
function normalizeOptionSource(given: unknown, field: Resolve): AppFormField['optionSource'] {
  const type = OPTION_SOURCES.find((known) => isRecord(given) && known === given.type);
  if (!type) return undefined;
  // The two switches have opposite defaults: searchable is on only for a plain true,
  // clearWhenSourceChanges is off only for a plain false.
  const { source, labelPath, valuePath, searchable, clearWhenSourceChanges } = recordOf(given);
  return {
    type,
    source: sourceOf(type, source, field),
    labelPath: textOrNothing(labelPath),
    valuePath: textOrNothing(valuePath),
    searchable: searchable === true,
    clearWhenSourceChanges: clearWhenSourceChanges !== false,
  };
}

/**
 * Works like normalizeOptionSource, with more types. The value is passed on unchecked.
 */
function normalizeDefaultSource(given: unknown, field: Resolve): AppFormField['defaultSource'] {
  const type = DEFAULT_SOURCES.find((known) => isRecord(given) && known === given.type);
  if (!type) return undefined;
  // Calculations get no new ids in normalizeCalculations, so calculationId goes through without a
  // resolver.
  const { value, source, calculationId } = recordOf(given);
  return {
    type,
    value,
    source: sourceOf(type, source, field),
    calculationId: textOrNothing(calculationId),
  };
}

/**
 * Only a source of type 'field' names a field of the form. With a field f2 whose drafted key is
 * "vat_id", the source "vat_id" becomes "f2"; under type 'context' the same text stays "vat_id".
 */
const sourceOf = (type: string, source: unknown, field: Resolve): string | undefined =>
  typeof source === 'string' && type === 'field' ? field(source) : textOrNothing(source);
