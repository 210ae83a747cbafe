import { outboundFetch } from '#node/network/outbound-fetch';
import { describeProviderNetworkFailure } from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { parseJson } from '#shared/workflow/json-value';

import { textAt } from './answer-values';
import { providerError } from './answers';

/** Sends one request to a provider and answers any status. Only its signal ends it early. */
export async function providerFetch(
  { allowInsecureTls }: ResolvedProvider,
  url: string,
  init: RequestInit,
): Promise<Response> {
  try {
    return await outboundFetch(url, init, { allowInsecureTls });
  } catch (error) {
    throw new Error(describeProviderNetworkFailure(url, error));
  }
}

export interface JsonRequest {
  readonly url: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body: unknown;
  /** Fields of the body without which a provider is asked again when its model refuses them. */
  readonly optional?: readonly string[];
  readonly signal?: AbortSignal;
}

/** Sends JSON to a provider. Fails when the status of the answer is not 2xx. */
export async function post(provider: ResolvedProvider, request: JsonRequest): Promise<Response> {
  const response = await send(provider, request);
  if (!response.ok) throw await providerError(provider, response);
  return response;
}

/** Sends JSON to a provider and answers any status. */
export async function send(provider: ResolvedProvider, request: JsonRequest): Promise<Response> {
  const { url, headers, body, optional = [], signal } = request;
  const response = await providerFetch(provider, url, {
    method: 'POST',
    headers: withProviderHeaders(provider, { 'Content-Type': 'application/json', ...headers }),
    body: JSON.stringify(body),
    signal,
  });
  if (response.status !== 400 || optional.length === 0) return response;

  const failure = await response
    .clone()
    .text()
    .catch(() => '');
  const refused = textAt(parseJson(failure), 'error.param');
  if (!optional.includes(refused)) return response;
  await response.body?.cancel();
  return send(provider, {
    ...request,
    body: { ...Object(body), [refused]: undefined },
    optional: optional.filter((field) => field !== refused),
  });
}

/** The headers of a request with those of the provider, the one with its key last. */
export function withProviderHeaders(
  { extraHeaders, apiKey, apiKeyHeader, apiKeyPrefix }: ResolvedProvider,
  given: Readonly<Record<string, string>>,
): Headers {
  const headers = new Headers(given);
  const set = (name: string, value: string) => {
    try {
      headers.set(name, value);
    } catch {
      // The error of the platform would quote the value, which may be the key.
      throw new Error(`The header "${name}" holds characters that cannot be sent.`);
    }
  };
  for (const { key, value } of extraHeaders) if (key.trim()) set(key.trim(), value);
  const keyHeader = apiKeyHeader?.trim();
  if (apiKey && keyHeader) set(keyHeader, `${apiKeyPrefix?.trim() ?? ''} ${apiKey}`.trim());
  return headers;
}

/** The address with the path, or with the fallback when the path is blank. */
export function joinUrl(baseUrl: string, path: string | null, fallback: string): string {
  const chosen = path?.trim() || fallback;
  return `${withoutSlash(baseUrl)}${chosen.startsWith('/') ? '' : '/'}${chosen}`;
}

export function withoutSlash(baseUrl: string): string {
  return baseUrl.replace(/\/$/, '');
}
