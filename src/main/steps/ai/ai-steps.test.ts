/*
 * Runs AI steps through the handlers that getStepHandler finds, with workerPool.call mocked so
 * that a function of the request's text decides what a model says. A test sets answer first and
 * then calls run, which executes one step against a sample context and gives back its results. The
 * rate limit state is shared between runs, so it is cleared after each test, and once in the
 * middle of one.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';
import type { StepContext } from '#shared/workflow/step-context';

import { providerAt } from '../../../../tests/peers/model-server/provider';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { clearRateLimitState } from '../../providers/gateway/provider-throttle';
import { workerPool } from '../../workers/worker-pool';
import { getStepHandler } from '../handlers';
import { sampleContext } from '../../step-kit/step-context.fixture';

const folder = useTemporaryDatabase();

const provider = (id: string) => providerAt({ baseUrls: {} }, 'OPENAI_COMPATIBLE', { id });

/** What the model answers to the text that it was sent. An error is a failure of its provider. */
let answer: (asked: string) => string | JsonRecord | Error;

beforeEach(() => {
  // Errors that answer returns are thrown here, inside the async mock, so a step meets them as a
  // rejected call. A string is wrapped as the text of a reply, while a record is spread as it is,
  // for steps that expect fields such as edits.
  vi.spyOn(workerPool, 'call').mockImplementation(async (_worker, _op, payload) => {
    const { messages, taskDescription }: JsonRecord = Object(payload);
    // JSON.stringify gives undefined for a payload without messages, and then the task description
    // is what was asked.
    const asked = JSON.stringify(messages) ?? String(taskDescription);
    const reply = answer(asked);
    if (reply instanceof Error) throw reply;
    return { ...(typeof reply === 'string' ? { text: reply } : reply), __usage: {} };
  });
});
// A 429 in one test would otherwise still count against provider "a" in the next one.
afterEach(() => {
  clearRateLimitState();
  vi.restoreAllMocks();
});

/**
 * The default context is built anew for each call. A test that looks at the results or the log
 * after a rejection has to pass its own, since run then returns nothing.
 */
async function run(
  type: StepType,
  inputs: JsonRecord,
  context = sampleContext({}, {}, { providers: [provider('a')] }),
) {
  const handler = await getStepHandler(type);
  await handler.execute(sampleStep('step', type, inputs), context);
  return context.bag.results;
}

const REFUSED = new Error('OPENAI error 401: bad key');
const LIMITED = new Error('OPENAI error 429: slow down (retry-after: 30s)');

const routes = 'support: technical questions\nbilling: invoices';

// The route is found despite code marks, fences, emphasis, a different case or an explanation
// after a colon. "not support: it fails" does not count as support, because the part before the
// colon is no route, so the fallback "billing" is taken. A fallback is matched without regard to
// case too: "SUPPORT" gives "support".
it.each<[reply: string | Error, inputs: JsonRecord, result: unknown]>([
  ['`Billing`.', {}, 'billing'],
  ['```\nsupport\n```', {}, 'support'],
  ['**support**.', {}, 'support'],
  ['_support_: it fails', {}, 'support'],
  ['billing: it is about an invoice', {}, 'billing'],
  ['not support: it fails', { onFailure: 'fallback', fallbackRoute: 'billing' }, 'billing'],
  ['refunds', { onFailure: 'fallback', fallbackRoute: 'SUPPORT' }, 'support'],
  [REFUSED, { onFailure: 'fallback', fallbackRoute: 'support' }, 'support'],
])('routes by the answer %j', async (reply, inputs, result) => {
  answer = () => reply;
  expect((await run('AGENT_ROUTER', { routes, ...inputs })).route).toBe(result);
});

it('names the routes that there are when the model invents one', async () => {
  answer = () => 'refunds';
  await expect(run('AGENT_ROUTER', { routes })).rejects.toThrow(
    'AI Router classification failed: AI returned unsupported route "refunds". Expected exactly one of: support, billing.',
  );
  // A rate limit passes through even where a fallback route is set, unlike the 401 above, which
  // ends in the fallback.
  answer = () => LIMITED;
  const mayFallBack = { routes, onFailure: 'fallback', fallbackRoute: 'support' };
  await expect(run('AGENT_ROUTER', mayFallBack)).rejects.toMatchObject({ name: 'RateLimitError' });
});

// The path leads out of the workspace, so the write fails after the model has answered. The answer
// must already be in the results by then, without its fences.
it('keeps an answer that cannot be written outside of the workspace', async () => {
  answer = () => '```json\n{"a":1}\n```';
  const context = sampleContext({}, {}, { workspaceDir: folder, providers: [provider('a')] });
  const inputs = { prompt: 'Go', stripCodeFences: 'yes', outputPath: '../out.json' };
  await expect(run('AI_TRANSFORM', inputs, context)).rejects.toThrow(
    'AI output could not be written to "../out.json"',
  );
  expect(context.bag.results.aiResult).toBe('{"a":1}');
});

