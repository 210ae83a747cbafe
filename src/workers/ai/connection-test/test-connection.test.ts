/*
 * Runs testConnection against a local model server and checks the message, the models, the
 * diagnostics and the advice that come out together. The helper starts a fresh server for a test
 * and points a provider at it, and afterEach stops the one held in the shared variable. A test
 * that needs a second server therefore stops the first itself. Two tests put a bare HTTP server in
 * its place, for answers that the model server is not asked to give, and the last group checks the
 * ranking of models without any server.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterEach, expect, it, vi } from 'vitest';

import { DEFAULT_CUSTOM_REQUEST_TEMPLATE } from '#shared/ai/custom-protocol';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import {
  startModelServer,
  type ModelServer,
  type ModelServerOptions,
} from '../../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../../tests/peers/model-server/provider';
import { anthropic } from '../protocols/anthropic';
import { gemini } from '../protocols/gemini';
import { openAiCompatible } from '../protocols/openai-compatible';
import { rankModels } from './model-rules';
import { testConnection } from './test-connection';

type Protocol = Parameters<typeof providerAt>[1];

/**
 * Each test that uses the network has to fill this. Some stop the server themselves before
 * afterEach does, so stop has to bear a second call.
 */
let server: ModelServer;
afterEach(() => server.stop());

/**
 * The options come after the default answer, so a test can replace "ok" with a refusal. The new
 * server overwrites the shared variable, which is why a caller that runs this twice stops the old
 * one in between.
 */
async function test(
  protocol: Protocol,
  changes: Partial<ResolvedProvider>,
  options: ModelServerOptions = {},
) {
  server = await startModelServer({ answer: () => 'ok', ...options });
  return testConnection(providerAt(server, protocol, changes));
}

// The chosen b:1 leads each list, even where the other names left are only those of the service's
// own family. No more than four models are kept, though more may answer.
it.each([
  ['OLLAMA_NATIVE', 'Connected to Ollama', ['b:1', 'a:1', 'llava', 'claude-3']],
  ['OPENAI_COMPATIBLE', 'Connected to OPENAI', ['b:1', 'claude-3', 'gemini-2', 'a:1']],
  ['ANTHROPIC', 'Connected to ANTHROPIC', ['b:1', 'claude-3']],
  ['GEMINI', 'Connected to GEMINI', ['b:1', 'gemini-2']],
] as const)('finds the models that chat: %s', async (protocol, message, models) => {
  const all = ['nomic-embed-text', 'a:1', 'llava', 'b:1', 'claude-3', 'gemini-2'];
  const result = await test(protocol, { model: 'b:1' }, { models: all });
  expect(result).toMatchObject({ ok: true, message, unavailableModels: [] });
  expect(result.models).toEqual(models);
  expect(result).not.toHaveProperty('suggestions');
  // The limit on probes holds however many models are listed, since each probe is a real request
  // to the provider.
  expect(server.calls.filter(({ chat }) => chat).length).toBeLessThanOrEqual(5);
});

it.each([
  ['OPENAI_COMPATIBLE', 'Connected via chat completions'],
  ['ANTHROPIC', 'Connected to ANTHROPIC'],
] as const)('is content with a chat where no models are listed: %s', async (protocol, message) => {
  // The server has no such path, so the list fails with a 404 and only the chosen model is left to
  // try.
  const result = await test(protocol, { model: 'claude-1', modelsPath: '/none' });
  expect(result).toMatchObject({
    ok: true,
    message,
    models: ['claude-1'],
    suggestions: [expect.stringMatching(/^Chat completions works even though/)],
  });
  // The lines before the eighth index describe the set-up. A line added there or taken away shifts
  // this slice.
  expect(result.diagnostics?.slice(8)).toEqual([
    { label: 'Models probe', value: '404 Not Found', status: 'warn' },
    { label: 'Chat probe (claude-1)', value: '200 OK', status: 'ok' },
  ]);
});

