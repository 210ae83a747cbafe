/*
 * Tests the worker fleet through its public operations, on a temporary database and a fake clock
 * that starts at the same moment for each test. Time moves only when a test advances it, so expiry
 * times and timer ticks can be checked exactly. An event counter shows which operations tell the
 * screens about a change, and stored text is read or written directly where the saved form
 * matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { listAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import { workerFleetService as fleet } from './worker-fleet-service';
import { capabilitiesForWorkflowSnapshot } from './workflow-capabilities';

useTemporaryDatabase();

const START = new Date('2027-03-01T08:00:00.000Z');
const DESKTOP = 'worker-local-desktop';
const POOL = 'worker-pool-local';

let events = 0;
// Subscribed once for the whole run, which is why the count is set back before each test.
eventBus.on(IPC_EVENTS.workerFleetUpdated, () => void events++);

beforeEach(() => {
  vi.useFakeTimers({ now: START });
  events = 0;
});
// The interval is cleared while the fake clock that made it is still in place. Left running, it
// would also keep the next test from starting its own, since the service holds one timer at a
// time.
afterEach(() => {
  fleet.shutdown();
  vi.useRealTimers();
});

/**
 * Without an id this adds a worker. `general` is not listed because the service adds it to the
 * capabilities of every worker.
 */
const worker = (changes: object = {}) => ({
  poolId: POOL,
  name: 'Second',
  capabilities: ['build' as const],
  maxConcurrency: 4,
  enabled: true,
  drain: false,
  ...changes,
});

test('a new fleet is this desktop, which takes three tasks at once', () => {
  expect(fleet.status()).toMatchObject({
    canManage: true,
    pools: [{ id: POOL, name: 'Local execution', availableSlots: 3, onlineWorkerCount: 1 }],
    workers: [{ id: DESKTOP, name: 'This desktop', health: 'online', availableSlots: 3 }],
    leaseDurationSeconds: 45,
  });
  const leases = ['TK1', 'TK2', 'TK3'].map((task) => fleet.acquire(task, ['ai']));
  expect(leases[2]).toMatchObject({
    id: expect.stringMatching(/^WL\d{12}$/),
    workItemId: 'TK3',
    workerId: DESKTOP,
    poolId: POOL,
    requiredCapabilities: ['general', 'ai'],
    state: 'active',
    attempt: 1,
    expiresAt: '2027-03-01T08:00:45.000Z',
  });
  // The three leases fill the desktop, so even work without special needs finds no place.
  expect(fleet.canRun([])).toBe(false);
  expect(fleet.acquire('TK4', [])).toBeNull();
  expect(fleet.status()).toMatchObject({ queuedWithoutCapacity: 1, pools: [{ activeLeases: 3 }] });

  fleet.complete(leases[0]!.id, 'failed', 'x'.repeat(2000));
  // The failed lease freed a slot, and the attempt number goes on from that earlier lease for the
  // same work.
  expect(fleet.acquire('TK1', [])).toMatchObject({ attempt: 2 });
  const status = fleet.status();
  expect(status.queuedWithoutCapacity).toBe(0);
  expect(status.recentLeases).toMatchObject([{ state: 'failed', error: 'x'.repeat(1000) }]);
  // Four grants, one refusal and one completion. `canRun` and `status` publish nothing.
  expect(events).toBe(6);
  expect(listAudit(2)).toMatchObject([
    { action: 'Worker Lease Acquired', actor: 'system', source: 'worker-fleet' },
    { action: 'Worker Lease Failed' },
  ]);
});

// Both leases would end at 45 seconds. The renewal at 40 moves one to 85, and the other is over at
// exactly 45, when its time is reached and not yet passed.
test('a lease lives on renewals, and ends with the application', () => {
  const renewed = fleet.acquire('TK1', [])!;
  const forgotten = fleet.acquire('TK2', [])!;
  vi.advanceTimersByTime(40_000);
  expect(fleet.heartbeat(renewed.id)).toBe(true);
  vi.advanceTimersByTime(5_000);
  expect(fleet.heartbeat(forgotten.id)).toBe(false);
  // Comes too late: the lease stays expired and does not turn into a completed one.
  fleet.complete(forgotten.id, 'completed');
  const { activeLeases, recentLeases, workers } = fleet.status();
  expect(activeLeases.map(({ id }) => id)).toEqual([renewed.id]);
  expect(recentLeases).toMatchObject([
    { state: 'expired', error: 'Lease heartbeat expired; work is eligible for failover.' },
  ]);
  expect(workers[0]).toMatchObject({ health: 'online' });

  // Ends the renewed lease too, although it had 40 seconds left.
  fleet.recover();
  expect(fleet.status().recentLeases[0]).toMatchObject({
    id: renewed.id,
    error: 'Coordinator restarted before the lease completed.',
  });
  events = 0;
  // The timer has run since the first `acquire`, so it ticks at 50, 60 and 70 seconds. A second
  // timer started by `recover` would add to the count.
  vi.advanceTimersByTime(30_000);
  expect(events).toBe(3);
});

