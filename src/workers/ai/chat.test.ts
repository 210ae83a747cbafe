/*
 * Runs `chat` against a local model server, once for each of four protocols, so that they keep the
 * same promises about text, usage, images, errors and cancelling. A test pushes the answers it
 * needs to `server.script`, and the calls take them in order; with nothing scripted, the server
 * says "Hello there". What the provider was sent is read back from `server.calls`. Many tests
 * script two answers, for a streamed call and a whole one, or for a first try and a second.
 */
import { afterAll, beforeEach, describe, expect, it } from 'vitest';

import { ANSWER_CUT } from '#shared/ai/chat';

import { startModelServer } from '../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../tests/peers/model-server/provider';
import { chat } from './chat';

const server = await startModelServer({ answer: () => ({ text: ['Hello', ' there'] }) });
afterAll(server.stop);

const PROTOCOLS = ['OLLAMA_NATIVE', 'OPENAI_COMPATIBLE', 'ANTHROPIC', 'GEMINI'] as const;
/**
 * What error messages call the provider; a protocol that is missing here goes by its own name.
 */
const NAMES = { OLLAMA_NATIVE: 'Ollama', OPENAI_COMPATIBLE: 'OPENAI' } as Record<string, string>;

const conversation = [
  { role: 'system', content: 'Be brief' },
  { role: 'user', content: 'First' },
  { role: 'assistant', content: 'Yes?' },
  { role: 'user', content: 'Hi' },
] as const;
const image = { kind: 'image', mimeType: 'image/png', dataBase64: 'aW1n' } as const;

const lastBody = () => server.calls.at(-1)?.body;

// The tests share one server, so an answer that one of them left unused would go to the next one's
// call.
beforeEach(() => void (server.script.length = 0));

