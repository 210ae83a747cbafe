import { outboundFetch } from '#node/network/outbound-fetch';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../../http/read-response';

const REQUEST_TIMEOUT_MS = 8000;
/** The slowest line that an upload is given time for, in bytes per millisecond. */
const SLOWEST_UPLOAD = 32;
const MOST_BYTES = 32 * 1024 * 1024;

const FAILED = 'Managed relay request failed.';

export interface RelayRequest {
  readonly method: 'GET' | 'POST' | 'DELETE';
  /** Below the relay's base address, beginning with a slash. */
  readonly path: string;
  readonly token?: string | undefined;
  /** Sent as JSON; an empty object when absent. Only POST has one. */
  readonly body?: object | undefined;
}

/** Sends one request and returns the data of its answer. Every failure is a sentence for the user. */
export async function requestRelay(
  base: string,
  { method, path, token, body = {} }: RelayRequest,
): Promise<unknown> {
  const content = method === 'POST' ? Buffer.from(JSON.stringify(body)) : null;
  const timeLimit = relayTimeLimit(content?.length ?? 0);
  const { response, text } = await outboundFetch(`${base}${path}`, {
    method,
    headers: {
      ...(content && { 'Content-Type': 'application/json' }),
      ...(token && { 'X-Orvane-Relay-Token': token }),
    },
    body: content,
    // The token is for this address alone.
    redirect: 'manual',
    signal: AbortSignal.timeout(timeLimit),
  })
    .then(async (response) => {
      const { text } = await readResponseTextCapped(response, MOST_BYTES, { onOverflow: 'throw' });
      return { response, text };
    })
    .catch((error: unknown) => {
      throw new Error(relayErrorMessage(error, timeLimit), { cause: error });
    });
  return dataOf(response, text);
}

/** Large bodies, such as the files of a support ticket, get the time that a slow line needs. */
export const relayTimeLimit = (bytes: number): number =>
  REQUEST_TIMEOUT_MS + 1000 * Math.floor(bytes / SLOWEST_UPLOAD / 1000);

function dataOf({ ok, status }: Response, text: string): unknown {
  const parsed = parseJson(text);
  const envelope = isRecord(parsed) ? parsed : undefined;
  if (!ok || envelope?.['success'] === false) {
    const message = envelope?.['message'];
    throw new Error(
      typeof message === 'string' && message ? message : `Relay request failed (${status})`,
    );
  }
  if (text !== '' && !envelope) throw new Error('Relay returned an unexpected response.');
  return envelope?.['data'];
}

/** Says why nobody answered, or passes on what the error says. */
function relayErrorMessage(error: unknown, timeLimit = REQUEST_TIMEOUT_MS): string {
  if (!(error instanceof Error)) return FAILED;
  if (error.name === 'TimeoutError' || error.name === 'AbortError') {
    return `Managed relay did not respond within ${timeLimit / 1000} seconds.`;
  }
  const code = codeOf(error.cause);
  if (code) return `Could not reach the managed relay (${code}).`;
  if (error.message === 'fetch failed') return 'Could not reach the managed relay.';
  return error.message || FAILED;
}

const codeOf = (cause: unknown): string | undefined =>
  cause instanceof Error && 'code' in cause && typeof cause.code === 'string'
    ? cause.code
    : undefined;

/** Whether the relay no longer knows this computer, so that registering it again helps. */
export const isStaleBinding = (error: unknown): boolean =>
  error instanceof Error &&
  /invalid relay token|sign in again from orvane desktop/i.test(error.message);
