/*
 * Works out the values a form starts with, in passes that build on each other. Given values and
 * simple defaults come first, then copies from other fields, then the calculations, then defaults
 * that take a calculated result, and at last each value is coerced to its field. The passes cannot
 * change places, since each reads what the one before has written. The helpers for dates write
 * today in local time.
 */
import type { FormCalculation } from '#shared/forms/layout';
import { computeFormValues } from '#shared/forms/evaluation/compute-values';
import { coerceFieldValue, firstValue } from '#shared/forms/field-value';
import type { FormValues } from '#shared/forms/form-values';
import { fieldsById, fieldValueById, valueAtPath, valueOfKey } from '#shared/forms/form-values';
import type { AppFormField, FormLayout } from '#shared/records/app';

/** A form, and what the application around it knows. */
export interface FormSetup {
  readonly fields: readonly AppFormField[];
  readonly layout: FormLayout | null | undefined;
  readonly context: Readonly<FormValues>;
}

/**
 * What the fields hold before anybody fills them in. `kept` wins over `draft`, and that over each
 * field's own first value.
 */
export function firstValues(
  { fields, layout, context }: FormSetup,
  kept: Readonly<FormValues>,
  draft: Readonly<FormValues>,
): FormValues {
  const byId = fieldsById(fields);
  // Fields with a kept value are left out of both copying passes, so a default never overwrites
  // it.
  const fresh = fields.filter(({ key }) => !Object.hasOwn(kept, key));
  const record = Object.fromEntries(
    fields.map((field) => {
      // Owning the key is what counts, so a kept empty text or null still wins.
      const given = [kept, draft].find((values) => Object.hasOwn(values, field.key));
      return [field.key, given ? given[field.key] : initialValue(field, context)];
    }),
  );
  // Only now: the source may come later in the form, or from the draft.
  for (const { key, defaultSource } of fresh) {
    if (defaultSource?.type !== 'field' || !defaultSource.source) continue;
    // Cloned, so that two fields never share one array or object. A source without a value gives
    // an empty text.
    record[key] = structuredClone(fieldValueById(byId, record, defaultSource.source) ?? '');
  }
  const values = computeFormValues(fields, layout, record);
  // Needs the computed values: where `sum` has become 2, a field that defaults to that calculation
  // gets 2 as well.
  for (const { key, defaultSource } of fresh) {
    if (defaultSource?.type !== 'calculation') continue;
    const target = calculationOf(layout, defaultSource.calculationId)?.targetFieldId;
    if (target) values[key] = structuredClone(fieldValueById(byId, values, target));
  }
  // Rebuilt from the fields, so that keys of no field are dropped.
  return Object.fromEntries(
    fields.map((field) => [field.key, coerceFieldValue(field, valueOfKey(values, field.key))]),
  );
}

const calculationOf = (
  layout: FormLayout | null | undefined,
  wanted: string | undefined,
): FormCalculation | undefined => layout?.calculations?.find(({ id }) => id === wanted);

export function initialValue(field: AppFormField, context: Readonly<FormValues>): unknown {
  // Sources of type 'field' and 'calculation' end in the default branch and hold the plain first
  // value until `firstValues` replaces it.
  const { type, source = '', value } = field.defaultSource ?? {};
  switch (type) {
    case 'today':
      return todayValueFor(field.type);
    case 'context':
      return structuredClone(valueAtPath(context, source) ?? '');
    case 'static':
      return value === undefined ? firstValue(field) : structuredClone(value);
    default:
      return firstValue(field);
  }
}

const two = (part: number): string => String(part).padStart(2, '0');

/** This day or moment, as fields of the type write it. */
export function todayValueFor(type: string, now = new Date()): string {
  const year = String(now.getFullYear()).padStart(4, '0');
  const month = `${year}-${two(now.getMonth() + 1)}`;
  const day = `${month}-${two(now.getDate())}`;
  const time = `${two(now.getHours())}:${two(now.getMinutes())}`;
  switch (type) {
    case 'time':
      return time;
    case 'datetime-local':
      return `${day}T${time}`;
    case 'month':
      return month;
    case 'week':
      return isoWeek(now);
    case 'year':
      return year;
    default:
      return day;
  }
}

const WEEK = 7 * 24 * 60 * 60 * 1000;

/** A week belongs to the year that has its Thursday. */
function isoWeek(date: Date): string {
  // The local calendar day is set into UTC, where every day has 24 hours; a change of daylight
  // saving would otherwise upset the division.
  const thursday = new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()));
  // Counts Monday as 0 and Sunday as 6, goes back to Monday and on to Thursday. Friday 1 January
  // 2021 is 4, so 1 - 4 + 3 = 0, which is 31 December 2020.
  thursday.setUTCDate(thursday.getUTCDate() - ((thursday.getUTCDay() + 6) % 7) + 3);
  const year = thursday.getUTCFullYear();
  // That Thursday is 365 days after 1 January 2020; 365 / 7 rounds down to 52, and one more makes
  // W53.
  const week = 1 + Math.floor((thursday.getTime() - Date.UTC(year, 0, 1)) / WEEK);
  return `${year}-W${two(week)}`;
}
