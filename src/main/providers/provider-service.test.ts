/*
 * Runs the provider service against a temporary database with the worker call replaced, and judges
 * it by returned records, stored rows, audit entries and published events. `answer` is what the
 * replaced worker gives back, and `updates` collects the ids of changed providers; both start
 * afresh for each test and may be reassigned midway. `save` writes to provider "a" unless told
 * otherwise, so a second `save` is an edit of the first. A save with a key also starts a
 * connection test in the background, so some tests clear the call count before they check it.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import type { ProviderTestResult } from '#shared/records/provider';

import { listAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { getRawDb } from '../database/client';
import { useTemporaryDatabase } from '../database/database.fixture';
import { getTargetBaseUrl } from './runtime/runtime-target';
import { updateSettings } from '../settings/settings';
import { workerPool } from '../workers/worker-pool';
import { markRateLimited } from './gateway/rate-limit';
import { providerService } from './provider-service';
import type { ProviderInput } from './provider-input';
import { redactProvider } from './typed-headers';

useTemporaryDatabase();

let answer: ProviderTestResult;
let updates: string[];
// Registered once for all tests. The callback looks up `updates` at the moment of an event, so it
// follows each reassignment of that variable.
eventBus.on(IPC_EVENTS.providersUpdated, ({ payload }) => updates.push(payload.id));

beforeEach(() => {
  // A failed answer without models leaves the stored list alone, so background tests do not
  // disturb a test that has not set its own answer.
  answer = { ok: false, message: 'Offline' };
  updates = [];
  // `answer` is read when the call happens, not when the mock is set up. A later assignment
  // therefore affects later calls.
  vi.spyOn(workerPool, 'call').mockImplementation(async () => answer);
});
afterEach(() => void vi.restoreAllMocks());

/**
 * `input` is spread last, so it can replace even the id. The assertion holds because a provider
 * that was just stored is found in the list again.
 */
const save = (input: Partial<ProviderInput> = {}) =>
  providerService.upsert({ id: 'a', providerName: 'OPENAI', baseUrl: '', ...input })!;

const listed = (id = 'a') => providerService.list().find((provider) => provider.id === id);

it('finds a local runtime where its own setting puts it', () => {
  vi.stubEnv('OLLAMA_HOST', '0.0.0.0:11500');
  onTestFinished(() => void vi.unstubAllEnvs());
  // No agent is stored yet, so the lookup falls through to the environment variable.
  expect(getTargetBaseUrl()).toBe('http://127.0.0.1:11500');
  const agent = providerService.upsert({ providerName: 'OLLAMA', baseUrl: '' });
  expect(agent?.baseUrl).toBe('http://127.0.0.1:11500');
});

it('fills in what a new provider leaves open', () => {
  // Without an id the service makes one up, and the empty address is replaced by the default of
  // the named provider.
  const provider = providerService.upsert({ providerName: 'OPENAI', baseUrl: '' });
  expect(provider).toMatchObject({
    id: expect.stringMatching(/^PV\d{12}$/),
    baseUrl: expect.stringMatching(/^https:.*\/v1$/),
    apiProtocol: 'OPENAI_COMPATIBLE',
    chatPath: '/chat/completions',
    modelsPath: '/models',
    apiKeyHeader: 'Authorization',
    apiKeyPrefix: 'Bearer',
    hasApiKey: false,
    allowInsecureTls: false,
    active: false,
    model: null,
    models: [],
    rateLimitedUntil: null,
    agenticPolicy: { approvalMode: 'auto' },
  });
  // The audit entry holds the address as entered, which is empty, and not the one filled in.
  // Matching an array also checks its length, so one save must leave exactly one entry.
  expect(listAudit()).toMatchObject([
    {
      action: 'Provider Added',
      newValue: JSON.stringify({ id: provider?.id, providerName: 'OPENAI', baseUrl: '' }),
    },
  ]);
});

