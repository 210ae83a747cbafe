import { onlySpeakerOf } from '#shared/ai/provider-defaults';
import { describeProviderError, describeReportedError } from '#shared/ai/provider-failure';
import { serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { parseJson } from '#shared/workflow/json-value';

import { readLines, readStart, readText, withinLimit } from './answer-text';

/** What failures call the provider. */
export const nameOf = (provider: ResolvedProvider) =>
  onlySpeakerOf(provider.apiProtocol) ?? serviceName(provider);

/** Some providers repeat the key that they refuse. */
export function withoutKey({ apiKey }: ResolvedProvider, text: string): string {
  return redactSensitiveData(text, { api_key: apiKey });
}

const REASON_LENGTH = 20_000;

/** The provider answered with another status than 2xx. */
export class ProviderError extends Error {
  override readonly name = 'ProviderError';

  private constructor(
    message: string,
    readonly status: number,
    readonly statusText: string,
    /** The provider's own words, or their beginning. */
    readonly reason: string,
  ) {
    super(message);
  }

  static async read(provider: ResolvedProvider, response: Response): Promise<ProviderError> {
    const { status, statusText } = response;
    const reason = withoutKey(provider, await readStart(response, REASON_LENGTH));
    const retryAfter = response.headers.get('retry-after');
    const answer = { status, body: reason || '<no body>', retryAfter };
    return new ProviderError(
      describeProviderError(nameOf(provider), answer),
      status,
      statusText,
      reason,
    );
  }
}

/** Reads a whole answer. One that reports an error fails, although it began well. */
export async function readJson(provider: ResolvedProvider, response: Response): Promise<unknown> {
  const answer = parseJson(await readText(response));
  if (answer === undefined) throw unreadable(provider);
  assertNoError(provider, answer);
  return answer;
}

/** How the JSON objects of a stream follow each other: as server-sent events or one a line. */
export type StreamFormat = 'sse' | 'ndjson';

/** Says in some streams, in place of an object, that all has been sent. */
export const STREAM_DONE = '[DONE]';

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
    const event = text === STREAM_DONE ? text : parseJson(text);
    if (!event) continue;
    assertNoError(provider, event);
    isEmpty = false;
    yield event;
  }
  if (isEmpty) throw unreadable(provider);
}

/**
 * The data of server-sent events. A blank line ends each. Servers that know no streams answer with one
 * JSON object, which is given as it is.
 */
async function* readEventData(response: Response): AsyncGenerator<string> {
  let data = '';
  let whole = '';
  for await (const line of readLines(response)) {
    if (whole || line.startsWith('{')) whole = withinLimit(`${whole}${line}\n`);
    if (line.startsWith('data:')) {
      const more = line.slice('data:'.length).trimStart();
      data = withinLimit(data ? `${data}\n${more}` : more);
    }
    if (line) continue;
    yield data;
    data = '';
  }
  yield data;
  yield whole;
}

function assertNoError(provider: ResolvedProvider, answer: unknown): void {
  const error = describeReportedError(nameOf(provider), answer);
  if (error) throw new Error(withoutKey(provider, error));
}

function unreadable(provider: ResolvedProvider): Error {
  return new Error(
    `${nameOf(provider)} sent no answer that Orvane can read. Check the base URL and the protocol of this Agent.`,
  );
}