it('names the models that the provider no longer has', async () => {
  const models = ['gpt-1', 'gpt-2'];
  // The provider lists only a model that does not chat, so the chosen one is still probed, and its
  // refusal marks it as unavailable.
  const result = await test('ANTHROPIC', { model: 'gpt-1' }, { models: ['embedder'] });
  expect(result).toMatchObject({
    ok: false,
    message: 'No callable Anthropic model found.',
    models: [],
    unavailableModels: ['gpt-1'],
    suggestions: ['The provider does not have gpt-1. Choose another default model for this Agent.'],
  });
  // The variable is about to be overwritten, and afterEach would then reach only the second
  // server.
  server.stop();
  server = await startModelServer({
    answer: ({ model }) => ({ status: 404, error: `The model \`${model}\` does not exist` }),
    models,
  });
  const provider = providerAt(server, 'OPENAI_COMPATIBLE', { model: 'gpt-1', models });
  // Both models are gone, but only gpt-2 is called removed: gpt-1 is the user's choice and stays
  // until the user picks another.
  expect((await testConnection(provider)).message).toBe(
    'No callable chat model found. Removed unavailable model: gpt-2.',
  );
});

it('rules no model out for a fault of another kind', async () => {
  // The text names the model and sounds like an end of service, yet it is about a parameter.
  // Taking it for a missing model would drop one that works.
  const refusal = { status: 400, error: 'claude-1: `top_k` is deprecated for this model' };
  const result = await test('ANTHROPIC', { model: 'claude-1' }, { answer: () => refusal });
  expect(result).toMatchObject({ ok: false, unavailableModels: [] });
});

it('finds nothing to call among models that do not chat', async () => {
  // Nothing is left to probe once the embedding model is ranked out, so the message names the list
  // as the source instead of an error.
  const result = await test('OLLAMA_NATIVE', { model: null }, { models: ['nomic-embed-text'] });
  expect(result.message).toBe('No callable Ollama chat model found from the local model list.');
});

it('passes a refusal on, with what to do about it', async () => {
  const refusal = { status: 429, retryAfter: '9', error: 'Later' };
  const result = await test('GEMINI', { model: 'gemini-1' }, { answer: () => refusal });
  expect(result).toMatchObject({
    ok: false,
    message: expect.stringMatching(/^GEMINI error 429: .*Later.*\(retry-after: 9s\)$/),
    suggestions: [expect.stringMatching(/^The provider is rate-limiting the test\./)],
  });
});

// The status alone does not decide: the same 429 or 403 calls for other advice depending on the
// words that come with it.
it.each([
  [400, 'Your credit balance is too low to access the API.', /no credit left/],
  [429, 'insufficient_quota', /no credit left/],
  [403, 'Country, region, or territory not supported', /not for its key/],
  [403, 'This API key may not use the model', /^Check the API key/],
])('tells a wrong key from other refusals: %i %s', async (status, error, advice) => {
  const result = await test(
    'ANTHROPIC',
    { model: 'claude-1' },
    { answer: () => ({ status, error }) },
  );
  // The array has one entry, so this also proves that no second, contradicting suggestion comes
  // along.
  expect(result.suggestions).toEqual([expect.stringMatching(advice)]);
});

it('passes on why a provider does not even list its models', async () => {
  const words =
    '{"error":{"code":400,"message":"API key not valid. Please pass a valid API key."}}';
  // It refuses every request with a 400, a status that no access rule knows, so the advice has to
  // come from the words in the body.
  const strict = createServer((_, response) => response.writeHead(400).end(words));
  await once(strict.listen(0, '127.0.0.1'), 'listening');
  // This one only serves providerAt and afterEach. The address of the strict server replaces its
  // own below.
  server = await startModelServer();
  const { port } = strict.address() as AddressInfo;
  const provider = providerAt(server, 'GEMINI', { model: null });
  const result = await testConnection({ ...provider, baseUrl: `http://127.0.0.1:${port}` });
  strict.close();
  expect(result).toMatchObject({
    message: expect.stringContaining('API key not valid'),
    suggestions: [expect.stringMatching(/^Check the API key/)],
  });
});

it('takes no error for an answer, whatever its status', async () => {
  // The error stands in the answer itself. A probe must read the body before it counts as a
  // success, or this would pass for a connection.
  const broken = { ending: 'error', error: 'Out of credits' } as const;
  const result = await test('OPENAI_COMPATIBLE', { model: 'gpt-1' }, { answer: () => broken });
  expect(result).toMatchObject({ ok: false, message: 'OPENAI error overloaded: Out of credits' });
});

