/*
 * Works out the fleet's next state, and what is shown of it, from a stored state and a time that
 * the caller passes in. Nothing is changed in place: each step gives back a new state, or the very
 * same object when there was nothing to do, so a caller can compare the two to see whether
 * anything changed. How busy a worker or pool is gets counted from the active leases whenever it
 * is needed, so no stored counter can drift away from them. Choosing a worker and reporting the
 * status both rest on that count.
 */
import {
  WORKER_CAPABILITIES,
  type FleetLease,
  type FleetPool,
  type FleetStatus,
  type FleetWorker,
  type WorkerCapability,
} from '#shared/channels/worker-fleet';
import { CONCURRENCY } from '#shared/engine-defaults';

// The rules of the fleet. They take a state and return the next one.

/** What is stored of the fleet. */
export interface FleetState {
  readonly version: 1;
  readonly pools: readonly FleetPool[];
  readonly workers: readonly FleetWorker[];
  /** The newest first. */
  readonly leases: readonly FleetLease[];
  /** Requests since the last lease that no worker could take. */
  readonly queuedWithoutCapacity: number;
}

export const LEASE_DURATION_MS = 45_000;
export const HEARTBEAT_INTERVAL_MS = 10_000;
/**
 * Three heartbeat intervals, so a late refresh or two does not make a worker look offline.
 */
const OFFLINE_AFTER_MS = 30_000;
const MAX_RECENT_LEASES = 250;
const RECENT_LEASES_SHOWN = 50;

/** One pool with this desktop in it, which takes as many tasks as run at once. */
export function defaultFleet(now: string): FleetState {
  // Pool and desktop share one limit, so neither holds the other back.
  const size = { maxConcurrency: CONCURRENCY.maxConcurrentTasks, enabled: true };
  const stamps = { createdAt: now, updatedAt: now };
  const pool = { id: 'worker-pool-local', name: 'Local execution', ...size, ...stamps };
  const desktop: FleetWorker = {
    id: 'worker-local-desktop',
    poolId: pool.id,
    name: 'This desktop',
    mode: 'local',
    capabilities: WORKER_CAPABILITIES,
    ...size,
    drain: false,
    lastHeartbeatAt: now,
    ...stamps,
  };
  return { version: 1, pools: [pool], workers: [desktop], leases: [], queuedWithoutCapacity: 0 };
}

/** The known ones, each once, with "general" always among them. */
export function normaliseCapabilities(capabilities: readonly string[]): WorkerCapability[] {
  // Matching against the known names drops unknown ones and narrows the type without a cast; the
  // set drops repeats. From "git", "x", "git" only "git" is left, and the result is "general",
  // "git".
  const known = new Set(
    capabilities.flatMap((name) => WORKER_CAPABILITIES.filter((known) => known === name)),
  );
  return known.has('general') ? [...known] : ['general', ...known];
}

/** An enabled worker is this application itself, which lives as long as it looks after the fleet. */
export function refreshHeartbeats(state: FleetState, now: string): FleetState {
  // A disabled worker is never due, so its last heartbeat stays as it was.
  const isDue = ({ enabled, lastHeartbeatAt }: FleetWorker) =>
    enabled && msBetween(lastHeartbeatAt, now) >= HEARTBEAT_INTERVAL_MS;
  if (!state.workers.some(isDue)) return state;
  const workers = state.workers.map((worker) =>
    isDue(worker) ? { ...worker, lastHeartbeatAt: now } : worker,
  );
  return { ...state, workers };
}

/** Ends the active leases that `isOver` names. */
export function expireLeases(
  state: FleetState,
  now: string,
  error: string,
  isOver: (lease: FleetLease) => boolean = () => true,
): FleetState {
  // Leases that have ended are left out whatever `isOver` says, so their own end time and error
  // survive. Without `isOver`, all active leases expire.
  const isExpired = (lease: FleetLease) => isActive(lease) && isOver(lease);
  if (!state.leases.some(isExpired)) return state;
  const leases = state.leases.map((lease) =>
    isExpired(lease) ? { ...lease, state: 'expired' as const, completedAt: now, error } : lease,
  );
  return { ...state, leases };
}

