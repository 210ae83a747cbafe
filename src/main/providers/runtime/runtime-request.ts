import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';
import { parseJson } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../../http/read-response';
import { withoutSlashes } from './runtime-address';

/** The headers that go with each request to a runtime, by name. */
export type RuntimeHeaders = Readonly<Record<string, string>>;

/** For each short request to the runtime. */
export const TAGS_TIMEOUT_MS = 2500;
const MOST_ANSWER_BYTES = 16 * 1024 * 1024;

/**
 * Sends a request to the runtime at an address. Fails with a sentence when nobody answers. Its
 * headers may hold a key, so they follow no redirect to another address.
 */
export async function requestRuntime(
  baseUrl: string,
  path: string,
  { signal = AbortSignal.timeout(TAGS_TIMEOUT_MS), ...init }: RequestInit = {},
): Promise<Response> {
  const url = withoutSlashes(baseUrl) + path;
  const options = {
    label: 'Ollama',
    isSensitiveHeader: (name: string) => name !== 'content-type',
  };
  try {
    return await safeOutboundFetch(url, { ...init, signal }, options);
  } catch (error) {
    if (!(error instanceof DOMException && error.name === 'TimeoutError')) throw error;
    throw new Error(`Ollama did not answer in time at ${baseUrl}. Try again in a moment.`, {
      cause: error,
    });
  }
}

/** The fields of the runtime's answer to a question. There are none without a good answer in time. */
export async function askRuntime(
  baseUrl: string,
  path: string,
  headers: RuntimeHeaders,
): Promise<Readonly<Record<string, unknown>>> {
  try {
    const response = await requestRuntime(baseUrl, path, { headers });
    const limit = { onOverflow: 'throw' } as const;
    const { text } = await readResponseTextCapped(response, MOST_ANSWER_BYTES, limit);
    return response.ok ? Object(parseJson(text)) : {};
  } catch {
    return {};
  }
}
