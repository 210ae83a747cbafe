/*
 * Drives the shared request service under fake timers whose clock starts at 0, and listens on the
 * event bus as a screen would. `shown` collects the published requests in order, while `events`
 * records when one is resolved. The helpers ask in scope T1 and answer whichever request was shown
 * last. The service is a single object for the whole module, so a request left open by one test
 * would hold up the next one in its scope; the cleanup after each test ends what is left.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { AgentQuestion, AgentRequest } from '#shared/agent/requests';
import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../../core/event-bus';
import { agentRequestService, resolveApprovalGate } from './agent-request-service';

// Hands the default back unchanged, so the expiry times expected below follow from the service's
// own 20 minutes for a question.
vi.mock(import('../../records/remote-approval-window'), () => ({
  effectiveDefaultTimeoutMs: (ms) => ms,
}));

const asker = { scopeId: 'T1', surface: 'workflow', context: 'A task' } as const;
let shown: AgentRequest[];
let events: string[];
let stopListening: (() => void)[];

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  shown = [];
  events = [];
  stopListening = [
    eventBus.on(IPC_EVENTS.agentRequest, ({ payload }) => void shown.push(payload)),
    eventBus.on(IPC_EVENTS.agentRequestResolved, () => void events.push('resolved')),
  ];
});

// Listening stops first, so that requests ended by the cleanup don't reach the lists. The timers
// must run while they are still fake: a timeout set on the fake clock would not fire after the
// switch to real timers.
afterEach(async () => {
  stopListening.forEach((stop) => stop());
  await vi.runAllTimersAsync();
  vi.useRealTimers();
});

/**
 * Moves the clock by nothing but lets waiting promise callbacks run. A request is published only
 * after its turn has been awaited, so it is not yet in `shown` right after the call.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);
const ask = (question: string, more = {}) =>
  agentRequestService.askQuestion({ ...asker, question, ...more });
const answerShown = (answer = {}) =>
  agentRequestService.answer({ requestId: shown.at(-1)?.id ?? '', ...answer });

test('shows one request of a scope at a time, and counts its time from then on', async () => {
  const first = ask('One?');
  const second = ask('Two?');
  const elsewhere = ask('Three?', { scopeId: 'T2' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(agentRequestService.pending('T1')).toHaveLength(1);
  // One? and Three? are open, each in its own scope. Two? still waits for its turn and is not
  // counted.
  expect(agentRequestService.pending()).toHaveLength(2);

  agentRequestService.answer({ requestId: shown[0]?.id ?? '', text: ' yes ' });
  expect(await first).toEqual({ status: 'answered', choices: [], text: 'yes' });
  await settled();
  // Two? appears after one minute, when One? is answered, so its 20 minutes end at minute 21 and
  // not at minute 20.
  expect(shown.at(-1)).toMatchObject({
    question: 'Two?',
    createdAt: new Date(60_000).toISOString(),
    expiresAt: new Date(21 * 60_000).toISOString(),
  });
  // The clock goes from minute 1 to minute 21. Three? was shown at 0 and ran out at minute 20,
  // Two? runs out exactly now.
  await vi.advanceTimersByTimeAsync(20 * 60_000);
  expect([await second, await elsewhere]).toMatchObject([
    { status: 'timeout' },
    { status: 'timeout' },
  ]);
});

test('cancels with the run: a request that waits for its turn is never shown', async () => {
  const run = new AbortController();
  const first = ask('One?', { signal: run.signal });
  const second = ask('Two?', { signal: run.signal });
  const other = ask('Three?');
  await settled();
  run.abort();
  // Each is cancelled at another point: One? while it is shown, Two? while it queues, and Four?
  // because its signal has fired before it is asked.
  expect([await first, await second, await ask('Four?', { signal: run.signal })]).toMatchObject([
    { status: 'cancelled' },
    { status: 'cancelled' },
    { status: 'cancelled' },
  ]);
  await settled();
  expect(shown).toMatchObject([{ question: 'One?' }, { question: 'Three?' }]);
  answerShown({ skipped: true });
  expect(await other).toMatchObject({ status: 'skipped' });
});

test('takes one answer, and tells the screens before the agent goes on', async () => {
  // A timeout of 0 is not replaced by the default, because only a missing value is. No timer is
  // set, and the request is still open after the 24 hours below.
  const approval = agentRequestService
    .requestApproval({ ...asker, action: 'write_file', description: 'writing', timeoutMs: 0 })
    .finally(() => events.push('goes on'));
  await vi.advanceTimersByTimeAsync(24 * 3_600_000);
  expect(shown[0]).toMatchObject({ kind: 'approval', expiresAt: null });
  // The calls run from left to right and both name the same request. The first removes it, so the
  // second finds nothing to end.
  expect([answerShown({ decision: 'approve_similar' }), answerShown()]).toEqual([true, false]);
  expect(await approval).toBe('approve_similar');
  expect(events).toEqual(['resolved', 'goes on']);
});

test('answers the approval of a scope, and no question', async () => {
  const question = ask('One?');
  await settled();
  resolveApprovalGate('T1', true);
  expect(agentRequestService.pending('T1')).toHaveLength(1);
  // The question has to end first: it holds the turn of T1, and the approval below would not be
  // shown before that.
  answerShown({ skipped: true });
  await question;

  const approval = agentRequestService.requestApproval({
    ...asker,
    action: 'run_command',
    description: 'running',
  });
  await settled();
  resolveApprovalGate('T1', false);
  expect(await approval).toBe('reject');
});

// Ids count the places in the list as asked, before blank labels are dropped, so No stays
// option-3. A single option switches multiple choice off, and without options free text is on even
// if it was refused.
test.each<[asked: object, shown: Partial<AgentQuestion>]>([
  [
    { options: [' Yes ', '', 'No'], multiSelect: true },
    {
      options: [
        { id: 'option-1', label: 'Yes' },
        { id: 'option-3', label: 'No' },
      ],
      multiSelect: true,
    },
  ],
  [
    { options: ['Only'], multiSelect: true, allowFreeText: false },
    { multiSelect: false, allowFreeText: false },
  ],
  [{ allowFreeText: false }, { options: [], allowFreeText: true }],
])('offers the answers of %j', async (asked, expected) => {
  const outcome = ask('Which?', asked);
  await settled();
  expect(shown.at(-1)).toMatchObject(expected);
  answerShown({ choices: ['option-1', 'unknown'] });
  // The unknown id disappears because the outcome is filtered from the offered options. The second
  // row expects no particular options, so it also takes the branch with option-1.
  expect((await outcome).choices.map(({ id }) => id)).toEqual(
    expected.options?.length === 0 ? [] : ['option-1'],
  );
});
