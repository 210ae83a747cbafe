// What the worker fleet stores and shows. All times are ISO 8601.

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

export interface FleetState {
  readonly version: 1;
  readonly pools: readonly FleetPool[];
  readonly workers: readonly FleetWorker[];
  /** The newest first. */
  readonly leases: readonly FleetLease[];
  /** Requests since the last lease that no worker could take. */
  readonly queuedWithoutCapacity: number;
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

/** Without an id, or with one that no pool has, it adds a pool. */
export type PoolInput = Pick<FleetPool, 'name' | 'maxConcurrency' | 'enabled'> & {
  readonly id?: string;
};

export type WorkerInput = Pick<
  FleetWorker,
  'poolId' | 'name' | 'capabilities' | 'maxConcurrency' | 'enabled' | 'drain'
> & { readonly id?: string };
