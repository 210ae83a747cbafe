import { prefersOwnOptions } from '#shared/forms/evaluation/runtime-state';
import type { FormValues } from '#shared/forms/form-values';
import { fieldsById, fieldValueById, valueAtPath, valueText } from '#shared/forms/form-values';
import type { AppFormField } from '#shared/records/app';
import { isRecord } from '#shared/workflow/json-value';

import type { SelectOption } from '../../select/select-option';
import type { FieldSettings } from '../field-settings';

export type Choice = SelectOption<string>;

/** Where the choices of a field can come from, beside the field itself. */
export interface ChoiceSources {
  readonly fields: readonly AppFormField[];
  readonly values: Readonly<FormValues>;
  readonly context: Readonly<FormValues>;
  /** What a lookup has found for the field. */
  readonly found: readonly string[];
}

/** Values with the labels that the field gives them. Rules and other fields bring some that have none. */
export const labelled = (values: readonly string[], field: FieldSettings): Choice[] =>
  values.map((value, index) => ({ value, label: labelOf(value, field, index) || value }));

function labelOf(
  value: string,
  { options = [], optionLabels = [] }: FieldSettings,
  index: number,
): string | undefined {
  return optionLabels[options[index] === value ? index : options.indexOf(value)];
}

/** What a field offers, given what the rules of the form have made of its options. */
export function runtimeOptions(
  field: FieldSettings,
  ruled: readonly string[] | undefined,
  sources: ChoiceSources,
): Choice[] {
  const own = field.options ?? [];
  if (prefersOwnOptions(field.type) && own.length > 0) return labelled(ruled ?? own, field);
  const { type = 'static', source = '', valuePath, labelPath } = field.optionSource ?? {};
  if (type === 'static') return labelled(ruled ?? own, field);
  if (type === 'runtime') return labelled([...new Set([...own, ...sources.found])], field);
  const given =
    type === 'context'
      ? valueAtPath(sources.context, source)
      : fieldValueById(fieldsById(sources.fields), sources.values, source);
  if (!Array.isArray(given)) return [];
  return given.flatMap((item: unknown, index) => {
    const at = (path: string | undefined) => (path ? valueText(valueAtPath(item, path)) : '');
    const value = isRecord(item) ? at(valuePath) || at(labelPath) : valueText(item);
    const label = labelOf(value, field, index) || (isRecord(item) && at(labelPath)) || value;
    return value ? { value, label } : [];
  });
}

/** Stands under a field whose choices come from elsewhere, when it has none. */
export function dynamicOptionMessage(
  { optionSource }: FieldSettings,
  count: number,
  lookup: { readonly isLoading: boolean; readonly message: string; readonly hasArgument: boolean },
): string {
  switch (optionSource?.type) {
    case 'runtime':
      if (lookup.isLoading) return 'Loading…';
      if (lookup.message) return lookup.message;
      if (!lookup.hasArgument) return 'Choose the field above first, and this list will load.';
      return count === 0 ? 'Nothing was found to choose from.' : '';
    case 'field':
      return count === 0 ? 'Choose or complete the source field to load options.' : '';
    case 'context':
      return count === 0 ? 'No options are available from the current application context.' : '';
    default:
      return '';
  }
}
