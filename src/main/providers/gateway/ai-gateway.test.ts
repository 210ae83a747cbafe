import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { TokenUsage } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { providerAt } from '../../../../tests/peers/model-server/provider';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { metricsRepo } from '../../database/repos/metrics-repo';
import { providerRepo } from '../../database/repos/provider-repo';
import { costQualityService } from '../../governance/cost-quality-service';
import { updateSettings } from '../../settings/settings';
import { workerPool } from '../../workers/worker-pool';
import { createAiGateway } from './ai-gateway';
import type { AiGatewayOptions } from './failover';
import { clearRecentProviderErrors, getRecentProviderErrors } from './provider-error-log';
import { clearRateLimitState } from './provider-throttle';

useTemporaryDatabase();

/** What the providers answer, in order; the last answer repeats. An error is a failure. */
let replies: (string | Error)[];
/**
 * Reported along with every answer. Setting both counts to null makes the gateway estimate the
 * tokens instead.
 */
let usage: TokenUsage;
/** Which model of which provider was asked when, in seconds. */
let asked: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  replies = ['Hello'];
  usage = { inputTokens: 7, outputTokens: 3 };
  asked = [];
  vi.spyOn(workerPool, 'call').mockImplementation(async (_worker, _op, payload) => {
    // `Object` hands back the same payload typed as any, which allows the provider to be read from
    // it.
    const { provider }: { provider: ResolvedProvider } = Object(payload);
    asked.push(`${provider.id} ${provider.model} at ${Math.round(Date.now() / 1000)}`);
    // Replies are taken off the front until one is left, and that one stays. With `[BUSY,
    // 'Hello']` the first request fails and all later ones succeed.
    const [reply] = replies.length > 1 ? replies.splice(0, 1) : replies;
    if (reply instanceof Error) throw reply;
    return { text: reply, __usage: usage };
  });
});
// Rate limits and recent errors are cleared by hand, because a limit set in one test would make
// the next one skip that provider.
afterEach(() => {
  clearRateLimitState();
  clearRecentProviderErrors();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * No request leaves the process, so the agents need no addresses.
 */
const SERVER = { baseUrls: {} };
const agent = (id: string, changes: Partial<ResolvedProvider> = {}) =>
  providerAt(SERVER, 'OPENAI_COMPATIBLE', { id, model: 'm1', ...changes });
/**
 * The selected model sits in the middle of the list, which shows that it is asked first and that
 * the search then starts at `m1`, not at `m3`.
 */
const local = (id: string, changes: Partial<ResolvedProvider> = {}) =>
  providerAt(SERVER, 'OLLAMA_NATIVE', { id, model: 'm2', models: ['m1', 'm2', 'm3'], ...changes });

/** The answer, or the message of the failure. */
async function chat(
  chain: readonly ResolvedProvider[],
  options?: AiGatewayOptions,
): Promise<string> {
  // A failure becomes plain text here, before the clock moves, so a rejection during the waits
  // already has a handler.
  const answer = createAiGateway(chain, options)
    .chat([{ role: 'user', content: 'Hi' }])
    .catch((error: Error) => error.message);
  // Without this an answer that waits between attempts would never settle, since the fake clock
  // stands still.
  await vi.runAllTimersAsync();
  return answer;
}

/**
 * Plain errors, so the message is all the gateway has to go by: the status, the retry-after time
 * or the wording decides what happens next.
 */
const UNAUTHORIZED = new Error('OPENAI error 401: bad key');
const LIMITED = new Error('OPENAI error 429: slow down (retry-after: 30s)');
const UNREACHABLE = new Error('fetch failed: connect ECONNREFUSED');
const SILENT = new Error('Worker ai call "ai:chat" timed out after 180000ms');
const CRASHED = new Error('model runner has unexpectedly stopped');
const BUSY = new Error('OPENAI error 500: busy');

// A bad key, a rate limit or an unreachable host concerns the whole provider, so the next provider
// is asked although `a` may have more models. Silence or a crash concerns one model, so `a` is
// asked again with `m1`. A busy server gets the same model again after 10 seconds, even with `b`
// at hand.
it.each<[what: string, chain: ResolvedProvider[], failure: Error, asked: string[]]>([
  ['a bad key', [agent('a'), agent('b')], UNAUTHORIZED, ['a m1 at 0', 'b m1 at 0']],
  ['a rate limit', [local('a'), agent('b')], LIMITED, ['a m2 at 0', 'b m1 at 0']],
  ['an unreachable host', [local('a'), agent('b')], UNREACHABLE, ['a m2 at 0', 'b m1 at 0']],
  ['a silent model', [local('a')], SILENT, ['a m2 at 0', 'a m1 at 0']],
  ['a model that crashed', [local('a')], CRASHED, ['a m2 at 0', 'a m1 at 0']],
  ['a busy server', [agent('a'), agent('b')], BUSY, ['a m1 at 0', 'a m1 at 10']],
])('goes on after %s', async (_, chain, failure, expected) => {
  replies = [failure, 'Hello'];
  expect(await chat(chain)).toBe('Hello');
  expect(asked).toEqual(expected);
});

it("calls two servers of the user's own by their addresses", async () => {
  replies = [UNAUTHORIZED];
  const own = (host: string) =>
    agent(host, { providerName: 'CUSTOM', baseUrl: `http://${host}/v1` });
  // Both agents share the provider name CUSTOM, so only host and port can tell them apart in the
  // message.
  const failure = await chat([own('one:1234'), own('two:1234')]);
  expect(failure).toMatch(/one:1234 \(m1\) permanent.*two:1234 \(m1\) permanent/);
});

it('gives every model on this computer its time, whatever program runs it', async () => {
  await chat([agent('a', { baseUrl: 'http://localhost:1234/v1' })]);
  await chat([agent('b', { baseUrl: 'https://models.example.com/v1' })]);
  // The address decides, not the kind of provider: localhost gets 600 seconds, the remote host the
  // 180 of a chat.
  expect(vi.mocked(workerPool.call).mock.calls.map((call) => call[3]?.timeoutMs)).toEqual([
    600_000, 180_000,
  ]);
});

it('tries a model three times, then the next ones, and tells all that went wrong', async () => {
  replies = [BUSY, BUSY, BUSY, SILENT, UNAUTHORIZED];
  // The message leads with the first failure, not the last, and lists one attempt for each model
  // with its final error.
  expect(await chat([agent('a'), local('b', { models: ['m2', 'm3'] })])).toBe(
    'All AI providers failed for "ai:chat": OPENAI error 500: busy. Provider attempts: ' +
      'OPENAI (m1) transient: OPENAI error 500: busy | ' +
      'OLLAMA (m2) transient: Worker ai call "ai:chat" timed out after 180000ms | ' +
      'OLLAMA (m3) permanent: OPENAI error 401: bad key',
  );
  // The waits are 10 and 30 seconds, hence 0, 10 and 40. Changing to another model or provider
  // costs no time.
  expect(asked).toEqual(['a m1 at 0', 'a m1 at 10', 'a m1 at 40', 'b m2 at 40', 'b m3 at 40']);
  // Newest first, with one entry for each model given up. The three attempts with `m1` leave a
  // single entry, and the counters below agree.
  expect(getRecentProviderErrors().map(({ providerId }) => providerId)).toEqual(['b', 'b', 'a']);
  expect(getRecentProviderErrors('a')).toMatchObject([
    { providerName: 'OPENAI', op: 'ai:chat', message: BUSY.message },
  ]);
  expect(metricsRepo.countLike('provider.error.')).toEqual({
    'provider.error.a': 1,
    'provider.error.b': 2,
  });
});

const TASK = { taskId: 'TK1' };
const PAUSE = 'OPENAI (m1) is rate-limited - pausing ~30s before resuming.';
const FAIL =
  'The selected AI provider OPENAI (m1) is rate-limited. Try again in about 30s, choose another ' +
  "provider/model, or adjust this provider's RPM/TPM settings.";

// A call for a task pauses by default and any other fails, but an explicit `rateLimitMode`
// overrides both. The wait of 30 seconds must also fit the provider's limit: null means 10
// minutes, 1 is enough, and 0 rules waiting out. With two providers, one that may wait is enough
// for a pause.
it.each<[message: string, options: AiGatewayOptions, maxWait: (number | null)[]]>([
  [PAUSE, TASK, [null]],
  [PAUSE, { rateLimitMode: 'pause' }, [1]],
  [`${FAIL} The configured auto-wait limit is 10m.`, {}, [null]],
  [`${FAIL} The configured auto-wait limit is 1m.`, { ...TASK, rateLimitMode: 'fail' }, [1]],
  [`${FAIL} Auto-wait is disabled for this provider.`, TASK, [0]],
  ['All configured AI providers are rate-limited - pausing ~30s before resuming.', TASK, [0, null]],
  [
    'All configured AI providers are rate-limited right now. Try again in about 30s, raise the auto-wait limit, or add another provider on the Providers page to keep working.',
    TASK,
    [0, 0],
  ],
])('says "%s"', async (message, options, waits) => {
  replies = [LIMITED];
  const chain = waits.map((rateLimitMaxWaitMinutes, index) =>
    agent(`a${index}`, { rateLimitMaxWaitMinutes }),
  );
  // Called directly, because `chat` above would reduce the error to its message. The clock is not
  // advanced either, so the gateway has to throw at once instead of sleeping.
  const failure = createAiGateway(chain, options).summarizeResults('');
  await expect(failure).rejects.toMatchObject({
    message,
    ...(message.includes('pausing') && { name: 'RateLimitError', retryAfterMs: 30_000 }),
  });
  // A rate limit has its own counter and is kept out of the recent errors.
  expect(metricsRepo.countLike('provider.rateLimited.')['provider.rateLimited.a0']).toBe(1);
  expect(getRecentProviderErrors()).toEqual([]);
});

it('leaves a rate-limited provider alone, unless there is no other', async () => {
  replies = [LIMITED, 'Hello'];
  await chat([agent('a'), agent('b')]);
  await chat([agent('a'), agent('b')]);
  await chat([agent('b'), agent('a')]);
  await chat([agent('a')]);
  // `a` is limited by the first call and skipped in the second. In the last call it stands alone
  // and is asked despite its limit.
  expect(asked.map((call) => call[0])).toEqual(['a', 'b', 'b', 'b', 'a']);
  // One of them failed for another reason, so a pause would not help.
  replies = [UNAUTHORIZED];
  // `a` is still within its 30 seconds, even though it has just answered, so only `b` is asked and
  // fails with 401.
  expect(await chat([agent('a'), agent('b')], TASK)).toContain(
    'OPENAI is rate-limited for about 30s.. Provider attempts: ',
  );
});

it('takes a model away that the provider calls gone, but not for the name of a budget', async () => {
  providerRepo.upsert({ id: 'a', providerName: 'OPENAI', baseUrl: 'x', models: ['m1', 'm3'] });
  const models = () => providerRepo.list()[0]?.models;
  // The budget is named "Retired models", so its refusal reads much like a provider saying that a
  // model is gone. The mock applies once; the later call gets past the budget and meets the 404.
  vi.spyOn(costQualityService, 'authorizeAiCall').mockImplementationOnce(() => {
    throw new Error('Cost governance blocked this AI call. Retired models would exceed its $1.00');
  });
  expect(await chat([agent('a')])).toContain('Cost governance blocked this AI call. ');
  // The refusal came before the worker was called, and both models are still stored.
  expect([asked, models()]).toEqual([[], ['m1', 'm3']]);

  replies = [new Error('OPENAI error 404: The model "m1" does not exist')];
  await chat([agent('a')]);
  expect(models()).toEqual(['m3']);
});

it('asks nobody whom the policy denies, for embeddings neither', async () => {
  const { governancePolicy } = updateSettings({});
  updateSettings({
    governancePolicy: { ...governancePolicy, mode: 'enforce', allowedProviderIds: ['b'] },
  });
  const denial = 'Provider blocked by policy: Provider "a" is outside the allowed provider list.';
  expect(await chat([agent('a')])).toBe(`All AI providers failed for "ai:chat": ${denial}`);
  await expect(createAiGateway([agent('a')]).embed(['x'], 'e1')).rejects.toThrow(
    `Embedding request failed for OPENAI model "e1": ${denial}`,
  );
  expect(asked).toEqual([]);
  await createAiGateway([agent('a'), agent('b')]).embed(['x'], 'e1');
  expect(await chat([agent('a'), agent('b')])).toBe('Hello');
  expect(asked).toEqual(['b m1 at 0', 'b m1 at 0']);
  expect(await chat([agent('b', { model: null })])).toContain('has no verified model configured.');
});

it('books what a call used, and lets nothing fail it afterwards', async () => {
  const tokens = (metric: string) => metricsRepo.sumForTask(metric, 'TK1');
  await chat([agent('a')], TASK);
  expect(metricsRepo.count('provider.usage.a')).toBe(1);
  expect([
    tokens('ai.tokens.input'),
    tokens('provider.tokens.output.a'),
    tokens('provider.tokens.total.a.chat'),
  ]).toEqual([7, 3, 10]);

  usage = { inputTokens: null, outputTokens: null };
  const photo = { kind: 'image', mimeType: 'image/png', dataBase64: 'x'.repeat(9999) } as const;
  await createAiGateway([agent('a')], TASK).chat([{ role: 'user', content: 'Hi' }], [photo]);
  // "Hello" is estimated at 2 tokens, which with the 3 reported before makes 5.
  expect(tokens('ai.tokens.output')).toBe(5);
  expect(tokens('ai.tokens.input')).toBeGreaterThan(20);
  // The 9999 characters of image data must not be counted as text: at four characters a token they
  // alone would add about 2500.
  expect(tokens('ai.tokens.input')).toBeLessThan(99);
  expect(costQualityService.status().totals).toMatchObject({ calls: 2, outputTokens: 5 });

  vi.spyOn(metricsRepo, 'record').mockImplementation(() => {
    throw new Error('The disk is full.');
  });
  vi.spyOn(costQualityService, 'recordAiCall').mockImplementation(() => {
    throw new Error('The disk is full.');
  });
  expect(await chat([agent('a')], TASK)).toBe('Hello');
  // Three chats, three requests: a failure to book is not mistaken for a failed attempt and
  // retried.
  expect(asked).toHaveLength(3);
});

it('stops waiting when it is cancelled, and blames nobody', async () => {
  expect(await chat([])).toBe('No AI providers configured');
  // Cancellation is noticed before the empty chain is.
  expect(await chat([], { signal: AbortSignal.abort() })).toBe('Worker call cancelled');

  replies = [BUSY];
  const caller = new AbortController();
  const answer = createAiGateway([agent('a'), agent('b')], { signal: caller.signal }).chat([]);
  // The retry is due after 10 seconds, so this abort falls in the middle of the wait.
  setTimeout(() => caller.abort(), 5000);
  // Attached before the clock moves, or the rejection would arrive with nobody handling it.
  const outcome = expect(answer).rejects.toThrow('Worker call cancelled');
  await vi.advanceTimersByTimeAsync(5000);
  await outcome;
  // One request, no timer left running and no error noted: the wait is dropped at once, and
  // neither `b` nor a retry follows.
  expect([asked.length, vi.getTimerCount(), getRecentProviderErrors()]).toEqual([1, 0, []]);
});
