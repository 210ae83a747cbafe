import type { TaskStatus } from '#shared/task-status';
import { ACTIVE_TASK_STATUSES } from '#shared/task-status';

import { canonicalPathKey } from '../core/paths';
import { taskRepo } from '../database/repos/task-repo';
import { followLinks } from '../security/path-guard';

/** The states in which a task still needs its workspace. */
export const WORKSPACE_HOLDING_STATUSES: readonly TaskStatus[] = [
  'CREATED',
  'QUEUED',
  ...ACTIVE_TASK_STATUSES,
];

export const LOCK_AUTO_RELEASE_MS = 30 * 60_000;

const WORKFLOW = 'workflow:';

/** Who holds a workspace: what the work is, and what it belongs to. */
export const lockOwner = {
  workflow: (taskId: string) => `${WORKFLOW}${taskId}`,
  loopIteration: (taskId: string, stepId: string, index: number) =>
    `${WORKFLOW}${taskId}:loop:${stepId}:iter${index}`,
  project: (projectId: string) => `project:${projectId}`,
  vibe: (taskId: string) => `vibe:${taskId}`,
  refine: (taskId: string) => `refine:${taskId}`,
};

export class WorkspaceLockedError extends Error {
  override readonly name = 'WorkspaceLockedError';

  constructor(
    /** The folder as the refused caller named it. */
    readonly workspaceDir: string,
    readonly owner: string,
  ) {
    super(`Workspace is already busy (${owner}): ${workspaceDir}`);
  }
}

interface Lock {
  readonly path: string;
  readonly owner: string;
}

/**
 * Keeps two pieces of long work from changing the same folder tree at once. A lock covers the
 * folder, everything below it and, against other locks, the folders above it. Locks live in memory
 * only: every start begins with none.
 */
export class WorkspaceLockService {
  private readonly locks = new Map<string, Lock>();
  private readonly releaseListeners = new Set<() => void>();

  constructor(private readonly platform: NodeJS.Platform = process.platform) {}

  isLocked(workspaceDir: string): boolean {
    return this.holder(workspaceDir) !== null;
  }

  /** Who took the oldest lock that stands in the way of this folder. */
  holder(workspaceDir: string): string | null {
    return this.overlapping(this.keyOf(workspaceDir))?.owner ?? null;
  }

  /** Whether this work holds any folder. */
  isHolding(owner: string): boolean {
    return this.owners().includes(owner);
  }

  /** Who holds a folder now, once for each folder. */
  owners(): string[] {
    return [...this.locks.values()].map(({ owner }) => owner);
  }

  /**
   * Takes the folder and returns the function that gives it back, or throws a
   * `WorkspaceLockedError`. Nobody gets the same folder twice, not even its own holder.
   */
  acquire(workspaceDir: string, owner: string): () => void {
    const path = this.keyOf(workspaceDir);
    const inTheWay = this.overlapping(path);
    if (inTheWay) throw new WorkspaceLockedError(workspaceDir, inTheWay.owner);

    const lock = { path, owner };
    this.locks.set(path, lock);
    const check = owner.startsWith(WORKFLOW)
      ? setInterval(() => {
          if (!isStillNeeded(owner)) release();
        }, LOCK_AUTO_RELEASE_MS).unref()
      : undefined;

    const release = () => {
      clearInterval(check);
      // The folder may belong to somebody else by now.
      if (this.locks.get(path) !== lock) return;
      this.locks.delete(path);
      for (const listener of this.releaseListeners) listener();
    };
    return release;
  }

  /**
   * Takes the folder as soon as it is free. `onWait` hears who has it, whenever that changes. Fails
   * when the signal fires before.
   */
  async acquireWhenFree(
    workspaceDir: string,
    owner: string,
    signal: AbortSignal,
    onWait?: (holder: string) => void,
  ): Promise<() => void> {
    for (let told: string | undefined; ;) {
      signal.throwIfAborted();
      try {
        return this.acquire(workspaceDir, owner);
      } catch (error) {
        if (!(error instanceof WorkspaceLockedError)) throw error;
        if (error.owner !== told) onWait?.((told = error.owner));
        await this.nextRelease(signal);
      }
    }
  }

  private async nextRelease(signal: AbortSignal): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>();
    const stop = this.onRelease(resolve);
    const leave = () => resolve();
    signal.addEventListener('abort', leave);
    await promise;
    stop();
    signal.removeEventListener('abort', leave);
  }

  /** Calls the listener whenever a folder became free. Returns the function that ends this. */
  onRelease(listener: () => void): () => void {
    this.releaseListeners.add(listener);
    return () => void this.releaseListeners.delete(listener);
  }

  private keyOf(workspaceDir: string): string {
    // Two ways to one folder: a link leads to it, or its own path.
    const path = this.platform === process.platform ? followLinks(workspaceDir) : workspaceDir;
    return canonicalPathKey(path, this.platform);
  }

  private overlapping(key: string): Lock | undefined {
    return [...this.locks.values()].find(({ path }) => foldersOverlap(path, key));
  }
}

export const workspaceLockService = new WorkspaceLockService();

/** Whether work in one folder can touch the other. Both are given by their canonical keys. */
export function foldersOverlap(one: string, other: string): boolean {
  return one === other || isInside(one, other) || isInside(other, one);
}

function isInside(inner: string, outer: string): boolean {
  return inner.startsWith(`${outer}/`);
}

/** Whether the task that a workflow lock was taken for still works or waits. */
function isStillNeeded(owner: string): boolean {
  const taskId = owner.split(':')[1] ?? '';
  const status = taskRepo.get(taskId)?.status;
  return status !== undefined && WORKSPACE_HOLDING_STATUSES.includes(status);
}
