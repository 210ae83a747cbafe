/*
 * Sends gateway calls through a worker process to a scripted model server and checks both what the
 * caller gets and what reached the server. `server.script` holds the coming answers in order, and
 * `server.calls` records the requests. One server serves all tests, so the script and the rate
 * limits are reset before each. The sleep between attempts is mocked, which lets retries follow at
 * once; `first` and `second` speak different protocols, so the path of a request tells who was
 * asked.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

import { readChunkProgress } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { DEFAULT_CONFIGURATION } from '#shared/governance/cost-quality';

import {
  startModelServer,
  type ModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../../tests/peers/model-server/provider';
import { cancellableSleep } from '../../core/cancellable-sleep';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { costQualityService } from '../../governance/cost-quality-service';
import { updateSettings } from '../../settings/settings';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { providerService } from '../provider-service';
import { createAiGateway } from './ai-gateway';
import { clearRateLimitState } from './provider-throttle';

// AI calls from end to end: gateway, worker process, provider.

vi.mock('../../core/cancellable-sleep', () => ({ cancellableSleep: vi.fn(async () => false) }));
// Measuring models in the background would take answers from the script.
vi.mock('../classification/classification-queue');

useWorkerPrograms(useTemporaryDatabase(), { ai: './ai/entry.ts' });

let server: ModelServer;
let first: ResolvedProvider;
let second: ResolvedProvider;

beforeAll(async () => void (server = await startModelServer()));
afterAll(() => server.stop());
beforeEach(() => {
  clearRateLimitState();
  // Emptied in place, so that the server and the tests go on sharing one array. An answer left
  // over from an earlier test would otherwise be served first.
  server.script.length = 0;
  first = providerAt(server, 'OPENAI_COMPATIBLE');
  second = providerAt(server, 'ANTHROPIC');
});

const question = [{ role: 'user', content: 'Hi' }] as const;

/** What happens on the server while something runs. */
async function requestsDuring(run: () => Promise<unknown>): Promise<string[]> {
  // Nothing here clears `server.calls`, so the count taken beforehand marks where the new requests
  // begin.
  const before = server.calls.length;
  await run();
  return server.calls.slice(before).map(({ request }) => request);
}

it('finds the models that a new key opens', async () => {
  const listed = () => providerService.list()[0]?.models;
  providerService.upsert({ ...first, models: [], model: undefined, apiKey: 'sk-1' });
  expect(listed()).toEqual([]);
  // `upsert` returns before the models are known: the list is still empty right after it and fills
  // in the background, hence the polling.
  await expect.poll(listed).toContain('claude-sonnet-4');
  expect(server.calls.at(-1)?.headers.authorization).toBe('Bearer sk-1');
});

it('asks the second agent at once when the first is rate limited', async () => {
  server.script.push({ status: 429, retryAfter: '30' }, 'From the second');
  expect(await createAiGateway([first, second]).chat(question)).toBe('From the second');
  // The text alone would not prove the switch, since a retry of the first agent could have
  // received the same scripted answer. That no wait was asked for does.
  expect(cancellableSleep).not.toHaveBeenCalled();
});

it('takes no half answer for a whole one', async () => {
  const broken = { text: ['Half an ', 'answer'], ending: 'error' } as const;
  // The three broken answers use up the attempts of the first agent, and the fourth goes to the
  // second.
  server.script.push(broken, broken, broken, 'The whole answer');
  const heard: string[] = [];
  const hear = (message: string) => void heard.push(readChunkProgress(message)?.chunk ?? '');
  expect(await createAiGateway([first, second]).chat(question, [], hear)).toBe('The whole answer');
  // Pieces of a broken attempt do reach the listener before it fails. The last of them, "answer",
  // is followed directly by the complete text, not by a continuation. Progress without a chunk was
  // noted as an empty string and is filtered out.
  expect(heard.filter(Boolean).slice(-2)).toEqual(['answer', 'The whole answer']);
});