it('sends no sub-task twice, and none is lost to a rate limit', async () => {
  const asked: string[] = [];
  // The replies are used up in order over both runs: "one" succeeds and "two" hits the rate limit,
  // which ends the first run. The second run starts at "two", which is refused, and goes on to
  // "three".
  const replies: (Error | JsonRecord)[] = [
    { summary: 'One', edits: [{ path: 'one.txt', action: 'create', contents: '1' }] },
    LIMITED,
    REFUSED,
    { edits: [{ path: 'one.txt', action: 'modify' }] },
  ];
  answer = (description) => {
    asked.push(description.trim());
    return replies.shift() ?? {};
  };
  const generatedTasks = ['one', 'two', 'three'].map((title) => ({ id: title, title }));
  const passFailure = vi.fn();
  const more: Partial<StepContext> = {
    workspaceDir: folder,
    providers: [provider('a')],
    passFailure,
  };
  // The count starts at 4 and the file created for "one" makes it 5. It stays 5 after the second
  // run, as "three" brings an edit without contents.
  const context = sampleContext({ totalEdits: 4 }, { generatedTasks }, more);
  await expect(run('TASK_EXECUTION', {}, context)).rejects.toMatchObject({
    name: 'RateLimitError',
  });
  // Without this the limit from the first run would still be in force for provider "a" when the
  // same context runs again.
  clearRateLimitState();
  expect(await run('TASK_EXECUTION', {}, context)).toEqual({ totalEdits: 5 });
  // "one" is asked once although the step ran twice, and "two" is asked again because the rate
  // limit kept it from being done.
  expect(asked).toEqual(['one', 'two', 'two', 'three']);
  expect(context.lines.slice(-4)).toEqual([
    'warn: Skipped file edit "one.txt": the model gave no contents for it.',
    'info: No edits produced for "three".',
    'info: Task execution complete — 2/3 sub-task(s) executed, 1 skipped (0 total file change(s)).',
    expect.stringMatching(/^warn: Not carried out: "two" \(.*bad key\)$/),
  ]);
  // Whoever is told that the task has ended hears of it.
  expect(passFailure.mock.calls).toEqual([['two', expect.any(Error)]]);
});

// Refused sub-tasks are not marked as done, so the second run on the same context carries out
// both. An empty list of edits still counts as executed.
it('fails when no sub-task could be carried out, and tries all of them again', async () => {
  const generatedTasks = ['one', 'two'].map((title) => ({ id: title, title }));
  const more = { workspaceDir: folder, providers: [provider('a')] };
  const context = sampleContext({}, { generatedTasks }, more);
  answer = () => REFUSED;
  await expect(run('TASK_EXECUTION', {}, context)).rejects.toThrow(
    /^None of the 2 sub-task\(s\) could be carried out\. .*bad key/,
  );
  answer = () => ({ edits: [] });
  await run('TASK_EXECUTION', {}, context);
  expect(context.lines.at(-1)).toContain('2/2 sub-task(s) executed');
});

it.each(['AI_PROMPT_ANALYSIS', 'IMPLEMENTATION_PLAN'] as const)(
  '%s plans with the files at hand, and fails without an answer',
  async (type) => {
    writeFileSync(join(folder, 'price.js'), '');
    let told = '';
    // This replaces the mock of beforeEach. One blank reply serves both steps, as each reads only
    // its own field, and the single space shows that whitespace is treated as empty.
    vi.mocked(workerPool.call).mockImplementation(async (worker, _op, payload) => {
      // Calls to other workers pass through the same mock and must not overwrite what the model
      // was told.
      if (worker === 'ai') told = Object(payload).context;
      return { analysis: ' ', plan: ' ', __usage: {} };
    });
    const context = sampleContext({}, {}, { workspaceDir: folder, providers: [provider('a')] });
    await expect(run(type, {}, context)).rejects.toThrow('an empty response');
    expect(told).toMatch(/No repository indexed\.[^]*# Files\n[^]*price\.js/);
  },
);

const agents = ['Ann', 'Bob', 'Cid', 'Dot'].map((name) => `${name}: Look`).join('\n');

it('lets a swarm go on without the agents that fail, unless it must not', async () => {
  answer = (asked) => {
    if (asked.includes('coordinator')) return 'All in all';
    return asked.includes('You are Bob') ? REFUSED : 'Found it';
  };
  // map also hands over the index, which provider ignores since it takes the id alone.
  const providers = ['a', 'b', 'c'].map(provider);
  const swarm = () => sampleContext({}, {}, { providers });
  const results = await run('SWARM_ORCHESTRATION', { agents, maxConcurrency: '10' }, swarm());
  expect(results.swarmSummary).toBe('All in all');
  // Ten agents at once are allowed, but there are only four, so the effective concurrency is 4.
  // Three providers are dealt out in turn, and the fourth agent gets "a" again. Bob's failure is
  // counted without ending the swarm.
  expect(results.swarm).toMatchObject({ succeeded: 3, failed: 1, effectiveConcurrency: 4 });
  expect(results.swarmAgents).toMatchObject(
    ['a', 'b', 'c', 'a'].map((providerId) => ({ providerId })),
  );

  const strict = swarm();
  const inputs = { agents, mode: 'sequential', continueOnAgentFailure: 'false' };
  await expect(run('SWARM_ORCHESTRATION', inputs, strict)).rejects.toThrow(
    'Swarm stopped after 1 agent failure(s): ',
  );
  // Ann's result and Bob's failure are kept although the step throws. Cid and Dot were never
  // started.
  expect(strict.bag.results.swarmAgents).toHaveLength(2);
});

it('gives back the text of a team whose last one finishes it, as it stands', async () => {
  answer = (asked) => (asked.includes('You are Dot') ? 'Dear Ann' : 'Notes');
  const context = () => sampleContext({}, {}, { providers: [provider('a')] });
  const inputs = { agents, mode: 'sequential', synthesize: 'last' };
  const results = await run('SWARM_ORCHESTRATION', inputs, context());
  expect(results.swarmSummary).toBe('Dear Ann');
  // The other three succeed here, yet the step fails, because the text it should give back is the
  // one that is missing.
  answer = (asked) => (asked.includes('You are Dot') ? REFUSED : 'Notes');
  await expect(run('SWARM_ORCHESTRATION', inputs, context())).rejects.toThrow('the text of Dot');
});