it('seals keys typed in as headers, and keeps them when dots come back from a window', () => {
  const extraHeaders = [{ key: 'X-Api-Key', value: 'hunter2' }];
  const saved = save({ baseUrl: 'https://ai.test/v1', models: ['o3'], extraHeaders });
  // Read past the repository, because the check is about what lies in the table and not about what
  // is handed out after decoding.
  const row = getRawDb().prepare('SELECT extra_headers FROM providers').get();
  expect(JSON.stringify(row)).not.toContain('hunter2');
  const shown = redactProvider(saved!).extraHeaders;
  expect(shown).toEqual([{ key: 'X-Api-Key', value: '••••••••' }]);
  // From /v1 to /v2 the server stays ai.test, so the dots stand for the stored value and "hunter2"
  // comes back.
  expect(save({ baseUrl: 'https://ai.test/v2', extraHeaders: shown })).toMatchObject({
    extraHeaders,
  });
  // On another host the dots cannot be exchanged for the stored value, and saving them literally
  // would lose the key. The save fails instead and names the header.
  expect(() => save({ baseUrl: 'https://other.test', extraHeaders: shown })).toThrow(
    'Enter the value of "X-Api-Key" again.',
  );
});

it('keeps what a save leaves out', () => {
  // Entries are tidied on the way in: "chat" gains its slash, 4.6 requests round to 5, and "
  // X-Team " and "x-team" count as one header, of which the first wins.
  save({
    baseUrl: 'https://ai.test/v1',
    chatPath: 'chat',
    extraHeaders: [
      { key: ' X-Team ', value: '1' },
      { key: 'x-team', value: '2' },
    ],
    apiKeyHeader: 'X-Key',
    models: ['gpt-4o', 'o3'],
    model: 'o3',
    modelClassifications: { 'gpt-4o': ['vision'], o3: ['coding'] },
    requestsPerMinute: 4.6,
    tokensPerMinute: 9,
    rateLimitMaxWaitMinutes: 0,
    customRequestTemplate: '{}',
    purposes: ['assistant'],
    allowInsecureTls: true,
  });
  // Sets a pause that the next save has to lift, hence the null expected for `rateLimitedUntil`.
  markRateLimited('a', 9000);
  // Null for the template means "not given" and keeps "{}", whereas 0 tokens per minute removes
  // that limit. A waiting time of 0 is a value of its own and survives.
  const saved = save({
    baseUrl: ' https://ai.test/v1 ',
    customRequestTemplate: null,
    tokensPerMinute: 0,
  });
  // The default model moves to the front, so the order is o3, gpt-4o although they were entered
  // the other way round.
  expect(saved).toMatchObject({
    baseUrl: 'https://ai.test/v1',
    chatPath: '/chat',
    extraHeaders: [{ key: 'X-Team', value: '1' }],
    apiKeyHeader: 'X-Key',
    model: 'o3',
    models: ['o3', 'gpt-4o'],
    requestsPerMinute: 5,
    tokensPerMinute: null,
    rateLimitMaxWaitMinutes: 0,
    customRequestTemplate: '{}',
    purposes: ['assistant'],
    allowInsecureTls: true,
    rateLimitedUntil: null,
  });
  // A blank header name falls back to the default. Dropping gpt-4o from the models drops its
  // classification too.
  expect(save({ apiKeyHeader: ' ', models: ['o3'] })).toMatchObject({
    apiKeyHeader: 'Authorization',
    modelClassifications: { o3: ['coding'] },
  });
});

it('takes the names of Gemini models as its calls want them', () => {
  const models = ['models/gemini-2.5-pro', 'models/gemini-embedding-001', 'no name'];
  const modelClassifications = { 'models/gemini-2.5-pro': ['coding'] } as const;
  const input = { providerName: 'GEMINI', models, modelClassifications } as const;
  // The prefix "models/" goes from names and classification keys alike, or the two would no longer
  // match. The embedding model and "no name" are left out, and a default missing from the list is
  // put first.
  expect(save({ ...input, model: 'models/gemma-3' })).toMatchObject({
    model: 'gemma-3',
    models: ['gemma-3', 'gemini-2.5-pro'],
    modelClassifications: { 'gemini-2.5-pro': ['coding'] },
  });
});

