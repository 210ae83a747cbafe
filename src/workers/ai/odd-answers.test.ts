/*
 * Runs chat and embed against a local server whose replies are set by the test, and checks the
 * result, the error or the requests that were sent. The server answers with the text in `answer`,
 * or with a 400 when the request holds a field named in `refused`. Both variables are shared by
 * the tests, so each test sets what it needs before it calls, and those that fill `refused` empty
 * it at their end. The provider `custom` is the common base, from which tests make other protocols
 * by spreading it.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text as readText } from 'node:stream/consumers';

import { afterAll, expect, it } from 'vitest';

import { DEFAULT_CUSTOM_REQUEST_TEMPLATE } from '#shared/ai/custom-protocol';

import { providerAt } from '../../../tests/peers/model-server/provider';
import { LONGEST_ANSWER } from './answer-text';
import { chat } from './chat';
import { embed } from './embed';

// Answers that no known provider gives: the server says what the test wants.

let answer = '';
/** The fields that it takes in no request. */
let refused: readonly string[] = [];
/**
 * Grows through the whole run and is not cleared between tests. Tests therefore look at the last
 * entry or count from a length they noted before.
 */
const requests: { readonly path?: string; readonly body: unknown }[] = [];
const server = createServer(async (request, response) => {
  const body = JSON.parse(await readText(request));
  requests.push({ path: request.url, body });
  // Takes the first refused name that is a top-level key of the body, so one 400 names one field.
  // If a body holds both `stream` and `stream_options`, the reply names `stream`.
  const field = refused.find((name) => name in body);
  const detail = `\`${field}\` is deprecated for this model`;
  // Some repeat the whole request.
  if (field) response.writeHead(400).end(JSON.stringify({ detail, input: body }));
  else response.end(answer);
});
// Port 0 lets the system pick a free port. The wait matters because `address()` gives no port
// before the server listens, and `host` is read from it below.
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
afterAll(() => void server.close());

/** Also the name by which the user knows it. */
const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
/**
 * The slash at the end is deliberate input: the first test expects the request at `/ask`, without
 * it.
 */
const baseUrl = `http://${host}/ask/`;
/**
 * No path for output tokens is set, which is why the first test expects null for them. The model
 * is classed as able to see, so a missing image there comes from the protocol and not from the
 * model.
 */
const custom = providerAt({ baseUrls: { OPENAI_COMPATIBLE: baseUrl } }, 'OPENAI_COMPATIBLE', {
  apiProtocol: 'CUSTOM_JSON',
  providerName: 'CUSTOM',
  customRequestTemplate: DEFAULT_CUSTOM_REQUEST_TEMPLATE,
  customResponseTextPath: 'reply.text',
  customPromptTokensPath: 'tokens.0',
  modelClassifications: { 'llama3.1:8b': ['vision'] },
});

it('asks an endpoint that the user described, and passes its answer on as one piece', async () => {
  // The token count is a string inside a list: the path `tokens.0` finds "7", and the usage must
  // hold the number 7.
  answer = '{"reply":{"text":"Hello"},"tokens":["7"]}';
  const chunks: string[] = [];
  const reply = await chat(custom, [{ role: 'user', content: 'Hi' }], {
    onChunk: (text) => void chunks.push(text),
    attachments: [{ kind: 'image', mimeType: 'image/png', dataBase64: 'aW1n' }],
  });
  expect(reply).toEqual({ text: 'Hello', usage: { inputTokens: 7, outputTokens: null } });
  expect(chunks).toEqual(['Hello']);
  // The note takes the place of the image and follows the user's text on a new line, so the model
  // learns that something was left out.
  const omitted =
    '[image attachment omitted: this provider uses a custom protocol, which sends text only]';
  expect(requests.at(-1)).toEqual({
    path: '/ask',
    body: { model: 'llama3.1:8b', messages: [{ role: 'user', content: `Hi\n${omitted}` }] },
  });
});

// The rows cover, in order: white space folded to single spaces, a blank body counted as empty, 90
// characters cut to 80 and an ellipsis, JSON without the wanted value, and an echoed API key that
// must not reach the message.
it.each([
  ['<html>\n  Sign in</html>', 'this endpoint replied with "<html> Sign in</html>".'],
  [' ', 'this endpoint replied with an empty body.'],
  ['x'.repeat(90), `this endpoint replied with "${'x'.repeat(80)}…".`],
  ['{"reply":{}}', 'No value at "reply.text" in the provider\'s response.'],
  ['Unknown key: my own key', '"Unknown key: [REDACTED_API_KEY]"'],
])('says what is wrong with %j', async (body, message) => {
  answer = body;
  await expect(
    chat({ ...custom, apiKey: 'my own key' }, [{ role: 'user', content: 'Hi' }]),
  ).rejects.toThrow(message);
});

it('takes no answer that is longer than any model writes', async () => {
  // One character over the limit, in well-formed JSON at the right path, so that length is the one
  // thing left to object to.
  answer = JSON.stringify({ reply: { text: 'x'.repeat(LONGEST_ANSWER + 1) } });
  await expect(chat(custom, [])).rejects.toThrow('far more than an answer can hold');
});

// Neither body holds an event or a JSON reply. Such a stream must end in an error, not in an empty
// answer that looks like a success.
it.each(['<html>Sign in</html>', ''])('takes no stream of %j for an answer', async (body) => {
  answer = body;
  const openAi = { ...custom, apiProtocol: 'OPENAI_COMPATIBLE' } as const;
  await expect(chat(openAi, [], { onChunk: () => {} })).rejects.toThrow(
    `${host} sent no answer that Orvane can read. Check the base URL`,
  );
});