/** Active leases first, and of those that have ended only the latest. */
export function trimLeases(leases: readonly FleetLease[]): FleetLease[] {
  // Relies on the stored order, newest first: the slice then cuts off the oldest. Active leases
  // are kept however many there are.
  const ended = leases.filter((lease) => !isActive(lease));
  return [...leases.filter(isActive), ...ended.slice(0, MAX_RECENT_LEASES)];
}

/** The workers that can take this work now, the least busy first. */
export function candidates(
  state: FleetState,
  required: readonly WorkerCapability[],
): FleetWorker[] {
  // A share rather than a count, so that workers of different sizes compare: 1 of 4 (0.25) comes
  // before 1 of 2 (0.5). With a limit of 0 the division gives NaN or Infinity, neither is below 1,
  // and the worker is passed over.
  const utilisation = ({ id, maxConcurrency }: FleetWorker) =>
    countActive(state, { workerId: id }) / maxConcurrency;
  // `filter` makes a new array, so sorting leaves the state alone. Equal shares are ordered by id,
  // which keeps the choice the same from call to call.
  return state.workers
    .filter((worker) => {
      const pool = state.pools.find(({ id }) => id === worker.poolId);
      // Both limits must have room: a worker with free slots is still refused when the other
      // workers have filled its pool. A worker whose pool does not exist drops out at the first
      // condition.
      return (
        pool?.enabled &&
        worker.enabled &&
        !worker.drain &&
        required.every((capability) => worker.capabilities.includes(capability)) &&
        utilisation(worker) < 1 &&
        countActive(state, { poolId: pool.id }) < pool.maxConcurrency
      );
    })
    .sort((a, b) => utilisation(a) - utilisation(b) || (a.id < b.id ? -1 : 1));
}

export function countActive(
  { leases }: FleetState,
  of: { readonly workerId: string } | { readonly poolId: string },
): number {
  return leases.filter(
    (lease) =>
      isActive(lease) &&
      ('workerId' in of ? lease.workerId === of.workerId : lease.poolId === of.poolId),
  ).length;
}

export function fleetStatus(state: FleetState, now: string): FleetStatus {
  // Workers come first, because the pools add up their slots.
  const workers = state.workers.map((worker) => {
    const health = healthOf(worker, now);
    const activeLeases = countActive(state, { workerId: worker.id });
    const availableSlots = health === 'online' ? free(worker.maxConcurrency, activeLeases) : 0;
    return { ...worker, health, activeLeases, availableSlots };
  });
  const pools = state.pools.map((pool) => {
    const members = workers.filter(({ poolId }) => poolId === pool.id);
    const activeLeases = countActive(state, { poolId: pool.id });
    const slots = members.reduce((sum, { availableSlots }) => sum + availableSlots, 0);
    // The tighter limit counts. A pool for 4 with 1 active lease has 3 free, but if its workers
    // offer only 2 slots, it shows 2.
    return {
      ...pool,
      activeLeases,
      availableSlots: pool.enabled ? Math.min(free(pool.maxConcurrency, activeLeases), slots) : 0,
      workerCount: members.length,
      onlineWorkerCount: members.filter(({ health }) => health === 'online').length,
    };
  });
  return {
    canManage: true,
    pools,
    workers,
    activeLeases: state.leases.filter(isActive),
    recentLeases: state.leases.filter((lease) => !isActive(lease)).slice(0, RECENT_LEASES_SHOWN),
    queuedWithoutCapacity: state.queuedWithoutCapacity,
    leaseDurationSeconds: LEASE_DURATION_MS / 1000,
  };
}

function healthOf(
  { enabled, drain, lastHeartbeatAt }: FleetWorker,
  now: string,
): FleetStatus['workers'][number]['health'] {
  // Offline wins over draining. A heartbeat exactly 30 seconds old still counts as online.
  if (!enabled || msBetween(lastHeartbeatAt, now) > OFFLINE_AFTER_MS) return 'offline';
  return drain ? 'draining' : 'online';
}

/**
 * Stops at 0 when a limit was lowered below what already runs: limit 2 with 3 in use gives 0, not
 * -1.
 */
const free = (limit: number, used: number): number => Math.max(0, limit - used);

const isActive = ({ state }: FleetLease): boolean => state === 'active';

const msBetween = (earlier: string, later: string): number =>
  Date.parse(later) - Date.parse(earlier);