it('keeps the key until there is another, and tries the models again for every key', async () => {
  save({ apiKey: 'sk-1234', models: ['o3'] });
  // Checked without waiting: the background test reaches the worker before `upsert` returns.
  expect(workerPool.call).toHaveBeenCalledTimes(1);
  // An empty key and a missing one both mean "unchanged", so neither replaces the stored key nor
  // starts another test.
  expect(save({ apiKey: '' }).hasApiKey).toBe(true);
  expect(save().hasApiKey).toBe(true);
  expect(workerPool.call).toHaveBeenCalledTimes(1);
  expect(providerService.resolve('a')?.apiKey).toBe('sk-1234');

  answer = { ok: true, models: ['gpt-5'] };
  // The same key typed again still counts as a new one. With the list emptied, the models of the
  // answer are taken over and the first becomes the default.
  save({ apiKey: 'sk-1234', models: [] });
  expect(workerPool.call).toHaveBeenCalledTimes(2);
  // Nobody awaits the refresh that a save starts, so its result has to be polled for.
  await vi.waitFor(() => expect(listed()).toMatchObject({ models: ['gpt-5'], model: 'gpt-5' }));
  expect(JSON.stringify([listed(), listAudit()])).not.toContain('sk-1234');

  // Makes decryption fail. The provider must still resolve with its other settings, with the fault
  // kept for the message of the test below.
  getRawDb().exec(`UPDATE providers SET encrypted_api_key = 'damaged'`);
  expect(providerService.resolve('a')).toMatchObject({ apiKey: null, model: 'gpt-5' });
  expect(await providerService.test('a')).toEqual({
    ok: false,
    message: expect.stringMatching(
      /^The stored API key of OpenAI cannot be read\. .* enter its key again\. The connection was not/,
    ),
  });
  expect(workerPool.call).toHaveBeenCalledTimes(2);
});

// Letters stand for models, and the list before each test is b, a, d, since b is the default. In
// the first row c is not added, and a and d stay although the answer lacks them.
it.each<[what: string, result: ProviderTestResult, models: string[]]>([
  ['adds no model for the user to classify', { ok: true, models: ['c', 'b'] }, ['b', 'a', 'd']],
  ['learns nothing from a test that reached nothing', { ok: false, models: [] }, ['b', 'a', 'd']],
  ['drops a dead model only', { ok: false, unavailableModels: ['a'] }, ['b', 'd']],
  ['never drops the default one', { ok: true, unavailableModels: ['d', 'b', 'a'] }, ['b']],
])('after a test it %s', async (_, result, models) => {
  const named = (names: readonly string[] = []) => names.map((name) => `model-${name}`);
  save({ models: named(['a', 'b', 'd']), model: 'model-b' });
  // Rows without `models` keep it undefined, while a missing `unavailableModels` turns into an
  // empty list.
  answer = {
    ...result,
    models: result.models && named(result.models),
    unavailableModels: named(result.unavailableModels),
  };
  // Compares identity: the caller gets the worker's own result object, not a copy adjusted to what
  // was stored.
  expect(await providerService.testAndRefresh('a')).toBe(answer);
  expect(listed()).toMatchObject({ models: named(models), model: named(models)[0] ?? null });
});

it('keeps models for embeddings, which no chat can test', async () => {
  const embedders = ['nomic-embed-text', 'vectors-1'];
  save({ models: ['gpt-1', ...embedders], modelClassifications: { 'vectors-1': ['embedding'] } });
  // "vectors-1" is reported as unavailable and must stay all the same, because it is classified
  // for embeddings.
  answer = { ok: true, models: ['gpt-2'], unavailableModels: ['vectors-1'] };
  await providerService.testAndRefresh('a');
  expect(listed()).toMatchObject({
    models: ['gpt-1', ...embedders],
    modelClassifications: { 'vectors-1': ['embedding'] },
  });
});

it('tells why a test could not run', async () => {
  expect(await providerService.test('gone')).toEqual({ ok: false, message: 'Provider not found' });
  save();
  // A rejected call has to come back as a failed result, so callers need no error handling of
  // their own.
  vi.mocked(workerPool.call).mockRejectedValue(new Error('Worker ai call timed out'));
  expect(await providerService.test('a')).toEqual({
    ok: false,
    message: 'Worker ai call timed out',
  });
});

