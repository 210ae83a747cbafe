/*
 * Builds addresses under the marketplace, sends requests there and turns what comes back into JSON
 * or an error worth showing. A call runs from requestJson through requestText to exchange, which
 * does the fetching and the reading under limits of time and size. A failure without a usable
 * answer becomes an error in explain, while a bad HTTP status becomes one in requestText. Callers
 * check the shape of the JSON afterwards with readAnswer or a schema of their own.
 */
import { z } from 'zod';

import { describeNetworkFailure } from '#node/network/network-failure';
import { outboundFetch } from '#node/network/outbound-fetch';
import { MarketplaceUnavailableError, NonRetryableError } from '#shared/errors';
import { isLoopbackHost } from '#shared/network/hosts';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { accountIdentity, credentialHeaders } from '../core/account';
import { createLogger } from '../core/logger';
import { readResponseTextCapped } from '../http/read-response';
import { CLOUD_ADDRESS } from '../network/cloud-address';
import { isProductionRuntime } from '../network/runtime';

const log = createLogger('marketplace');

const MOST_BYTES = 10_100_000;
const TIMEOUT_MS = 20_000;

/** The marketplace lies under the cloud service, wherever that is now. */
export function marketplaceAddress(path: string): URL {
  // An override of nothing but spaces counts as unset, because the trimmed text is empty and ||
  // moves on to the cloud address.
  const base = new URL(process.env['ORVANE_API_BASE_URL']?.trim() || CLOUD_ADDRESS.trim());
  const { protocol, hostname, origin } = base;
  if (protocol !== 'https:' && isProductionRuntime() && !isLoopbackHost(hostname)) {
    throw new Error(`The Marketplace needs an HTTPS endpoint, and this build resolved ${origin}.`);
  }
  if (!/^https?:$/.test(protocol)) {
    throw new Error('Marketplace API endpoint must use HTTP or HTTPS.');
  }
  return new URL(path, base);
}

/**
 * The id is encoded so that it stays one segment of the path: "a/b" becomes "a%2Fb" and cannot
 * lead to another route.
 */
export const itemAddress = (itemId: string, operation: string): URL =>
  marketplaceAddress(`/api/v1/marketplace/items/${encodeURIComponent(itemId)}/${operation}`);

export const isSignedIn = (): boolean => accountIdentity.current()?.credential !== undefined;

/** Headers that say who asks, if anybody is signed in. */
export function accountHeaders(): Record<string, string> {
  const credential = accountIdentity.current()?.credential;
  return credential ? { 'Content-Type': 'application/json', ...credentialHeaders(credential) } : {};
}

/** Sends a record in the name of the account. */
export const post = (url: URL, body: object): Promise<unknown> =>
  requestJson(url, { method: 'POST', headers: accountHeaders(), body: JSON.stringify(body) });

/** The JSON of an answer. An empty one is an empty object. */
export async function requestJson(url: URL, init: RequestInit = {}): Promise<unknown> {
  const text = await requestText(url, init);
  const value = text === '' ? {} : parseJson(text);
  // JSON has no undefined, so this value can only mean text that did not parse. An answer of null
  // is valid and is returned.
  if (value === undefined) throw new Error('Marketplace returned an invalid JSON response.');
  return value;
}

/** What the marketplace answered, if this version understands it. */
export function readAnswer<Schema extends z.ZodType>(
  schema: Schema,
  value: unknown,
): z.infer<Schema> {
  // The details of a mismatch go to the log and into the cause, while the message stays fit for a
  // user.
  const { data, error } = schema.safeParse(value);
  if (!error) return data;
  log.warn('An answer of the marketplace cannot be read', { error: z.prettifyError(error) });
  throw new Error(
    'The Marketplace sent an answer that this version of Orvane does not understand. Look for an update of Orvane, or try again later.',
    { cause: error },
  );
}

async function requestText(url: URL, init: RequestInit): Promise<string> {
  // The catch covers the exchange alone. Errors thrown further down for a status are already
  // worded and must not pass through explain, which would report them as network failures.
  const { ok, status, text } = await exchange(url, init).catch((error: unknown) =>
    explain(error, url),
  );
  if (ok) return text;
  if (status >= 500) {
    throw new MarketplaceUnavailableError(
      `Marketplace is temporarily unavailable (HTTP ${status}). Try again shortly.`,
      status,
    );
  }
  // Matches the two listings only. A 403 for a single item, whose path goes on after "items",
  // falls through to the message of the server.
  if (status === 403 && /\/marketplace\/(items|categories)$/.test(url.pathname)) {
    throw new Error(
      'Marketplace catalog access is blocked by the server (HTTP 403). The backend deployment must allow public catalog reads.',
    );
  }
  // The body of a failed request may be HTML or empty, so the server's message is used only if it
  // is a non-empty string in a JSON object.
  const answer = parseJson(text);
  const message = isRecord(answer) ? answer.message : undefined;
  throw new Error(
    typeof message === 'string' && message
      ? message
      : `Marketplace request failed (HTTP ${status}).`,
  );
}

async function exchange(url: URL, init: RequestInit) {
  // init is spread first so that no caller can replace the redirect rule or the time limit below
  // it.
  const response = await outboundFetch(url, {
    ...init,
    // The credential is for this address alone.
    redirect: 'error',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  const { text } = await readResponseTextCapped(response, MOST_BYTES, {
    onOverflow: 'throw',
    overflowMessage: () => 'Marketplace response is too large.',
  });
  return { ok: response.ok, status: response.status, text };
}

/** Says why no answer came, or none that was whole. */
function explain(error: unknown, { origin, pathname }: URL): never {
  // These errors keep their type, since wrapping them as "unavailable" would invite a retry that
  // cannot help.
  if (error instanceof NonRetryableError) throw error;
  const { code, detail, reason } = describeNetworkFailure(error);
  log.warn('Marketplace request failed at the transport layer', {
    url: origin + pathname,
    code,
    detail,
  });
  throw new MarketplaceUnavailableError(
    code === 'timeout'
      ? 'Marketplace did not respond in time. Check your connection and try again.'
      : `Marketplace could not be reached at ${origin} — ${reason}.`,
    undefined,
    { cause: error },
  );
}
