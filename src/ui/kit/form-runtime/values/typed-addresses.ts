import { isInput } from '#shared/forms/field-types';
import type { FormValues } from '#shared/forms/form-values';
import { valueOfKey } from '#shared/forms/form-values';
import type { AppFormField, FormLayout } from '#shared/records/app';

/**
 * The web addresses that somebody has typed into a form, whole. What its rules and calculations write
 * is made by the author, perhaps out of other answers.
 */
export function typedAddresses(
  fields: readonly AppFormField[],
  layout: FormLayout | null | undefined,
  values: Readonly<FormValues>,
): string[] {
  const written = JSON.stringify([layout?.rules, layout?.calculations]);
  return fields
    .filter(({ id, type }) => isInput(type) && type !== 'catalog' && !written.includes(id))
    .map(({ key }) => valueOfKey(values, key))
    .filter((value) => typeof value === 'string')
    .map((value) => value.trim())
    .filter((value) => /^https?:\/\/\S+$/i.test(value));
}
