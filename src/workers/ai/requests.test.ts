/*
 * Sends chats to a model server that listens for the whole run and compares what arrived there
 * with what each protocol expects. Most tests go through `requestOf`, which waits for one chat and
 * then takes the newest entry of `server.calls`. That list is shared and grows from test to test,
 * so the tests must run one after another. The last two tests cover requests that must fail before
 * anything is sent, and therefore call `chat` directly.
 */
import { afterAll, expect, it } from 'vitest';

import type { AiChatMessage } from '#shared/ai/chat';

import { startModelServer } from '../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../tests/peers/model-server/provider';
import { chat, type ChatOptions } from './chat';

// What each protocol's requests look like.

const server = await startModelServer();
afterAll(server.stop);

/**
 * Its presence alone asks for a streamed answer: the requests below that carry it expect `stream:
 * true` or `streamGenerateContent`. The chunks themselves do not matter here.
 */
const onChunk = () => {};
const image = { kind: 'image', mimeType: 'image/png', dataBase64: 'aW1n' } as const;
const text = (content: string): AiChatMessage => ({ role: 'user', content });

async function requestOf(
  provider: ReturnType<typeof providerAt>,
  messages: readonly AiChatMessage[] = [text('Hi')],
  options: ChatOptions = {},
) {
  // The call is looked up only after the chat has ended. A chat that fails rejects here, so no
  // older call is taken for its request.
  await chat(provider, messages, options);
  return server.calls.at(-1)!;
}

// The context grows in steps with the conversation: 8192 characters still fit 4096 tokens, 20,000
// ask for 8192 and 200,000 for 32,768.
it('asks the local runtime for the context that the conversation needs', async () => {
  const provider = providerAt(server, 'OLLAMA_NATIVE');
  const contextFor = async (length: number) => {
    const { body } = await requestOf(provider, [text('x'.repeat(length))]);
    // `Object` turns a missing body into an empty object, so the comparison fails with a readable
    // difference instead of a TypeError.
    return Object(body).options;
  };
  expect(await contextFor(8192)).toEqual({ num_ctx: 4096 });
  expect(await contextFor(20_000)).toEqual({ num_ctx: 8192 });
  expect(await contextFor(200_000)).toEqual({ num_ctx: 32_768 });
});

it('holds the local runtime to JSON', async () => {
  const provider = providerAt(server, 'OLLAMA_NATIVE');
  // Passing `undefined` keeps the default message. Without a schema from the caller, the format is
  // expected to require `action`.
  const { body } = await requestOf(provider, undefined, { jsonMode: true });
  expect(body).toMatchObject({
    keep_alive: '30m',
    options: { temperature: 0 },
    format: { required: ['action'] },
  });
  const format = { type: 'object' };
  const given = await requestOf(provider, undefined, { jsonMode: true, jsonSchema: format });
  expect(given.body).toMatchObject({ format });
});

it('sends nothing but a plain conversation to an OpenAI-compatible server', async () => {
  // Each odd value tests one rule. The slash that ends the base URL and the one missing from the
  // path must give a single slash. The blanks around the header name are trimmed, and the prefix
  // is set before the key with one space. The extra `authorization` loses, because the key is set
  // last and header names ignore case. The header with a blank name is skipped.
  const provider = providerAt(server, 'OPENAI_COMPATIBLE', {
    model: 'gpt-4o',
    chatPath: 'v2/chat/completions',
    baseUrl: `${server.baseUrls.OLLAMA_NATIVE}/`,
    apiKey: 'k',
    apiKeyHeader: ' Authorization ',
    apiKeyPrefix: 'Bearer',
    extraHeaders: [
      { key: 'X-Team', value: 'one' },
      { key: 'authorization', value: 'none' },
      { key: ' ', value: 'x' },
    ],
  });
  const call = await requestOf(provider, undefined, {
    onChunk,
    jsonMode: true,
    attachments: [image],
  });
  expect(call.request).toBe('POST /v2/chat/completions');
  expect(call.headers).toMatchObject({ authorization: 'Bearer k', 'x-team': 'one' });
  // `toEqual` compares the whole body, so a field added for `jsonMode` would fail here. The
  // attachment turns the plain text `Hi` into a list of parts.
  expect(call.body).toEqual({
    model: 'gpt-4o',
    messages: [
      {
        role: 'user',
        content: [
          { type: 'text', text: 'Hi' },
          { type: 'image_url', image_url: { url: 'data:image/png;base64,aW1n' } },
        ],
      },
    ],
    temperature: 0.2,
    stream: true,
    stream_options: { include_usage: true },
  });
});

it.each(['OPENAI_COMPATIBLE', 'ANTHROPIC', 'GEMINI', 'OLLAMA_NATIVE'] as const)(
  'tells a model of %s the form of its answer, once',
  async (protocol) => {
    const jsonSchema = { properties: { verdict: { type: 'string' } } };
    const options = { jsonMode: true, jsonSchema };
    const { body } = await requestOf(providerAt(server, protocol), undefined, options);
    // The word stands once in the schema, so two matches would mean that the schema was sent both
    // as a field and in the prompt. Without a match the result is null, which fails as well.
    expect(JSON.stringify(body).match(/verdict/g)).toHaveLength(1);
  },
);