test('the least busy worker that offers all it takes gets the work', () => {
  const [, second] = fleet.upsertWorker(worker()).workers;
  expect(second).toMatchObject({ capabilities: ['general', 'build'], mode: 'local' });
  fleet.upsertPool({ id: POOL, name: 'Local', maxConcurrency: 5, enabled: true });
  // The second worker lacks `ai`, so the fourth task goes to the desktop although that is the
  // busier one. The fifth compares 2 of 4 with 2 of 3 and goes to the second worker. The sixth
  // finds the pool full at five, though the second worker has a slot left.
  const takers = [['build'], ['build'], ['build'], ['ai'], ['build'], ['build']].map(
    (needs, task) => fleet.acquire(`TK${task}`, needs)?.workerId,
  );
  // Equal loads go by id, then 1 of 4 is less than 1 of 3, and the pool takes five.
  const [first, other] = [second!.id, DESKTOP].sort();
  expect(takers.slice(0, 2)).toEqual([first, other]);
  expect(takers.slice(2)).toEqual([second!.id, DESKTOP, second!.id, undefined]);

  // Draining is allowed while leases run; it only stops new ones.
  fleet.upsertWorker({ ...second!, drain: true });
  expect(fleet.status().workers[1]).toMatchObject({ health: 'draining', availableSlots: 0 });
});

test('changes that would break running work are refused', () => {
  const { workers, pools } = fleet.status();
  const [desktop] = workers;
  fleet.acquire('TK1', []);
  const busy =
    'Drain the worker and wait for active leases before reducing capacity, moving, or disabling it.';
  // All cases share one state with a single active lease on the desktop. A refusal throws before
  // anything is stored, so the order of the cases does not matter.
  const cases: [change: () => unknown, message: string][] = [
    [() => fleet.upsertWorker({ ...desktop!, maxConcurrency: 2 }), busy],
    [() => fleet.upsertWorker({ ...desktop!, enabled: false }), busy],
    [
      () => fleet.removeWorker(DESKTOP),
      'Drain the worker and wait for active leases before removing it.',
    ],
    [() => fleet.removeWorker('WN0'), 'Worker not found.'],
    [() => fleet.removePool(POOL), 'Move or remove workers before deleting this pool.'],
    [() => fleet.removePool('WP0'), 'Worker pool not found.'],
    [() => fleet.upsertWorker(worker({ poolId: 'WP0' })), 'Select a valid worker pool.'],
    [() => fleet.upsertWorker(worker({ name: ' ' })), 'Worker name is required.'],
    [
      () => fleet.upsertWorker(worker({ maxConcurrency: 33 })),
      'Worker concurrency must be between 1 and 32.',
    ],
    [
      () => fleet.upsertPool({ ...pools[0]!, maxConcurrency: 1.5 }),
      'Pool concurrency must be between 1 and 100.',
    ],
  ];
  for (const [change, message] of cases) expect(change).toThrow(message);
  // More capacity takes nothing from running work, so it passes despite the lease. The known id
  // makes it a change and not a second worker.
  expect(fleet.upsertWorker({ ...desktop!, maxConcurrency: 5 }).workers).toHaveLength(1);

  const { pools: after } = fleet.upsertPool({
    name: ' Night \n shift ',
    maxConcurrency: 1,
    enabled: false,
  });
  expect(after[1]).toMatchObject({ name: 'Night shift', availableSlots: 0 });
  fleet.removePool(after[1]!.id);
  // The newest entry comes first. Changes to pools and workers carry the user, whereas leases are
  // entered under `system`.
  expect(listAudit(3).map(({ action, actor }) => [action, actor])).toEqual(
    ['Worker Pool Removed', 'Worker Pool Created', 'Worker Updated'].map((action) => [
      action,
      'Local user (not signed in)',
    ]),
  );
});

// In turn: text that is not JSON, JSON that is no object, another version, and the right version
// without its lists.
test.each(['{', 'null', '{"version":2,"pools":[],"workers":[],"leases":[]}', '{"version":1}'])(
  'an unreadable fleet is kept aside, and work goes on: %s',
  (stored) => {
    settingsRepo.set('worker.fleet.v1', stored);
    fleet.recover();
    expect(fleet.acquire('TK1', [])).toMatchObject({ workItemId: 'TK1', state: 'active' });
    expect(fleet.upsertWorker(worker()).workers).toHaveLength(2);
    // Still the damaged text, since the operations in between read and wrote the fresh fleet.
    expect(settingsRepo.get('worker.fleet.damaged')).toBe(stored);
  },
);

test('of the leases that have ended the latest 250 are kept', () => {
  for (let task = 0; task < 255; task++) {
    fleet.complete(fleet.acquire(`TK${task}`, [])!.id, 'completed');
  }
  // Ended leases are trimmed when an operation begins, so this call drops the last surplus one.
  // What remains is TK5 to TK254, plus the active lease in front.
  fleet.acquire('TK255', []);
  const { leases } = JSON.parse(settingsRepo.get('worker.fleet.v1')!);
  expect(leases).toHaveLength(251);
  expect(leases.at(-1).workItemId).toBe('TK5');
  expect(fleet.status().recentLeases).toHaveLength(50);
});

// The third text is two objects with a comma between them and so not valid JSON, yet its steps are
// recognised. The needs come in a fixed order and not in that of the text.
test.each([
  [undefined, ['general']],
  ['{"steps":[{"description":"Calls our Webhooks"}]}', ['general', 'network']],
  ['{"type":"RUN_COMMAND"},{"type":"GIT_CLONE"}', ['general', 'git', 'build', 'shell']],
])('the workflow %s needs %j', (snapshot, needs) => {
  expect(capabilitiesForWorkflowSnapshot(snapshot)).toEqual(needs);
});