const OPENAI_REPLY = { choices: [{ message: { content: 'Hello' }, finish_reason: 'stop' }] };
const ANTHROPIC_REPLY = {
  type: 'message',
  content: [{ type: 'text', text: 'Hello' }],
  stop_reason: 'end_turn',
};

it.each([
  ['OPENAI_COMPATIBLE', OPENAI_REPLY, []],
  ['OPENAI_COMPATIBLE', OPENAI_REPLY, ['stream', 'stream_options']],
  ['ANTHROPIC', ANTHROPIC_REPLY, []],
] as const)(
  '%s: takes %j where a stream was wanted, with %j refused',
  async (apiProtocol, reply, fields) => {
    refused = fields;
    // Indented JSON spreads over several lines, so a reader that takes a stream line by line meets
    // only fragments and has to put the whole body together.
    answer = JSON.stringify(reply, null, 2);
    // A list in a template is joined with commas, so the names are `m` and
    // `mstream,stream_options`. The row with refusals thus has a model name of its own, apart from
    // the rows without.
    const provider = { ...custom, apiProtocol, model: `m${fields}` } as const;
    const chunks: string[] = [];
    expect(await chat(provider, [], { onChunk: (text) => void chunks.push(text) })).toMatchObject({
      text: 'Hello',
    });
    expect(chunks.join('')).toBe('Hello');
    refused = [];
  },
);

it('goes on with streams where only their options are refused', async () => {
  refused = ['stream_options'];
  answer = JSON.stringify(OPENAI_REPLY);
  const provider = { ...custom, apiProtocol: 'OPENAI_COMPATIBLE', model: 'strict' } as const;
  await chat(provider, [], { onChunk: () => {} });
  // The last request is the one repeated after the 400. It must still ask for a stream, since only
  // `stream_options` was refused.
  expect(requests.at(-1)?.body).toMatchObject({ stream: true });
  refused = [];
});

it('gives a sign of life with each thought', async () => {
  const events = [{ reasoning_content: 'Hm' }, { reasoning_content: '…' }, { content: 'Yes' }];
  const sent = events.map((delta) => JSON.stringify({ choices: [{ delta }] }));
  const end = '{"choices":[{"delta":{},"finish_reason":"stop"}]}';
  answer = [...sent, end, '[DONE]'].map((data) => `data: ${data}\n\n`).join('');
  const chunks: string[] = [];
  const openAi = { ...custom, apiProtocol: 'OPENAI_COMPATIBLE' } as const;
  const reply = await chat(openAi, [], { onChunk: (text) => void chunks.push(text) });
  expect(reply.text).toBe('Yes');
  // Each thought arrives as an empty chunk, which shows activity without adding to the text. The
  // slice leaves open whether more chunks follow.
  expect(chunks.slice(0, 3)).toEqual(['', '', 'Yes']);
});

it('sends nothing to an endpoint that is described by half', async () => {
  // Counting before and after proves that the check comes ahead of any network call.
  const before = requests.length;
  const half = { ...custom, customResponseTextPath: null };
  await expect(chat(half, [])).rejects.toThrow(
    `${host} has an incomplete custom protocol. Add the`,
  );
  expect(requests).toHaveLength(before);
});

it('leaves out what a model refuses, from then on at once, but not the model', async () => {
  const openAi = { ...custom, apiProtocol: 'OPENAI_COMPATIBLE' } as const;
  answer = '{"choices":[{"message":{"content":[{"type":"text","text":"Hello"}]}}]}';
  refused = ['temperature'];
  const before = requests.length;
  expect(await chat(openAi, [])).toMatchObject({ text: 'Hello' });
  expect(await chat(openAi, [])).toMatchObject({ text: 'Hello' });
  // Two calls make three requests: the first with `temperature`, its repeat without, and the
  // second call without from the start. This needs a model for which no earlier test has refused
  // `temperature`.
  expect(requests.slice(before).map(({ body }) => 'temperature' in Object(body))).toEqual([
    true,
    false,
    false,
  ]);
  // A request makes no sense without its model, so here the 400 has to reach the caller instead of
  // leading to a repeat.
  refused = ['model'];
  await expect(chat(openAi, [])).rejects.toThrow(`${host} error 400: `);
  refused = [];
});

it('puts vectors in the order of their texts, and wants one for each', async () => {
  const provider = { ...custom, apiProtocol: 'OPENAI_COMPATIBLE' } as const;
  const request = { model: 'm', input: ['a', 'b'] };
  // The entry with index 1 comes first and the other has no index, which counts as 0. The vectors
  // must therefore come out as [1], [2]. The total of 4 tokens is taken as input.
  answer = '{"data":[{"index":1,"embedding":[2]},{"embedding":[1]}],"usage":{"total_tokens":4}}';
  expect(await embed(provider, request)).toEqual({
    embeddings: [[1], [2]],
    usage: { inputTokens: 4, outputTokens: null },
  });
  // A vector that holds a string is not valid, which leaves 1 for 2 inputs. The whole call fails,
  // because a gap would pair texts with the wrong vectors.
  answer = '{"data":[{"embedding":[1]},{"index":1,"embedding":["x"]}]}';
  await expect(embed(provider, request)).rejects.toThrow(
    `${host} returned 1 valid embedding vectors for 2 inputs.`,
  );
  answer = '{"embeddings":[[1],["x"]]}';
  await expect(embed({ ...custom, apiProtocol: 'OLLAMA_NATIVE' }, request)).rejects.toThrow(
    'Ollama returned 1 valid embedding vectors for 2 inputs.',
  );
});