it('lets the user begin, and the roles take turns, as some servers demand', async () => {
  const provider = providerAt(server, 'OPENAI_COMPATIBLE');
  // The blank text is dropped first, which makes `Two` and `Three` neighbours of one role, joined
  // by an empty line. The first turn after the system is then the assistant's, so a user message
  // is put before it, at index 1.
  const messages = [
    { role: 'system', content: 'One' },
    { role: 'assistant', content: 'Yes?' },
    text('Two'),
    text(' '),
    text('Three'),
  ] as const;
  const { body } = await requestOf(provider, messages);
  expect(Object(body).messages).toEqual([
    { role: 'system', content: 'One' },
    text('(Earlier messages are left out.)'),
    { role: 'assistant', content: 'Yes?' },
    text('Two\n\nThree'),
  ]);
});

it('gives Anthropic what the system says apart, and no text without a letter', async () => {
  const provider = providerAt(server, 'ANTHROPIC', {
    model: 'claude-1',
    apiKeyHeader: 'x-api-key',
  });
  // The system speaks once as a string and once as parts, and both must end up in one text. The
  // blank user message does not count as a beginning, so the placeholder still goes before `Yes?`.
  const messages = [
    { role: 'system', content: 'One' },
    { role: 'system', content: [{ type: 'text', text: 'Two' }] },
    text(' '),
    { role: 'assistant', content: 'Yes?' },
    text('Hi'),
  ] as const;
  const call = await requestOf({ ...provider, apiKey: 'k' }, messages, { attachments: [image] });
  expect(call.headers).toMatchObject({ 'anthropic-version': '2023-06-01', 'x-api-key': 'k' });
  expect(call.body).toEqual({
    model: 'claude-1',
    max_tokens: 4096,
    temperature: 0.2,
    system: 'One\n\nTwo',
    messages: [
      { role: 'user', content: [{ type: 'text', text: '(Earlier messages are left out.)' }] },
      { role: 'assistant', content: [{ type: 'text', text: 'Yes?' }] },
      {
        role: 'user',
        content: [
          { type: 'text', text: 'Hi' },
          { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'aW1n' } },
        ],
      },
    ],
  });
});

it('gives Gemini its key in the address, unless there is a header for it', async () => {
  // The blank in the key shows the encoding: `a+b` in the address, but `a b` unchanged in a
  // header. The model already begins with `models/`, which must not appear twice in the path.
  const provider = providerAt(server, 'GEMINI', { model: 'models/gemini-1', apiKey: 'a b' });
  const streamed = await requestOf(provider, undefined, { onChunk, attachments: [image] });
  expect(streamed.request).toBe(
    'POST /v1beta/models/gemini-1:streamGenerateContent?alt=sse&key=a+b',
  );
  expect(streamed.body).toEqual({
    contents: [
      {
        role: 'user',
        parts: [{ text: 'Hi' }, { inlineData: { mimeType: 'image/png', data: 'aW1n' } }],
      },
    ],
    generationConfig: { temperature: 0.2 },
  });
  const withHeader = await requestOf({ ...provider, apiKeyHeader: 'x-goog-api-key' });
  // The whole request line is compared, so a key left in the address would fail here.
  expect(withHeader.request).toBe('POST /v1beta/models/gemini-1:generateContent');
  expect(withHeader.headers).toMatchObject({ 'x-goog-api-key': 'a b' });
});

// A model of blanks counts as none. The calls are counted beforehand because earlier tests have
// left theirs in the list.
it('sends nothing without a model', async () => {
  const before = server.calls.length;
  const provider = providerAt(server, 'OPENAI_COMPATIBLE', { model: ' ' });
  await expect(chat(provider, [text('Hi')])).rejects.toThrow(
    'OPENAI has no verified model configured. Test or refresh this provider, then choose a working model.',
  );
  expect(server.calls).toHaveLength(before);
});

it('shows no key when the address or a header cannot be used', async () => {
  // Without a scheme the address cannot be parsed. The key would stand in its query, which
  // `providerFetch` cuts off before it quotes the address.
  const provider = providerAt(server, 'GEMINI', { baseUrl: 'ai.test/v1', apiKey: 'secret' });
  const failure = await chat(provider, [text('Hi')]).catch((error: Error) => error);
  expect(failure).toMatchObject({ message: expect.stringContaining('ai.test/v1/models') });
  // The stack repeats the message, so this covers both.
  expect(Object(failure).stack).not.toContain('secret');

  // A line break inside a value is not allowed in a header. The address is still unusable, but the
  // headers are built before it is checked, so their error comes first.
  const withHeader = { ...provider, apiKey: 'secret\nkey', apiKeyHeader: 'x-key' };
  await expect(chat(withHeader, [text('Hi')])).rejects.toThrow(
    'The header "x-key" holds characters that cannot be sent.',
  );
});
