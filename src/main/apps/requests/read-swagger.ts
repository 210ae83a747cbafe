/*
 * Fetches an API description through `askAddress` and returns it parsed, or fails on an error
 * status, an unsuitable content type or text that is not JSON.
 */
import { parseJson } from '#shared/workflow/json-value';

import { askAddress } from './ask-address';

const LIMITS = {
  label: 'Swagger URL',
  seconds: 30,
  maxBytes: 5_000_000,
  tooLarge: 'Swagger document is larger than the 5 MB safety limit.',
};

/** Reads the description of an API that a field calls. */
export function readSwaggerJson(url: string, signal?: AbortSignal): Promise<unknown> {
  return askAddress(url, {}, { ...LIMITS, signal }, async ({ ok, status, headers }, bodyOf) => {
    if (!ok) throw new Error(`Swagger request failed with HTTP ${status}.`);
    const type = headers.get('content-type');
    // An answer without a content type passes. YAML passes here as well, but its text then fails
    // to parse as JSON below.
    if (type && !/json|yaml|text/i.test(type)) {
      throw new Error('Swagger response is not a JSON or text document.');
    }
    const document = parseJson(new TextDecoder().decode(await bodyOf()));
    if (document === undefined) throw new Error('Swagger document must be JSON OpenAPI/Swagger.');
    return document;
  });
}
