/*
 * Grants, renews and ends the leases under which tasks run, and keeps the pools and workers behind
 * them. Most operations take the same path: `sweep` loads the state and ends overdue leases, the
 * rules in `worker-fleet` decide, and a new state object is stored with `save` or, when the
 * screens should hear of it at once, with `change`. Nothing is awaited between reading and
 * writing, so no other operation of this process can slip in between. A timer started by `recover`
 * or `acquire` repeats the sweep until `shutdown`.
 */
import { IPC_EVENTS } from '#shared/channels';
import type {
  FleetLease,
  FleetPool,
  FleetStatus,
  FleetWorker,
} from '#shared/channels/worker-fleet';
import { isRecord } from '#shared/workflow/json-value';

import { currentActor, recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { generateId } from '../core/generate-id';
import { createLogger } from '../core/logger';
import { settingsRepo } from '../database/repos/settings-repo';
import {
  HEARTBEAT_INTERVAL_MS,
  LEASE_DURATION_MS,
  candidates,
  countActive,
  defaultFleet,
  expireLeases,
  fleetStatus,
  normaliseCapabilities,
  refreshHeartbeats,
  trimLeases,
  type FleetState,
} from './worker-fleet';

const STORAGE_KEY = 'worker.fleet.v1';
const DAMAGED_KEY = 'worker.fleet.damaged';
const MAX_POOLS = 25;
const MAX_WORKERS = 100;
const MAX_POOL_CONCURRENCY = 100;
const MAX_WORKER_CONCURRENCY = 32;
const MAX_NAME_LENGTH = 100;
const MAX_ERROR_LENGTH = 1000;

const logger = createLogger('worker-fleet');
const SOURCE = 'worker-fleet';

/** Without an id, or with one that is not there, it adds a record. */
type Change<Item, Fields extends keyof Item> = Pick<Item, Fields> & { readonly id?: string };
type PoolInput = Change<FleetPool, 'name' | 'maxConcurrency' | 'enabled'>;
type WorkerInput = Change<
  FleetWorker,
  'poolId' | 'name' | 'capabilities' | 'maxConcurrency' | 'enabled' | 'drain'
>;

/**
 * One timer at most; undefined means that none is running.
 */
let timer: NodeJS.Timeout | undefined;

/**
 * Decides whether a task may start now, and on whose account. Its whole state is one setting, read
 * afresh by every operation. A damaged one is kept aside, and the fleet begins anew.
 */
export const workerFleetService = {
  /** Ends the leases of the last run. Call it once at start, before interrupted work goes on. */
  recover(): void {
    const now = timestamp();
    const error = 'Coordinator restarted before the lease completed.';
    // Without a test for overdue ones, `expireLeases` ends all active leases, even those with time
    // left. It works on `load` and not on `sweep`, which would first end the overdue ones with the
    // message about heartbeats.
    save(refreshHeartbeats(expireLeases(load(), now, error), now));
    startTimer();
  },

  status(): FleetStatus {
    return fleetStatus(sweep(), timestamp());
  },

  /** Whether `acquire` would grant a lease now. */
  canRun(requiredCapabilities: readonly string[]): boolean {
    // Reserves nothing, so a later `acquire` can still return null.
    return candidates(sweep(), normaliseCapabilities(requiredCapabilities)).length > 0;
  },

  /** A lease for the work, or null when no worker can take it now. Renew it every 10 seconds. */
  acquire(workItemId: string, requiredCapabilities: readonly string[]): FleetLease | null {
    const state = sweep();
    const capabilities = normaliseCapabilities(requiredCapabilities);
    // Candidates come with the best choice first: the least busy worker, and among equals the one
    // whose id sorts first.
    const [worker] = candidates(state, capabilities);
    if (!worker) {
      // Counts refusals since the last grant and not separate tasks: one that asks twice counts
      // twice.
      change({ ...state, queuedWithoutCapacity: state.queuedWithoutCapacity + 1 });
      return null;
    }
    const now = timestamp();
    // The attempt is one more than the highest among the leases still kept for this work: after
    // attempt 1 comes 2. The 0 in `Math.max` covers work without any, which would otherwise give
    // minus infinity. Leases that have been trimmed away no longer count.
    const earlier = state.leases.filter((lease) => lease.workItemId === workItemId);
    const lease: FleetLease = {
      id: generateId('WL'),
      workItemId,
      workerId: worker.id,
      poolId: worker.poolId,
      requiredCapabilities: capabilities,
      state: 'active',
      attempt: Math.max(0, ...earlier.map(({ attempt }) => attempt)) + 1,
      acquiredAt: now,
      heartbeatAt: now,
      expiresAt: timestamp(LEASE_DURATION_MS),
      completedAt: null,
      error: null,
    };
    // Goes in front, so the list runs from newest to oldest; `put` later replaces a lease in its
    // place and keeps that order.
    change({ ...state, leases: [lease, ...state.leases], queuedWithoutCapacity: 0 });
    startTimer();
    const { id: leaseId, workerId, poolId, attempt } = lease;
    const newValue = { leaseId, workItemId, workerId, poolId, capabilities, attempt };
    recordAudit({ action: 'Worker Lease Acquired', newValue, source: SOURCE });
    return lease;
  },

  /** Renews a lease. False when it is over, and somebody else may have the work. */
  heartbeat(leaseId: string): boolean {
    const state = sweep();
    const lease = activeLease(state, leaseId);
    if (!lease) return false;
    const now = timestamp();
    // The new expiry counts from now and not from the old one: a lease renewed after 40 seconds
    // ends at 85, not at 90.
    const renewed = { ...lease, heartbeatAt: now, expiresAt: timestamp(LEASE_DURATION_MS) };
    const worker = state.workers.find(({ id }) => id === lease.workerId);
    // Saved without an event, since renewals are frequent; the screens catch up at the next tick
    // of the timer.
    save({
      ...state,
      leases: put(state.leases, renewed),
      workers: worker ? put(state.workers, { ...worker, lastHeartbeatAt: now }) : state.workers,
    });
    return true;
  },

  /** Gives a lease back. One that is over already stays as it is. */
  complete(leaseId: string, outcome: 'completed' | 'failed', error?: string | null): void {
    const state = sweep();
    const lease = activeLease(state, leaseId);
    // Work that reports back after its lease expired must not overwrite that outcome, nor touch a
    // newer lease that the same work may have by now.
    if (!lease) return;
    const ended = {
      ...lease,
      state: outcome,
      completedAt: timestamp(),
      error: error?.slice(0, MAX_ERROR_LENGTH) ?? null,
    };
    change({ ...state, leases: put(state.leases, ended) });
    const { workItemId, workerId } = lease;
    recordAudit({
      action: outcome === 'completed' ? 'Worker Lease Completed' : 'Worker Lease Failed',
      newValue: { leaseId, workItemId, workerId, error: ended.error },
      source: SOURCE,
    });
  },

  upsertPool(input: PoolInput): FleetStatus {
    const state = sweep();
    const existing = state.pools.find(({ id }) => id === input.id);
    // The limit holds for additions only, so a full fleet can still change its pools.
    if (!existing && state.pools.length >= MAX_POOLS) {
      throw new Error(`A fleet supports up to ${MAX_POOLS} concurrency pools.`);
    }
    const now = timestamp();
    // `cleanName` and `checkConcurrency` throw while the record is being built, so bad input
    // leaves the stored state as it was.
    const pool: FleetPool = {
      id: existing?.id ?? generateId('WP'),
      name: cleanName('Pool', input.name),
      maxConcurrency: checkConcurrency('Pool', input.maxConcurrency, MAX_POOL_CONCURRENCY),
      enabled: input.enabled,
      createdAt: existing?.createdAt ?? now,
      updatedAt: now,
    };
    // Unlike a worker, a pool may shrink or be disabled while leases run: they go on, and the new
    // values count for the next grant.
    change({ ...state, pools: put(state.pools, pool) });
    audit(existing ? 'Worker Pool Updated' : 'Worker Pool Created', { newValue: pool });
    return this.status();
  },

  removePool(id: string): FleetStatus {
    const state = sweep();
    // An unknown id passes this check and the next, and is reported by the lookup after them.
    if (state.workers.some(({ poolId }) => poolId === id)) {
      throw new Error('Move or remove workers before deleting this pool.');
    }
    if (countActive(state, { poolId: id }) > 0) {
      throw new Error('A pool with active leases cannot be removed.');
    }
    const pool = state.pools.find((one) => one.id === id);
    if (!pool) throw new Error('Worker pool not found.');
    change({ ...state, pools: state.pools.filter((one) => one !== pool) });
    audit('Worker Pool Removed', { oldValue: pool });
    return this.status();
  },

  upsertWorker(input: WorkerInput): FleetStatus {
    const state = sweep();
    if (!state.pools.some(({ id }) => id === input.poolId)) {
      throw new Error('Select a valid worker pool.');
    }
    const existing = state.workers.find(({ id }) => id === input.id);
    if (!existing && state.workers.length >= MAX_WORKERS) {
      throw new Error(`A fleet supports up to ${MAX_WORKERS} workers.`);
    }
    // Matters only with active leases. Going from 3 to 2 is refused even if one slot is in use,
    // while 3 to 5 passes, as do draining and a change of capabilities.
    if (existing && takesAway(existing, input) && countActive(state, { workerId: existing.id })) {
      throw new Error(
        'Drain the worker and wait for active leases before reducing capacity, moving, or disabling it.',
      );
    }
    const now = timestamp();
    const worker: FleetWorker = {
      id: existing?.id ?? generateId('WN'),
      poolId: input.poolId,
      name: cleanName('Worker', input.name),
      mode: 'local',
      capabilities: normaliseCapabilities(input.capabilities),
      maxConcurrency: checkConcurrency('Worker', input.maxConcurrency, MAX_WORKER_CONCURRENCY),
      enabled: input.enabled,
      drain: input.drain,
      lastHeartbeatAt: now,
      createdAt: existing?.createdAt ?? now,
      updatedAt: now,
    };
    change({ ...state, workers: put(state.workers, worker) });
    // The heartbeat moves on by itself and is no part of what the user changed, so the audit
    // leaves it out.
    const { lastHeartbeatAt: _, ...newValue } = worker;
    audit(existing ? 'Worker Updated' : 'Worker Registered', { newValue });
    return this.status();
  },

  removeWorker(id: string): FleetStatus {
    const state = sweep();
    const worker = state.workers.find((one) => one.id === id);
    if (!worker) throw new Error('Worker not found.');
    if (countActive(state, { workerId: id }) > 0) {
      throw new Error('Drain the worker and wait for active leases before removing it.');
    }
    change({ ...state, workers: state.workers.filter((one) => one !== worker) });
    audit('Worker Removed', { oldValue: worker });
    return this.status();
  },

  shutdown(): void {
    clearInterval(timer);
    // Cleared so that `startTimer` can start a new one later.
    timer = undefined;
  },
};

function load(): FleetState {
  const stored = settingsRepo.get(STORAGE_KEY);
  const state = stored === undefined ? undefined : parseState(stored);
  if (state) return state;
  // Nothing stored is simply a first start; only text that cannot be used is logged, kept aside
  // and audited.
  if (stored !== undefined) {
    logger.error('The worker fleet could not be read and begins anew', { keptAs: DAMAGED_KEY });
    // Has to be written before the fresh fleet is saved over the only copy. A later damaged state
    // replaces this one.
    settingsRepo.set(DAMAGED_KEY, stored);
  }
  const fresh = defaultFleet(timestamp());
  save(fresh);
  if (stored !== undefined) audit('Worker Fleet Reset', { newValue: { keptAs: DAMAGED_KEY } });
  return fresh;
}

function parseState(stored: string): FleetState | undefined {
  // Covers more than bad syntax: stored `null` parses, but reading `pools` from it throws and ends
  // in the same undefined. The check stops at the version and at lists made of records; it does
  // not look at the fields inside them.
  try {
    const state = JSON.parse(stored);
    const lists = [state.pools, state.workers, state.leases];
    const areRecords = lists.every((list) => Array.isArray(list) && list.every(isRecord));
    return state.version === 1 && areRecords ? state : undefined;
  } catch {
    return undefined;
  }
}

function save(state: FleetState): void {
  settingsRepo.set(STORAGE_KEY, JSON.stringify(state));
}

/** Stores a change and has the screens show it. */
function change(state: FleetState): void {
  save(state);
  publish();
}

function publish(): void {
  eventBus.publish(IPC_EVENTS.workerFleetUpdated, { at: timestamp() });
}

/** The state of this moment: every operation begins with it. */
function sweep(): FleetState {
  const stored = load();
  const now = timestamp();
  const error = 'Lease heartbeat expired; work is eligible for failover.';
  // Both are ISO texts in UTC with the same length, so comparing them as text compares the times.
  // A lease is over at the very moment it expires.
  const isOverdue = ({ expiresAt }: FleetLease) => expiresAt <= now;
  const state = expireLeases(refreshHeartbeats(stored, now), now, error, isOverdue);
  const trimmed = { ...state, leases: trimLeases(state.leases) };
  // Compares objects and not contents: it writes only if a helper returned a new state. Trimming
  // alone causes no write; the shorter list is stored with the next change.
  if (state !== stored) save(trimmed);
  return trimmed;
}

function startTimer(): void {
  // Does nothing while a timer runs, so each `acquire` may call it. An error is caught here
  // because it would otherwise go unhandled in the timer, and the next tick tries again. `unref`
  // keeps the timer from holding the process open.
  timer ??= setInterval(() => {
    try {
      sweep();
      publish();
    } catch (error) {
      logger.error('The worker fleet could not be looked after', { error });
    }
  }, HEARTBEAT_INTERVAL_MS).unref();
}

function audit(action: string, values: { oldValue?: unknown; newValue?: unknown }): void {
  // Names the current user as actor, which the entries for leases leave out.
  recordAudit({ action, actor: currentActor(), source: SOURCE, ...values });
}

/**
 * A lease that has ended is treated like one that never existed, which makes late calls to
 * `heartbeat` and `complete` harmless.
 */
const activeLease = ({ leases }: FleetState, leaseId: string): FleetLease | undefined =>
  leases.find(({ id, state }) => id === leaseId && state === 'active');

/** The records with this one in the place of its older version, or at the end. */
function put<Item extends { readonly id: string }>(records: readonly Item[], record: Item): Item[] {
  return records.some(({ id }) => id === record.id)
    ? records.map((one) => (one.id === record.id ? record : one))
    : [...records, record];
}

function takesAway(worker: FleetWorker, input: WorkerInput): boolean {
  return (
    !input.enabled || input.poolId !== worker.poolId || input.maxConcurrency < worker.maxConcurrency
  );
}

function cleanName(what: 'Pool' | 'Worker', name: string): string {
  // Line breaks and runs of spaces become one space, so ' Night \n shift ' is stored as 'Night
  // shift'. A name that is too long is cut, not refused.
  const clean = name.replace(/\s+/g, ' ').trim();
  if (!clean) throw new Error(`${what} name is required.`);
  return clean.slice(0, MAX_NAME_LENGTH);
}

function checkConcurrency(what: 'Pool' | 'Worker', value: number, max: number): number {
  // `isInteger` also turns away 1.5, NaN, infinity and numbers that come as text.
  if (Number.isInteger(value) && value >= 1 && value <= max) return value;
  throw new Error(`${what} concurrency must be between 1 and ${max}.`);
}

/**
 * With 45,000 at 08:00:00 this gives 08:00:45.000Z. The fixed form is what lets `sweep` compare
 * times as text.
 */
const timestamp = (msFromNow = 0): string => new Date(Date.now() + msFromNow).toISOString();
