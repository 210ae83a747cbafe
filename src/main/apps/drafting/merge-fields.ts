import { appFieldSchema, type NestedFormField } from '#shared/forms/field';
import { isChoice } from '#shared/forms/field-types';
import type { AppFormField } from '#shared/records/app';
import { isRecord, type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

type Field = AppFormField | NestedFormField;

/** A field as a model wrote it, over the one that it had before it. */
export interface MergedField {
  /** What counts now: what the model wrote, and for all else what stood there. */
  readonly given: JsonRecord;
  readonly before?: Field | undefined;
  /** What the model wrote about. */
  readonly mentioned: ReadonlySet<string>;
  readonly members: readonly MergedField[];
}

/** Matches each field that a model wrote with the one that it means: by its id, or else by its key. */
export function mergeFields(written: unknown, before: readonly Field[] = []): MergedField[] {
  const fields = Array.isArray(written) ? written.filter(isRecord) : [];
  const left = new Set(before);
  const matches = new Map<JsonRecord, Field>();
  for (const name of ['id', 'key'] as const) {
    for (const field of fields) {
      const match = [...left].find((other) => other[name] && other[name] === field[name]);
      if (!match || matches.has(field)) continue;
      matches.set(field, match);
      left.delete(match);
    }
  }
  const keys = new Set<unknown>(before.map(({ key }) => key));
  return fields.map((field) => {
    const match = matches.get(field);
    // The key stays with the field that has it.
    const written = !match && keys.has(field.key) ? { ...field, key: undefined } : field;
    return mergeField(withOptionTexts(written), match);
  });
}

function mergeField(written: JsonRecord, before: Field | undefined): MergedField {
  const given = before ? overlay(withoutGuesses(written, before), before) : { ...written };
  if (before) {
    Object.assign(given, { id: before.id, key: before.key });
    if (given.options !== before.options) {
      Object.assign(given, withKnownLabels(given, written, before));
    }
  }
  const old = recordOf(before);
  const mentioned = new Set(Object.keys(given).filter((name) => given[name] !== old[name]));
  const members = mergeFields(given.itemFields, before?.itemFields);
  if (given.itemFields) given.itemFields = members.map((member) => member.given);
  return { given, before, mentioned, members };
}

/**
 * What a model wrote over what stood there. What it left out stays, and so does what it repeats. Null
 * takes a value away, but no settings.
 */
export function overlay(written: JsonRecord, before: object): JsonRecord {
  const result: JsonRecord = { ...before };
  for (const [name, value] of Object.entries(written)) {
    const old = result[name];
    if (value === undefined || (value === null && typeof old === 'object')) continue;
    if (JSON.stringify(value) === JSON.stringify(old)) continue;
    result[name] = isRecord(value) && isRecord(old) ? { ...old, ...value } : value;
  }
  return result;
}

/** What no model is shown, and lists that it emptied because it had to write something. */
function withoutGuesses(written: JsonRecord, before: Field): JsonRecord {
  const { httpAction: _, widgetConfig: _config, ...rest } = written;
  const { type = before.type, options, itemFields, optionSource } = rest;
  const isEmpty = (list: unknown) => Array.isArray(list) && list.length === 0;
  if (isEmpty(options) && isChoice(plainText(type))) delete rest.options;
  if (isEmpty(itemFields)) delete rest.itemFields;
  if (optionSource && 'optionSource' in before && before.optionSource?.type === 'runtime') {
    delete rest.optionSource;
  }
  return rest;
}

/** Some write each option as a record of its value and its label. */
function withOptionTexts(field: JsonRecord): JsonRecord {
  const { options } = field;
  if (!Array.isArray(options) || !options.some(isRecord)) return field;
  const choices = options.map((option) => {
    if (!isRecord(option)) return { value: option, label: option };
    const { value, label } = option;
    return { value: value ?? label, label: label ?? value };
  });
  return {
    ...field,
    options: choices.map(({ value }) => plainText(value)),
    optionLabels: choices.map(({ label }) => plainText(label)),
  };
}

/** Labels stand beside the options by position. Some models write the labels in place of the values. */
function withKnownLabels(
  given: JsonRecord,
  written: JsonRecord,
  { options: values = [], optionLabels: labels }: Field,
): JsonRecord {
  if (!labels || Array.isArray(written.optionLabels) || !Array.isArray(given.options)) return {};
  const choices = given.options.map((option) => {
    const text = plainText(option);
    const place = values.includes(text) ? values.indexOf(text) : labels.indexOf(text);
    return { value: values[place] ?? text, label: labels[place] ?? text };
  });
  return {
    options: choices.map(({ value }) => value),
    optionLabels: choices.map(({ label }) => label),
  };
}

/** What the fields of a draft lose on their way into a form. */
const SETTINGS = [
  'optionLabels',
  'min',
  'max',
  'step',
  'minLength',
  'maxLength',
  'rows',
  'accept',
  'multiple',
] as const;

/** Models can change these, but not set them up. */
const SET_UP_BY_HAND = ['catalog', 'diagram', 'valueMode'] as const;

/** Where a field stands follows the sections and pages that there are now. */
const PLACES: ReadonlySet<string> = new Set(['section', 'page']);

/** Gives the cleaned fields of a draft back what was lost, each at the place of its merged one. */
export function restoreSettings<Cleaned extends Field>(
  cleaned: readonly Cleaned[],
  merged: readonly MergedField[],
): Cleaned[] {
  return cleaned.map((field, index) => {
    const { given = {}, before, mentioned, members = [] } = merged[index] ?? {};
    const names = before ? [...SETTINGS, ...SET_UP_BY_HAND] : SETTINGS;
    const settings = names.flatMap((name) => {
      const { data } = appFieldSchema.shape[name].safeParse(given[name]);
      const value: unknown = data ?? (given[name] == null ? undefined : recordOf(before)[name]);
      return value === undefined ? [] : [[name, value] as const];
    });
    const kept = Object.entries(before ?? {}).filter(
      ([name]) => !mentioned?.has(name) && !PLACES.has(name),
    );
    return {
      ...field,
      ...Object.fromEntries(settings),
      ...(field.itemFields && { itemFields: restoreSettings(field.itemFields, members) }),
      ...Object.fromEntries(kept),
    };
  });
}