it('tries out what is entered with the stored key, and stores nothing of it', async () => {
  save({ apiKey: 'k', baseUrl: 'https://ai.test/v1', models: ['o3'] });
  const before = listed();
  // The background test of the save above has already taken the "Offline" answer, so this one
  // reaches the draft alone.
  answer = { ok: true, models: ['o4'] };
  vi.mocked(workerPool.call).mockClear();
  const draft = { id: 'a', providerName: 'OPENAI', baseUrl: 'https://ai.test/v2' } as const;
  expect(await providerService.testDraft({ ...draft, models: ['o4'], model: 'o4' })).toBe(answer);
  // The third argument of the worker call carries the provider: the entered address and model, the
  // stored key, and defaults for what was left open.
  expect(vi.mocked(workerPool.call).mock.lastCall?.[2]).toMatchObject({
    provider: { baseUrl: draft.baseUrl, model: 'o4', apiKey: 'k', chatPath: '/chat/completions' },
  });
  expect(listed()).toEqual(before);
});

it('gives a stored key to no other server', async () => {
  save({ apiKey: 'k', baseUrl: 'https://ai.test/v1', models: ['o3'] });
  const moved = { id: 'a', providerName: 'OPENAI', baseUrl: 'https://other.test/v1' } as const;
  const refusal = 'The stored API key belongs to ai.test. Enter the key for other.test.';
  vi.mocked(workerPool.call).mockClear();
  // Trying out a draft reports the refusal as a result, while saving the same move throws it. In
  // both cases the stored key and address stay as they were.
  expect(await providerService.testDraft({ ...moved, models: ['o3'] })).toMatchObject({
    ok: false,
    message: expect.stringContaining(refusal),
  });
  expect(workerPool.call).not.toHaveBeenCalled();
  expect(() => save(moved)).toThrow(refusal);
  expect(providerService.resolve('a')).toMatchObject({
    apiKey: 'k',
    baseUrl: 'https://ai.test/v1',
  });

  // Many such servers need no key.
  expect(save({ ...moved, providerName: 'CUSTOM' }).hasApiKey).toBe(false);
  // A key entered together with the new address belongs to that address, so there is nothing to
  // refuse.
  expect(save({ ...moved, apiKey: 'new' }).hasApiKey).toBe(true);
});

it('drops a model that a call proved dead, and says so', () => {
  const told: string[] = [];
  onTestFinished(
    eventBus.on(IPC_EVENTS.notification, ({ payload }) => told.push(payload.title, payload.body)),
  );
  save({ models: ['o3', 'o4'], modelClassifications: { o3: ['coding'], o4: ['vision'] } });
  // The save has published an update as well, which would blur the check that follows.
  updates = [];
  // An unknown model and an unknown provider are both passed over without an event.
  providerService.markModelUnavailable('a', 'gpt-1', 'gone');
  providerService.markModelUnavailable('b', 'o3', 'gone');
  expect(updates).toEqual([]);
  providerService.markModelUnavailable('a', 'o3', 'gone');
  expect(listed()).toMatchObject({
    models: ['o4'],
    model: 'o4',
    modelClassifications: { o4: ['vision'] },
  });
  expect(updates).toEqual(['a']);
  expect(told).toEqual([
    'OpenAI no longer has o3',
    'It was removed from the Agent. o4 is the default model of this Agent now.',
  ]);
});

