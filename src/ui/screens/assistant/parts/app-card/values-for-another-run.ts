import { fieldTypeFacts } from '#shared/forms/field-types';
import { replaceSecrets } from '#shared/forms/field-value';
import { type FormValues, mapTexts } from '#shared/forms/form-values';
import { withoutLogin } from '#shared/git/remote-address';
import type { AppFormField } from '#shared/records/app';
import { REDACTED } from '#shared/redaction/known-secrets';
import { recordOf } from '#shared/workflow/json-value';

/**
 * The values of an earlier run as a form can begin with them. Of passwords, PINs and files the run has
 * kept only dots and names, so the form asks for them again. An
 * address comes back without the login that was in it.
 */
export function valuesForAnotherRun(
  fields: readonly AppFormField[],
  values: Readonly<FormValues>,
): FormValues {
  const files = new Set(
    fields.filter(({ type }) => fieldTypeFacts(type).family === 'files').map(({ key }) => key),
  );
  const kept = Object.entries(values).filter(([key]) => !files.has(key));
  const shown = replaceSecrets(fields, Object.fromEntries(kept), () => '');
  return recordOf(mapTexts(shown, (text) => (text.includes(REDACTED) ? withoutLogin(text) : text)));
}
