import {
  describeProviderError,
  describeProviderNetworkFailure,
  describeReportedError,
} from '#shared/ai/provider-failure';
import { parseJson } from '#shared/workflow/json-value';

/** The failure of an answer whose status is not 2xx. */
export async function providerError(name: string, response: Response): Promise<Error> {
  const body = await response.text().catch(() => '<no body>');
  const retryAfter = response.headers.get('retry-after');
  return new Error(describeProviderError(name, { status: response.status, body, retryAfter }));
}

/** Reads a whole answer. One that reports an error fails, although it began well. */
export async function readJson(name: string, response: Response): Promise<unknown> {
  const answer: unknown = JSON.parse(await readText(response));
  assertNoError(name, answer);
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
 * reports an error or breaks off, so that nobody takes half an answer for a whole one.
 */
export async function* readStream(
  name: string,
  response: Response,
  format: StreamFormat,
): AsyncGenerator<unknown> {
  let rest = '';
  for await (const text of readPieces(response)) {
    const parts = (rest + text).split(SEPARATORS[format]);
    rest = parts.pop() ?? '';
    yield* readEvents(name, parts, format);
  }
  yield* readEvents(name, [rest], format);
}

function* readEvents(
  name: string,
  parts: readonly string[],
  format: StreamFormat,
): Generator<unknown> {
  for (const part of parts) {
    const event = parseJson(format === 'sse' ? dataOf(part) : part);
    if (!event) continue;
    assertNoError(name, event);
    yield event;
  }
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

function assertNoError(name: string, answer: unknown): void {
  const error = describeReportedError(name, answer);
  if (error) throw new Error(error);
}

function lostConnection({ url }: Response, error: unknown): Error {
  return new Error(describeProviderNetworkFailure(url, error));
}
