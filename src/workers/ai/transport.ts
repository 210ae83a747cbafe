import { outboundFetch } from '#node/network/outbound-fetch';
import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';
import { describeProviderNetworkFailure } from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { ProviderError } from './answers';
import { fieldsRefusedBy, knownRefusals, withoutFields } from './refused-fields';

/**
 * Sends one request to a provider and answers any status. Only its signal ends it early. The key and
 * the headers of the provider follow no redirect to another origin.
 */
export async function providerFetch(
  { allowInsecureTls, apiKeyHeader, extraHeaders }: ResolvedProvider,
  url: string,
  init: RequestInit,
): Promise<Response> {
  if (!URL.canParse(url)) {
    const address = url.replace(/\?.*/s, '');
    throw new Error(`Invalid URL: ${address}. A base URL begins with https:// or http://.`);
  }
  const own = [apiKeyHeader, ...extraHeaders.map(({ key }) => key)].map((name) =>
    name?.trim().toLowerCase(),
  );
  return safeOutboundFetch(url, init, {
    label: 'The base URL of this Agent',
    redirectLabel: 'The address to which this provider redirects',
    isSensitiveHeader: (name) => own.includes(name.toLowerCase()),
    async fetchImpl(target, request) {
      if (init.method && init.method !== request.method) {
        throw new Error(
          `This provider has moved to ${target.origin}${target.pathname}. Change the base URL of this Agent.`,
        );
      }
      try {
        return await outboundFetch(target, request, { allowInsecureTls });
      } catch (error) {
        throw new Error(describeProviderNetworkFailure(target.href, error));
      }
    },
  });
}

export interface JsonRequest {
  readonly url: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body: object;
  /**
   * Paths of fields without which the provider is asked again when its model refuses them. From then
   * on the model is asked without them at once.
   */
  readonly optional?: readonly string[];
  readonly signal?: AbortSignal;
}

/** Providers refuse half an emoji, as a text that was cut at a limit may hold. */
const wholeTexts = (_key: string, value: unknown) =>
  typeof value === 'string' ? value.toWellFormed() : value;

/** Sends JSON to a provider. Fails with a `ProviderError` when the status of the answer is not 2xx. */
export async function post(provider: ResolvedProvider, request: JsonRequest): Promise<Response> {
  const { url, headers, body, optional = [], signal } = request;
  const known = knownRefusals(request);
  let left = optional.filter((field) => !known.has(field));
  const dropped = optional.filter((field) => known.has(field));
  for (;;) {
    const response = await providerFetch(provider, url, {
      method: 'POST',
      headers: withProviderHeaders(provider, { 'Content-Type': 'application/json', ...headers }),
      body: JSON.stringify(withoutFields(body, dropped), wholeTexts),
      signal,
    });
    if (response.ok) {
      for (const field of dropped) known.add(field);
      return response;
    }
    const error = await ProviderError.read(provider, response);
    const refused = fieldsRefusedBy(error, left);
    if (refused.length === 0) throw error;
    dropped.push(...refused);
    left = left.filter((field) => !refused.includes(field));
  }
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
