import type { ChildProcess } from 'node:child_process';

import { endProcessTrees, killProcessTreesNow, type ProcessTree } from './end-process-trees';

/** A running process that must not outlive this one. */
export interface TrackedTree extends ProcessTree {
  /** What it is: "agent command". */
  readonly label: string;
}

const DEFAULT_GRACE_MS = 1000;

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
  { group = false }: { readonly group?: boolean } = {},
): () => void {
  if (pid === undefined || !Number.isInteger(pid) || pid <= 0) return () => {};
  const tree: TrackedTree = { pid, label, group };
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

/** The same for a child process, until it exits. */
export function trackChildProcess(
  child: ChildProcess,
  label: string,
  options?: { readonly group?: boolean },
): void {
  child.once('exit', trackProcessTree(child.pid, label, options));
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