describe.each(PROTOCOLS)('%s', (protocol) => {
  const provider = providerAt(server, protocol, { modelClassifications: {} });
  const name = NAMES[protocol] ?? protocol;

  it('answers a conversation, at once or in pieces, with the tokens that it took', async () => {
    const usage = { inputTokens: 5, outputTokens: 3 };
    expect(await chat(provider, conversation)).toEqual({ text: 'Hello there', usage });

    const chunks: string[] = [];
    // `chat` passes empty pieces while a model thinks; they are no part of the text and are left
    // out here.
    const onChunk = (text: string) => void (text && chunks.push(text));
    expect(await chat(provider, conversation, { onChunk })).toEqual({ text: 'Hello there', usage });
    expect(chunks).toEqual(['Hello', ' there']);
    expect(server.calls.at(-1)?.chat?.messages.map(({ text }) => text)).toEqual(
      conversation.map(({ content }) => content),
    );

    // A provider that counts no tokens gives null, which must not turn into zero.
    server.script.push({ text: 'x', usage: null });
    expect((await chat(provider, conversation, { onChunk })).usage).toEqual({
      inputTokens: null,
      outputTokens: null,
    });
  });

  it('keeps the thoughts of a model to itself', async () => {
    // The thought holds an action of its own, and its end tag comes in a later piece than its
    // start. Taking the first JSON in the text, or looking at one piece at a time, would give
    // "draft" instead of "real".
    const text = ['<think>{"action":"draft"}', '</think>\n', '{"action":"real"}'];
    const chunks: string[] = [];
    server.script.push({ text }, { text });
    expect((await chat(provider, conversation)).text).toBe('{"action":"real"}');
    const onChunk = (chunk: string) => void (chunk && chunks.push(chunk));
    expect((await chat(provider, conversation, { onChunk })).text).toBe('{"action":"real"}');
    expect(chunks.join('')).toBe('{"action":"real"}');
  });

  it('gets images only where its model sees them', async () => {
    const images = async (capability: 'vision' | 'general') => {
      const modelClassifications = { 'llama3.1:8b': [capability] };
      await chat({ ...provider, modelClassifications }, conversation, { attachments: [image] });
      return server.calls.at(-1)?.chat?.messages.map((message) => message.images);
    };
    // One number for each message: the image goes with the last message of the user, not with the
    // first.
    expect(await images('vision')).toEqual([0, 0, 0, 1]);
    expect(JSON.stringify(lastBody())).toContain('aW1n');
    expect(await images('general')).toEqual([0, 0, 0, 0]);
  });

  it('fails when the provider refuses, tells for how long, and never with what key', async () => {
    const refused = { ...provider, apiKey: 'my own key' };
    // The provider repeats the key in its refusal, so the message has to show the mark in its
    // place and still keep the status and the 20 seconds to wait.
    server.script.push({ status: 429, retryAfter: '20', error: 'Too much for my own key' });
    await expect(chat(refused, conversation)).rejects.toThrow(
      new RegExp(
        `^${name} error 429: .*Too much for \\[REDACTED_API_KEY\\].* \\(retry-after: 20s\\)$`,
      ),
    );
    // An error that is reported as the ending of an answer has to lose the key as well.
    server.script.push({ ending: 'error', error: 'Too much for my own key' });
    await expect(chat(refused, conversation)).rejects.toThrow('Too much for [REDACTED_API_KEY]');
  });

  it.each(['error', 'break', 'half'] as const)(
    'never passes half an answer off: %s',
    async (ending) => {
      const chunks: string[] = [];
      // One for the streamed call and one for the whole; the first has to be awaited before the
      // second starts, or they could swap answers.
      server.script.push({ text: 'Half', ending }, { text: 'Half', ending });
      const streamed = chat(provider, conversation, {
        onChunk: (text) => void (text && chunks.push(text)),
      });
      // What the failure says depends on the ending: the provider's own error, the address whose
      // connection broke, or that the answer is incomplete. The last has two wordings, and either
      // will do.
      const reason = {
        error: /error.*: The model is overloaded$/,
        break: /\[127\.0\.0\.1:\d+\]/,
        half: /^\w+ (?:broke off in the middle of its|sent no answer)/,
      }[ending];
      await expect(streamed).rejects.toThrow(reason);
      await expect(chat(provider, conversation)).rejects.toThrow(reason);
      // A piece that was already told is not taken back, so the caller learns from the rejection
      // that it was only half. The second call has no `onChunk` and adds nothing.
      expect(chunks).toEqual(['Half']);
    },
  );

  const growsOnRequest = protocol !== 'GEMINI';

  it.runIf(growsOnRequest)('asks for a longer answer when one does not fit', async () => {
    const usage = { input: 5, output: 3 };
    server.script.push({ text: 'Half', ending: 'limit', usage }, { text: 'The whole', usage });
    const chunks: string[] = [];
    const reply = await chat(provider, conversation, {
      onChunk: (text) => void (text && chunks.push(text)),
      onRestart: () => void chunks.push('again'),
    });
    // Both tries cost tokens, so their usage adds up: 5 + 5 in and 3 + 3 out. The text is that of
    // the second alone.
    expect(reply).toEqual({ text: 'The whole', usage: { inputTokens: 10, outputTokens: 6 } });
    expect(chunks).toEqual(['Half', 'again', 'The whole']);
    // The second request has to ask for a limit from 30000 to 39999, in whichever of the two
    // fields the protocol has.
    expect(JSON.stringify(lastBody())).toMatch(/"(?:max_tokens|num_ctx)":3\d{4}\b/);
  });

  it('says that a text was cut, and fails with JSON that was', async () => {
    const text = '[{"id":1},{"id":';
    // The second answer is cut too, for the protocols that ask again, so that a longer limit does
    // not help.
    server.script.push({ text: 'Half', ending: 'limit' }, { text: 'Half', ending: 'limit' });
    expect((await chat(provider, conversation)).text).toBe(`Half${ANSWER_CUT}`);
    // A protocol that does not ask again leaves its second answer here, and the next call would
    // get it.
    server.script.length = 0;
    // A cut text can still be read with a mark at its end, but cut JSON cannot be parsed, so here
    // the call fails.
    server.script.push({ text, ending: 'limit' }, { text, ending: 'limit' });
    await expect(chat(provider, conversation)).rejects.toThrow('reached its length limit before');
  });

  it.runIf(protocol !== 'OLLAMA_NATIVE')('tells a refusal as one', async () => {
    // The streamed call is refused after its first piece, the whole one without any text.
    server.script.push({ text: 'I', ending: 'refusal' }, { ending: 'refusal' });
    const refused = expect(chat(provider, conversation, { onChunk: () => {} })).rejects;
    await refused.toThrow(`${name} refused to answer this request`);
    await expect(chat(provider, conversation)).rejects.toThrow('refused to answer');
  });

  // The rows are spread into `text`: the server falls silent after one piece in the first, and
  // before any in the second.
  it.each([['Half'], []])(
    'closes the connection as soon as a call is cancelled',
    async (...text) => {
      const call = new AbortController();
      server.script.push({ text, ending: 'silence' });
      const calls = server.calls.length;
      const answer = chat(provider, conversation, { signal: call.signal, onChunk: () => {} });
      // The rejection may come before the check below listens for it, and would then count as
      // unhandled.
      answer.catch(() => {});
      // Cancelling before the request has arrived would leave no connection to close.
      await expect.poll(() => server.calls.length).toBe(calls + 1);
      call.abort(new Error('Worker call cancelled'));
      await expect(answer).rejects.toThrow(/^Worker call cancelled \[127\.0\.0\.1:\d+\]$/);
      // The server has to see the connection go; a rejected promise alone would not show that the
      // model was stopped.
      expect(await server.calls.at(-1)?.ended).toBe('dropped');
    },
  );
});