it('follows the models of a local runtime in every provider that uses it', () => {
  const local = { providerName: 'OLLAMA', models: ['llama3:8b'] } as const;
  save({ ...local, id: 'a', baseUrl: 'http://LOCALHOST:11434/' });
  save({ ...local, id: 'b', baseUrl: 'http://localhost:11434' });
  save({ ...local, id: 'c', baseUrl: 'http://127.0.0.1:11434' });
  const runtime = 'http://localhost:11434//';
  const models = () => providerService.list().map((provider) => provider.models);

  providerService.syncOllamaModelsForBaseUrl(runtime, ' qwen3 ', 'add');
  expect(models()).toEqual([['llama3:8b', 'qwen3'], ['llama3:8b', 'qwen3'], ['llama3:8b']]);
  providerService.syncOllamaModelsForBaseUrl(runtime, 'llama3:8b', 'remove');
  expect(models()).toEqual([['qwen3'], ['qwen3'], ['llama3:8b']]);
  updates = [];
  expect(providerService.adoptInstalledOllamaModels(runtime, ['qwen3'])).toEqual([]);
  // An empty list of installed models removes nothing, and without a change no event goes out.
  expect(providerService.adoptInstalledOllamaModels(runtime, [])).toEqual([]);
  expect(updates).toEqual([]);
  // phi4 is added to two providers but returned once.
  expect(providerService.adoptInstalledOllamaModels(runtime, ['phi4', 'qwen3'])).toEqual(['phi4']);
  expect(models()).toEqual([['qwen3', 'phi4'], ['qwen3', 'phi4'], ['llama3:8b']]);
  // Both names mean the same model.
  expect(providerService.adoptInstalledOllamaModels(runtime, ['phi4:latest'])).toEqual([]);
  providerService.syncOllamaModelsForBaseUrl(runtime, 'phi4:latest', 'remove');
  expect(models()).toEqual([['qwen3'], ['qwen3'], ['llama3:8b']]);
});

it('records what one model was approved for, and nothing else', () => {
  save({ models: ['o3', 'o4'], modelClassifications: { o4: ['vision'] }, apiKey: 'k' });
  expect(() => providerService.setModelClassifications('b', 'o3', [])).toThrow(
    'This agent is no longer configured.',
  );
  expect(() => providerService.setModelClassifications('a', ' gpt ', [])).toThrow(
    "gpt is not one of this agent's models.",
  );
  // The name is trimmed and the repeated capability stored once, while the entry of o4 stays.
  const approved = providerService.setModelClassifications('a', ' o3 ', ['coding', 'coding']);
  expect(approved.modelClassifications).toEqual({ o3: ['coding'], o4: ['vision'] });
  expect(listAudit(1)[0]?.newValue).toBe(
    JSON.stringify({ provider: 'OPENAI', model: 'o3', classifications: ['coding'] }),
  );
  // An empty list removes the entry of o4 altogether. The stored key must outlast such an edit.
  providerService.setModelClassifications('a', 'o4', []);
  expect(listed()).toMatchObject({ modelClassifications: { o3: ['coding'] }, hasApiKey: true });
});

it('has one default provider, which the policy must allow, as it must every test', async () => {
  for (const id of ['a', 'b', 'c']) save({ id, models: ['o3'] });
  const active = () => providerService.list().flatMap(({ id, active: on }) => (on ? id : []));
  providerService.activate('b');
  providerService.activate('c');
  expect(active()).toEqual(['c']);
  // Every window lists them.
  expect(updates).toEqual(['a', 'b', 'c', 'b', 'c']);
  expect(() => providerService.activate('d')).toThrow('Provider not found: d');

  // An empty change returns the current settings, whose policy is then altered in two fields.
  const { governancePolicy } = updateSettings({});
  updateSettings({
    governancePolicy: { ...governancePolicy, mode: 'enforce', allowedProviderIds: ['b'] },
  });
  expect(() => providerService.activate('a')).toThrow('Policy denied provider.use');
  vi.mocked(workerPool.call).mockClear();
  expect((await providerService.test('a')).message).toMatch(
    /^Provider blocked by policy: .* The connection was not tested\.$/,
  );
  expect(workerPool.call).not.toHaveBeenCalled();
  // "c" was the default, so the first one left, "a", takes over.
  providerService.remove('c');
  expect(updates.at(-1)).toBe('c');
  expect(active()).toEqual(['a']);
  providerService.remove('a');
  providerService.remove('b');
  // Removing a provider that is already gone does not throw.
  expect(providerService.remove('b')).toEqual([]);
});
