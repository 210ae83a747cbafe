import { fieldTypeFacts } from '#shared/forms/field-types';
import { replaceSecrets } from '#shared/forms/field-value';
import type { FormValues } from '#shared/forms/form-values';
import type { AppFormField } from '#shared/records/app';

/**
 * The values of an earlier run as a form can begin with them. Of passwords, PINs and files the run has
 * kept only dots and names, so the form asks for them again.
 */
export function valuesForAnotherRun(
  fields: readonly AppFormField[],
  values: Readonly<FormValues>,
): FormValues {
  const files = new Set(
    fields.filter(({ type }) => fieldTypeFacts(type).family === 'files').map(({ key }) => key),
  );
  const kept = Object.entries(values).filter(([key]) => !files.has(key));
  return replaceSecrets(fields, Object.fromEntries(kept), () => '');
}