it('sends nothing once the budget is spent', async () => {
  const { id: providerId, providerName } = first;
  // At $1000 per million, each output token costs $0.001, so $2.01 pays for 2010 of them at most.
  // That is small enough for one answered call to leave too little for the next.
  costQualityService.updateConfiguration({
    ...DEFAULT_CONFIGURATION,
    mode: 'enforce',
    pricingRules: [
      {
        providerId,
        providerName,
        modelPattern: '*',
        inputUsdPerMillionTokens: 1,
        outputUsdPerMillionTokens: 1000,
      },
    ],
    budgets: [
      {
        scopeType: 'workspace',
        scopeId: 'workspace-local',
        scopeName: 'This computer',
        monthlyLimitUsd: 2.01,
        warningPercent: 1,
        enabled: true,
      },
    ],
  });
  const { chat } = createAiGateway([first]);
  // What was set aside for a failed attempt is free again for the next one.
  server.script.push({ status: 500 }, 'x'.repeat(400));
  // The two requests are the one that got status 500 and its retry.
  expect(await requestsDuring(() => chat(question))).toHaveLength(2);
  const refused = () =>
    expect(chat(question)).rejects.toThrow(
      'Cost governance blocked this AI call. This computer would exceed its $2.01 monthly budget.',
    );
  // The budget is checked before anything is handed over, so the refusal leaves no request behind.
  expect(await requestsDuring(refused)).toEqual([]);
});

it('books answers that nobody can use', async () => {
  const calls = () => costQualityService.status().totals.calls;
  const before = calls();
  server.script.push('No questions.', { status: 500 }, 'None', '{"questions":[]}');
  const { clarifyWorkflow } = createAiGateway([{ ...second, providerName: 'CUSTOM' }]);
  await expect(clarifyWorkflow('Report')).rejects.toThrow('did not contain valid JSON');
  // Three requests were made, but the one with status 500 gave no answer to book. "No questions."
  // and "None" count although neither is JSON.
  expect(calls() - before).toBe(2);
  expect(await clarifyWorkflow('Report')).toEqual({ clarification: { questions: [] } });
  expect(calls() - before).toBe(3);
});

it('sends nothing to an agent that the policy denies, and no documents either', async () => {
  const { governancePolicy } = updateSettings({});
  const allowedProviderIds = [second.id];
  updateSettings({
    governancePolicy: { ...governancePolicy, mode: 'enforce', allowedProviderIds },
  });
  const denied = createAiGateway([first]);
  const refused = async () => {
    await expect(denied.chat(question)).rejects.toThrow('Provider blocked by policy');
    await expect(denied.embed(['secret'], 'e')).rejects.toThrow('Provider blocked by policy');
  };
  expect(await requestsDuring(refused)).toEqual([]);
  const answered = () => createAiGateway([first, second]).chat(question);
  // Only the path of the second agent appears: the denied one is passed over without a request,
  // and the chain goes on.
  expect(await requestsDuring(answered)).toEqual(['POST /v1/messages']);
});

it('embeds with the next agent that can', async () => {
  const local = providerAt(server, 'OLLAMA_NATIVE');
  // The Anthropic agent comes first and offers no embeddings, so both vectors come from the Ollama
  // one.
  const { embeddings } = await createAiGateway([second, local]).embed(['a', 'b'], 'e');
  expect(embeddings).toHaveLength(2);
});

it('hangs up as soon as the caller does', async () => {
  const caller = new AbortController();
  server.script.push({ text: ['one', 'two'], ending: 'silence' });
  const { chat } = createAiGateway([first, second], { signal: caller.signal });
  // The first progress message triggers the abort, while the server is still holding the answer
  // open. The second agent must not be asked after that.
  const answer = chat(question, [], () => caller.abort());
  await expect(answer).rejects.toThrow('aborted');
  const cancelledAt = performance.now();
  expect(await server.calls.at(-1)?.ended).toBe('dropped');
  // A call that went on would cost the worker, which drops the connection too, but much later.
  expect(performance.now() - cancelledAt).toBeLessThan(5000);
});
