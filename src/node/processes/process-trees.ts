import type { ChildProcess } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';

import {
  endProcessTrees,
  hasGroup,
  isRunning,
  killProcessTreesNow,
  type ProcessTree,
} from './end-process-trees';

/** A running process that must not outlive this one. */
export interface TrackedTree extends ProcessTree {
  /** What it is: "agent command". */
  readonly label: string;
  /** In milliseconds: the system gives ids again. */
  readonly startedAt: number;
}

interface TrackOptions {
  readonly group?: boolean;
  readonly startedAt?: number;
}

const DEFAULT_GRACE_MS = 1000;
const LONGEST_CHECK_MS = 5000;

const tracked = new Map<number, TrackedTree>();
let sealed = false;
let onChange = (): void => {};

/** Calls the listener whenever a tree comes or goes. There is one listener. */
export const watchProcessTrees = (listener: () => void): void => void (onChange = listener);

/**
 * Has the process ended with this one, and returns the function that takes it off the list again.
 * Once stopping has begun, the process is killed on arrival.
 */
export function trackProcessTree(
  pid: number | undefined,
  label: string,
  { group = false, startedAt = Date.now() }: TrackOptions = {},
): () => void {
  if (pid === undefined || !Number.isInteger(pid) || pid <= 0) return () => {};
  const tree: TrackedTree = { pid, label, group, startedAt };
  if (sealed) {
    killProcessTreesNow([tree]);
    return () => {};
  }
  tracked.set(pid, tree);
  onChange();
  return () => {
    // The system may have given the id to a newer process.
    if (tracked.get(pid) !== tree) return;
    tracked.delete(pid);
    onChange();
  };
}

/** The same for a child process, until it has exited and nobody is left in its group. */
export function trackChildProcess(
  child: ChildProcess,
  label: string,
  options?: { readonly group?: boolean },
): void {
  const untrack = trackProcessTree(child.pid, label, options);
  child.once('exit', () => {
    if (options?.group && child.pid && hasGroup(child.pid))
      void untrackWhenGone(child.pid, untrack);
    else untrack();
  });
}

async function untrackWhenGone(pid: number, untrack: () => void): Promise<void> {
  for (let pause = 50; await isRunning(pid); pause = Math.min(4 * pause, LONGEST_CHECK_MS)) {
    await delay(pause, undefined, { ref: false });
  }
  untrack();
}

export const trackedProcessTrees = (): TrackedTree[] => [...tracked.values()];

/** Asks all trees to end, and kills what is left after the grace. Answers how many there were. */
export async function stopAllProcessTrees({ graceMs = DEFAULT_GRACE_MS } = {}): Promise<number> {
  const trees = seal();
  if (trees.length > 0) await endProcessTrees(trees, graceMs);
  tracked.clear();
  return trees.length;
}

/** Kills all trees before it returns. Answers how many there were. */
export function killAllProcessTreesNow(): number {
  const trees = seal();
  if (trees.length > 0) killProcessTreesNow(trees);
  tracked.clear();
  return trees.length;
}

function seal(): TrackedTree[] {
  sealed = true;
  return trackedProcessTrees();
}
