import { dispatcherReady, insecureDispatcher } from './http-dispatcher';

/** Sends one request. There is no time-out and no size limit: callers pass a signal of their own. */
export async function orvaneFetch(input: string | URL, init?: RequestInit): Promise<Response> {
  await dispatcherReady();
  return fetch(input, init);
}

export interface OutboundOptions {
  /** Accepts any certificate. Such a request goes straight to its host, past the proxy. */
  readonly allowInsecureTls?: boolean;
}

export async function outboundFetch(
  input: string | URL,
  init?: RequestInit,
  { allowInsecureTls = false }: OutboundOptions = {},
): Promise<Response> {
  if (!allowInsecureTls) return orvaneFetch(input, init);
  const dispatcher = await insecureDispatcher();
  return fetch(input, Object.assign({}, init, { dispatcher }));
}
