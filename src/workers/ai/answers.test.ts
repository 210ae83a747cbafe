/*
 * Cuts encoded text into pieces of a given size and checks that `readStream` gives the same events
 * wherever the cuts fall. At one byte a piece, even the two bytes of "ü" arrive apart.
 */
import { expect, it } from 'vitest';

import { providerAt } from '../../../tests/peers/model-server/provider';
import { readStream, STREAM_DONE } from './answers';

const provider = providerAt({ baseUrls: {} }, 'OLLAMA_NATIVE');

async function read(format: 'sse' | 'ndjson', text: string, size: number) {
  const bytes = new TextEncoder().encode(text);
  const pieces = Array.from({ length: Math.ceil(bytes.length / size) }, (_, index) =>
    bytes.slice(index * size, (index + 1) * size),
  );
  const events: unknown[] = [];
  const response = new Response(ReadableStream.from(pieces));
  for await (const event of readStream(provider, response, format)) events.push(event);
  return events;
}

it.each([1, 5, 1000])('reads events that arrive %i bytes at a time', async (size) => {
  const events =
    ': hello\n\nevent: a\r\ndata: {"a":\r\ndata:"ü"}\r\n\r\ndata: [DONE]\n\nid: 1\n\ndata: {"b":2}';
  // The two data lines of the first event join into one object. The comment and the bare id give
  // empty data, which is skipped, and the last event counts without a blank line after it.
  expect(await read('sse', events, size)).toEqual([{ a: 'ü' }, STREAM_DONE, { b: 2 }]);
  const lines = '{"a":"ü"}\r\n\nno JSON\nnull\n{"b":2}';
  expect(await read('ndjson', lines, size)).toEqual([{ a: 'ü' }, { b: 2 }]);
});
