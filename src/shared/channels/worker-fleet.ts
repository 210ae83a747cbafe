import { answers, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

export const events = eventGroup({
  /** The worker fleet's pools or workers changed. */
  workerFleetUpdated: carries<{ readonly at: string }>(),
});

/** Where tasks may run, and how many at once. */
export const commands = commandGroup('workerFleet', {
  status: {},
  poolUpsert: { channel: 'workerFleet:pool-upsert' },
  poolRemove: { channel: 'workerFleet:pool-remove' },
  workerUpsert: { channel: 'workerFleet:worker-upsert' },
  workerRemove: { channel: 'workerFleet:worker-remove' },
});

// Where tasks may run, and how many at once. All times are ISO 8601.

export const WORKER_CAPABILITIES = [
  'general',
  'ai',
  'build',
  'git',
  'document',
  'network',
  'shell',
] as const;

export type WorkerCapability = (typeof WORKER_CAPABILITIES)[number];

/** Bounds how many pieces of work its workers hold together. */
export interface FleetPool {
  readonly id: string;
  readonly name: string;
  readonly maxConcurrency: number;
  readonly enabled: boolean;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export interface FleetWorker {
  readonly id: string;
  readonly poolId: string;
  readonly name: string;
  readonly mode: 'local';
  readonly capabilities: readonly WorkerCapability[];
  readonly maxConcurrency: number;
  readonly enabled: boolean;
  /** Finishes the work that it holds and takes no other. */
  readonly drain: boolean;
  readonly lastHeartbeatAt: string;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** Lets one piece of work run, on the account of one worker, until it expires. */
export interface FleetLease {
  readonly id: string;
  /** The task that runs. */
  readonly workItemId: string;
  readonly workerId: string;
  readonly poolId: string;
  readonly requiredCapabilities: readonly WorkerCapability[];
  readonly state: 'active' | 'completed' | 'failed' | 'expired';
  /** Counts the leases of the same work, from 1. */
  readonly attempt: number;
  readonly acquiredAt: string;
  readonly heartbeatAt: string;
  readonly expiresAt: string;
  readonly completedAt: string | null;
  readonly error: string | null;
}

export interface FleetStatus {
  readonly canManage: true;
  readonly pools: readonly (FleetPool & {
    readonly activeLeases: number;
    readonly availableSlots: number;
    readonly workerCount: number;
    readonly onlineWorkerCount: number;
  })[];
  readonly workers: readonly (FleetWorker & {
    readonly health: 'online' | 'draining' | 'offline';
    readonly activeLeases: number;
    readonly availableSlots: number;
  })[];
  readonly activeLeases: readonly FleetLease[];
  /** The latest that have ended. */
  readonly recentLeases: readonly FleetLease[];
  readonly queuedWithoutCapacity: number;
  readonly leaseDurationSeconds: number;
}

const idSchema = () => z.string().min(1).max(100);

const nameSchema = () => z.string().trim().min(1).max(100);

/** The fleet says itself how many a pool and a worker can take. */
const concurrencySchema = () => z.number();

const removalSchema = () => z.strictObject({ id: idSchema() });

export const contracts = () => ({
  status: answers<FleetStatus>(),
  poolUpsert: takes(() =>
    z.strictObject({
      id: idSchema().optional(),
      name: nameSchema(),
      maxConcurrency: concurrencySchema(),
      enabled: z.boolean(),
    }),
  ).answers<FleetStatus>(),
  poolRemove: takes(removalSchema).answers<FleetStatus>(),
  workerUpsert: takes(() =>
    z.strictObject({
      id: idSchema().optional(),
      poolId: idSchema(),
      name: nameSchema(),
      capabilities: z.array(z.enum(WORKER_CAPABILITIES)).min(1).max(WORKER_CAPABILITIES.length),
      maxConcurrency: concurrencySchema(),
      enabled: z.boolean(),
      drain: z.boolean(),
    }),
  ).answers<FleetStatus>(),
  workerRemove: takes(removalSchema).answers<FleetStatus>(),
});
