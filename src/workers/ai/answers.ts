import {
  describeProviderError,
  describeProviderNetworkFailure,
  describeReportedError,
} from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProviderApiProtocol } from '#shared/providers';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { parseJson } from '#shared/workflow/json-value';

/** Failures name a provider by its protocol where only one kind of provider speaks it. */
const PROTOCOL_NAMES: Partial<Record<ProviderApiProtocol, string>> = {
  OLLAMA_NATIVE: 'Ollama',
  ANTHROPIC: 'ANTHROPIC',
  GEMINI: 'GEMINI',
};

const nameOf = ({ apiProtocol, providerName }: ResolvedProvider) =>
  PROTOCOL_NAMES[apiProtocol] ?? providerName;

/** Some providers repeat the key that they refuse. */
export function withoutKey({ apiKey }: ResolvedProvider, text: string): string {
  return redactSensitiveData(text, { api_key: apiKey });
}

/** The failure of an answer whose status is not 2xx. */
export async function providerError(
  provider: ResolvedProvider,
  response: Response,
): Promise<Error> {
  const text = await response.text().catch(() => '<no body>');
  const answer = {
    status: response.status,
    body: withoutKey(provider, text),
    retryAfter: response.headers.get('retry-after'),
  };
  return new Error(describeProviderError(nameOf(provider), answer));
}

/** Reads a whole answer. One that reports an error fails, although it began well. */
export async function readJson(provider: ResolvedProvider, response: Response): Promise<unknown> {
  const answer: unknown = JSON.parse(await readText(response));
  assertNoError(provider, answer);
  return answer;
}

export async function readText(response: Response): Promise<string> {
  try {
    return await response.text();
  } catch (error) {
    throw lostConnection(response, error);
  }
}

/** How the JSON objects of a stream follow each other: as server-sent events or one a line. */
export type StreamFormat = 'sse' | 'ndjson';

const SEPARATORS: Readonly<Record<StreamFormat, RegExp>> = { sse: /\r?\n\r?\n/, ndjson: /\r?\n/ };

/**
 * Reads the JSON objects of a stream as they arrive, and skips what is none. Fails when the stream
 * reports an error, breaks off or holds no object at all, so that nobody takes half an answer, or
 * the page of some other server, for a whole one.
 */
export async function* readStream(
  provider: ResolvedProvider,
  response: Response,
  format: StreamFormat,
): AsyncGenerator<unknown> {
  let isEmpty = true;
  for await (const part of readParts(response, SEPARATORS[format])) {
    const event = parseJson(format === 'sse' ? dataOf(part) : part);
    if (!event) continue;
    assertNoError(provider, event);
    isEmpty = false;
    yield event;
  }
  if (isEmpty) {
    throw new Error(
      `${nameOf(provider)} sent no answer that Orvane can read. Check the base URL and the protocol of this Agent.`,
    );
  }
}

async function* readParts(response: Response, separator: RegExp): AsyncGenerator<string> {
  let rest = '';
  for await (const text of readPieces(response)) {
    const parts = (rest + text).split(separator);
    rest = parts.pop() ?? '';
    yield* parts;
  }
  yield rest;
}

function dataOf(event: string): string {
  const lines = event.split(/\r?\n/).filter((line) => line.startsWith('data:'));
  return lines.map((line) => line.slice('data:'.length).trimStart()).join('\n');
}

async function* readPieces(response: Response): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  try {
    for await (const bytes of response.body ?? []) yield decoder.decode(bytes, { stream: true });
  } catch (error) {
    throw lostConnection(response, error);
  }
  yield decoder.decode();
}

function assertNoError(provider: ResolvedProvider, answer: unknown): void {
  const error = describeReportedError(nameOf(provider), answer);
  if (error) throw new Error(withoutKey(provider, error));
}

function lostConnection({ url }: Response, error: unknown): Error {
  return new Error(describeProviderNetworkFailure(url, error));
}
