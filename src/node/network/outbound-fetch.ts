import { NonRetryableError } from '#shared/errors';

import { dispatcherReady, insecureDispatcher } from './http-dispatcher';
import { explainFailure } from './network-failure';

export interface OutboundOptions {
  /** Accepts any certificate. Such a request goes straight to its host, past the proxy. */
  readonly allowInsecureTls?: boolean;
}

/** Sends one request. There is no time-out and no size limit: callers pass a signal of their own. */
export async function outboundFetch(
  input: string | URL,
  init?: RequestInit,
  { allowInsecureTls = false }: OutboundOptions = {},
): Promise<Response> {
  const request = { ...init, headers: sendableHeaders(init?.headers) };
  if (allowInsecureTls) Object.assign(request, { dispatcher: await insecureDispatcher() });
  else await dispatcherReady();
  return fetch(input, request);
}

/** The same for most callers: when nobody answers, it fails with a sentence for the user. */
export function orvaneFetch(input: string | URL, init?: RequestInit): Promise<Response> {
  return outboundFetch(input, init).catch(explainFailure('The server', input));
}

/** A copy of the headers. The platform would quote one that cannot be sent, and that may be a key. */
export function sendableHeaders(headers: RequestInit['headers']): Headers {
  try {
    return new Headers(headers);
  } catch {
    throw new NonRetryableError(
      'A header of the request holds characters that cannot be sent, such as a line break. Enter its key or token again.',
    );
  }
}