it('says why nothing answers, and shows no key', async () => {
  server = await startModelServer();
  // The port was in use a moment ago and now has no listener, which gives a real ECONNREFUSED.
  server.stop();
  const provider = providerAt(server, 'GEMINI', { apiKey: 'secret' });
  const refused = await testConnection(provider);
  expect(refused).toMatchObject({
    ok: false,
    message: expect.stringContaining('ECONNREFUSED'),
    suggestions: [expect.stringMatching(/^The connection was refused\./)],
  });
  // Without a scheme the address cannot be parsed, so this fails before any connection is tried.
  const unusable = await testConnection({ ...provider, baseUrl: 'ai.test/v1' });
  expect(unusable.message).toBe(
    'Invalid URL: ai.test/v1/models. A base URL begins with https:// or http://.',
  );
  // The whole results are searched, since the key could slip into a diagnostic line as easily as
  // into the message.
  expect(JSON.stringify([refused, unusable])).not.toContain('secret');
});

it('gives a silent server up while somebody still listens', async () => {
  // Without a request handler the server accepts the connection and never answers.
  const silent = createServer().listen(0, '127.0.0.1');
  await once(silent, 'listening');
  server = await startModelServer();
  // The inner call runs while the spy still passes calls through, so it yields a real signal of 50
  // ms. The next call, which sets the limit of the whole test, then receives that signal instead
  // of one of many seconds.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.timeout(50));
  const { port } = silent.address() as AddressInfo;
  const provider = providerAt(server, 'OPENAI_COMPATIBLE');
  const result = await testConnection({ ...provider, baseUrl: `http://127.0.0.1:${port}` });
  silent.close();
  // close() only refuses new connections, and one left open could keep the server alive.
  silent.closeAllConnections();
  expect(result).toMatchObject({
    ok: false,
    message: expect.stringContaining('the host did not respond'),
    suggestions: [expect.stringMatching(/^The connection timed out\./)],
  });
});

it('tries a protocol that the user described in one round trip', async () => {
  const custom = {
    apiProtocol: 'CUSTOM_JSON',
    customRequestTemplate: DEFAULT_CUSTOM_REQUEST_TEMPLATE,
    customResponseTextPath: 'choices.0.message.content',
    chatPath: '/chat/completions',
  } as const;
  // The apiProtocol among the changes replaces the one named here, so the custom protocol is what
  // gets tested.
  const result = await test('OPENAI_COMPATIBLE', custom);
  expect(result).toMatchObject({ ok: true, models: ['llama3.1:8b'] });
  expect(result.diagnostics?.at(-1)).toEqual({
    label: 'Answer path',
    value: 'matched (ok)',
    status: 'ok',
  });
  server.stop();
  // The server answers as before, but the path leads to no text, and an answer that cannot be read
  // counts as a failure.
  const wrongPath = await test('OPENAI_COMPATIBLE', { ...custom, customResponseTextPath: 'text' });
  expect(wrongPath).toMatchObject({ ok: false, message: expect.stringContaining('No value at') });
  server.stop();
  const withoutModel = await test('OPENAI_COMPATIBLE', { ...custom, model: null });
  expect(withoutModel.message).toMatch(/^Add a model name on Headers & Models first/);
});

it.each([
  [
    'GEMINI',
    gemini,
    ['gemini-2.0-flash-exp', 'gemini-2.5-pro', 'gemini-pro-latest', 'gemini-embedding-1'],
  ],
  [
    'OPENAI_COMPATIBLE',
    openAiCompatible,
    ['a-beta', 'mini', 'gpt-4o', 'qwen-latest', 'text-embedding-3'],
  ],
  [
    'ANTHROPIC',
    anthropic,
    ['claude-x', 'claude-haiku', 'claude-3-5-haiku', 'claude-opus-4', 'other'],
  ],
] as const)('tries the best models first: %s', (_name, { models: rules }, models) => {
  // They are listed from the worst to the best, with one at the end that does not chat.
  const best = models.slice(0, -1).toReversed();
  // With no choice and no configured models, the order comes from the rules alone, and the model
  // that does not chat is left out.
  expect(rankModels(rules, null, models)).toEqual(best);
  const [worst = ''] = models;
  // The chosen model leads although it is not listed. The configured models follow, where "gone"
  // drops out because the list lacks it, and then the others from best to worst, without naming
  // the worst twice.
  expect(rankModels(rules, 'chosen', models, ['chosen', worst, 'gone'])).toEqual([
    'chosen',
    worst,
    ...best.slice(0, -1),
  ]);
});
