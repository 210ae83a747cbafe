import { onlySpeakerOf } from '#shared/ai/provider-defaults';
import {
  describeProviderError,
  describeProviderNetworkFailure,
  describeReportedError,
} from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { parseJson } from '#shared/workflow/json-value';

const nameOf = ({ apiProtocol, providerName }: ResolvedProvider) =>
  onlySpeakerOf(apiProtocol) ?? providerName;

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
  for await (const text of format === 'sse' ? readEventData(response) : readLines(response)) {
    const event = parseJson(text);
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

/** The data of server-sent events. A blank line ends each. */
async function* readEventData(response: Response): AsyncGenerator<string> {
  let data: string[] = [];
  for await (const line of readLines(response)) {
    if (line.startsWith('data:')) data.push(line.slice('data:'.length).trimStart());
    if (line) continue;
    yield data.join('\n');
    data = [];
  }
  yield data.join('\n');
}

async function* readLines(response: Response): AsyncGenerator<string> {
  let rest = '';
  for await (const text of readPieces(response)) {
    rest += text;
    // A line can be very long, so it is searched only once it has an end.
    if (!text.includes('\n')) continue;
    const lines = rest.split(/\r?\n/);
    rest = lines.pop() ?? '';
    yield* lines;
  }
  yield rest;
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
