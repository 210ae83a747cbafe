import { renderCatalogBody } from '#shared/forms/catalog/body-template';
import { replaceSecrets, secretsIn } from '#shared/forms/field-value';
import { type FormValues, mapTexts, valueOfKey } from '#shared/forms/form-values';
import type { AppFormField } from '#shared/records/app';
import { redactWith } from '#shared/redaction/known-secrets';
import { isRecord, plainText, recordOf } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

import { sealText } from '../../database/repos/sealed-text';

const DOTS = '••••••••';

/** What somebody filled in, twice. */
export interface SubmittedValues {
  /** As everybody may read it: with dots for each password and PIN. */
  readonly shown: FormValues;
  /** As a run takes it, with those sealed. */
  readonly stored: FormValues;
}

/** The values of a form as its app's workflow takes them. */
export function shapeValues(
  fields: readonly AppFormField[],
  values: Readonly<FormValues>,
): SubmittedValues {
  // Calculations and rules copy a password into other fields.
  const redact = redactWith(secretsIn(fields, values));
  const readable = mapTexts(
    replaceSecrets(fields, values, () => DOTS),
    redact,
  );
  const shown = expandStructuredValues(recordOf(readable));
  const stored = expandStructuredValues(recordOf(sealHidden(values, readable)));
  // A design can show every value of the form, so it is made of those that anybody may read.
  for (const { type, key } of fields) {
    const selection = type === 'catalog' ? valueOfKey(shown, key) : undefined;
    if (!isRecord(selection) || !plainText(selection.id)) continue;
    const rendered = renderedBody(selection, { ...shown, [key]: undefined });
    shown[key] = stored[key] = { ...selection, ...rendered };
  }
  return { shown, stored };
}

/** The value with a seal on each text that not everybody may read. */
function sealHidden(value: unknown, readable: unknown): unknown {
  if (Array.isArray(value) && Array.isArray(readable)) {
    return value.map((item, index) => sealHidden(item, readable[index]));
  }
  if (isRecord(value) && isRecord(readable)) {
    const members = Object.entries(value);
    return Object.fromEntries(
      members.map(([key, member]) => [key, sealHidden(member, readable[key])]),
    );
  }
  return Object.is(value, readable) ? value : sealText(plainText(value));
}

/** The text of a chosen design, unless the form has made it already. */
function renderedBody(selection: FormValues, values: FormValues): { readonly rendered?: string } {
  const { id, title, meta, body, rendered } = selection;
  if (plainText(rendered) || !plainText(body)) return {};
  const item = {
    id: plainText(id),
    title: plainText(title),
    ...(isRecord(meta) && { meta }),
  };
  return { rendered: renderCatalogBody(plainText(body), values, item) };
}

/** Makes one record `customer` of the keys "customer.name" and "customer.email". */
export function expandStructuredValues(values: Readonly<FormValues>): FormValues {
  const expanded: FormValues = Object.create(null);
  for (const [key, value] of Object.entries(values)) {
    const parts = key.split('.');
    const path = parts.map((part) => part.trim()).filter(Boolean);
    const last = path.pop();
    if (path.length === 0 || last === undefined || parts.some((part) => isUnsafe(part))) {
      expanded[key] = value;
      continue;
    }
    let place = expanded;
    for (const part of path) {
      const inner = valueOfKey(place, part);
      // A copy, because records of the form itself must stay as they are.
      place = place[part] = isRecord(inner) ? { ...inner } : {};
    }
    place[last] = value;
  }
  return { ...expanded };
}

const isUnsafe = (part: string): boolean => unsafeVariableKeys.has(part.trim());
