/*
 * Describes one pool with one local worker, and derives from such a fleet the status that screens
 * show. The two steps are separate so that a test can alter the workers in between, for instance
 * to drain them.
 */
import {
  type FleetPool,
  type FleetStatus,
  type FleetWorker,
  WORKER_CAPABILITIES,
} from '#shared/channels/worker-fleet';

export interface SimulatedFleet {
  readonly pools: readonly FleetPool[];
  readonly workers: readonly FleetWorker[];
}

export function simulatedFleet(at: string): SimulatedFleet {
  // Pool and worker share the limit of 3, so a single worker fills its pool.
  const common = { maxConcurrency: 3, enabled: true, createdAt: at, updatedAt: at };
  const pool = { id: 'pool-1', name: 'This computer', ...common };
  const worker: FleetWorker = {
    id: 'worker-1',
    poolId: pool.id,
    name: 'Local worker',
    mode: 'local',
    capabilities: WORKER_CAPABILITIES,
    drain: false,
    lastHeartbeatAt: at,
    ...common,
  };
  return { pools: [pool], workers: [worker] };
}

/**
 * A worker that is switched off or draining takes no new work and offers nothing.
 */
const slotsOf = ({ enabled, drain, maxConcurrency }: FleetWorker) =>
  enabled && !drain ? maxConcurrency : 0;

/** A fleet without work. */
export function fleetStatus({ pools, workers }: SimulatedFleet): FleetStatus {
  return {
    canManage: true,
    pools: pools.map((pool) => {
      const members = workers.filter(({ poolId }) => poolId === pool.id);
      // The sum is capped by the pool's own limit below: two workers with 3 slots each in a pool
      // of 3 still leave 3. A pool without workers gets 0.
      const slots = members.reduce((sum, worker) => sum + slotsOf(worker), 0);
      return {
        ...pool,
        activeLeases: 0,
        availableSlots: pool.enabled ? Math.min(pool.maxConcurrency, slots) : 0,
        workerCount: members.length,
        onlineWorkerCount: members.filter(({ enabled, drain }) => enabled && !drain).length,
      };
    }),
    workers: workers.map((worker) => ({
      ...worker,
      health: !worker.enabled ? 'offline' : worker.drain ? 'draining' : 'online',
      activeLeases: 0,
      availableSlots: slotsOf(worker),
    })),
    activeLeases: [],
    recentLeases: [],
    queuedWithoutCapacity: 0,
    leaseDurationSeconds: 45,
  };
}
