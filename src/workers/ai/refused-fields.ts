import { isRecord } from '#shared/workflow/json-value';

import { textAt } from './answer-values';
import type { ProviderError } from './answers';

// Fields of a request that some models take and others refuse, such as a temperature.

/** What each model is known to refuse, by its address and name. */
const refusals = new Map<string, Set<string>>();

export function knownRefusals({ url, body }: { readonly url: string; readonly body: object }) {
  const model = `${url.replace(/\?.*/s, '')} ${textAt(body, 'model')}`;
  const known = refusals.get(model) ?? new Set<string>();
  refusals.set(model, known);
  return known;
}

/** The fields that an answer complains about. Every provider has a form of its own for that. */
export function fieldsRefusedBy(
  { status, reason }: ProviderError,
  fields: readonly string[],
): string[] {
  if (status !== 400 && status !== 422) return [];
  const words = new Set(reason.match(/\w+/g));
  const named = fields.filter((field) => words.has(field.split('.').at(-1) ?? ''));
  // Some repeat the whole request. Without a stream nobody sees an answer come, so it goes last.
  return named.length > 1 ? named.filter((field) => field !== 'stream') : named;
}

/** A copy of the body without the fields at these paths. */
export function withoutFields(body: object, paths: readonly string[]): object {
  return paths.reduce<object>((copy, path) => {
    const [name = '', ...rest] = path.split('.');
    const { [name]: value, ...others } = Object(copy);
    if (rest.length === 0) return others;
    return isRecord(value) ? { ...others, [name]: withoutFields(value, [rest.join('.')]) } : copy;
  }, body);
}
