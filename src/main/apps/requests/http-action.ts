/*
 * Builds one HTTP request from the settings of a form's field and returns the status, headers,
 * text and parsed JSON of the answer. The query is completed first, because the reach of a catalog
 * is decided on the final address; `askAddress` then sends the request within the limits of time
 * and size.
 */
import type { HttpActionRequest, HttpActionResult } from '#shared/records/http-action';
import { parseExactJson } from '#shared/workflow/json-value';

import { headersOf } from '../../integrations/runtime/connector-headers';
import { catalogReach } from './app-reach';
import { askAddress } from './ask-address';

const LIMITS = {
  label: 'HTTP action URL',
  seconds: 30,
  maxBytes: 5_000_000,
  tooLarge: 'HTTP action response is larger than the 5 MB safety limit.',
};

/** Sends the request of a form's field. A status that tells of an error is a failure. */
export async function runAppHttpRequest(
  { url, method, headers = {}, params = {}, body = '', catalogOf }: HttpActionRequest,
  signal?: AbortSignal,
): Promise<HttpActionResult> {
  const address = new URL(url);
  for (const [name, value] of Object.entries(params)) {
    // Replaces a parameter that the URL already has: "?page=1&q=old" with q "a b" becomes
    // "?page=1&q=a+b". Blank names are left out.
    if (name.trim()) address.searchParams.set(name.trim(), value);
  }
  const sent = headersOf(Object.entries(headers).map(([key, value]) => ({ key, value })));
  // `fetch` rejects a GET that has a body, so it is dropped there. Any other body that is not
  // blank goes out untrimmed.
  const hasBody = method !== 'GET' && body.trim() !== '';
  if (hasBody && !sent.has('content-type')) sent.set('content-type', 'application/json');

  const request = { method, headers: sent, ...(hasBody && { body }) };
  const policy = await catalogReach(catalogOf, address.href);
  return askAddress(
    address.href,
    request,
    { ...LIMITS, policy, signal },
    async (response, bodyOf) => {
      const { ok, status, statusText } = response;
      // Read before the status is checked, since a failure quotes the start of the body.
      const text = new TextDecoder().decode(await bodyOf());
      if (!ok) {
        const said = text.slice(0, 500).replace(/\s+/g, ' ').trim();
        throw new Error(`HTTP action failed with ${status} ${statusText}${said && `: ${said}`}`);
      }
      return {
        ok,
        status,
        statusText,
        headers: Object.fromEntries(response.headers),
        body: text,
        json: parseExactJson(text) ?? null,
      };
    },
  );
}
