import { setTimeout as delay } from 'node:timers/promises';

import { processSystem } from './process-system';

/** A process with everything that it started, and that they started in turn. */
export interface ProcessTree {
  readonly pid: number;
  /** The process leads a group of its own, which gets every signal at once. */
  readonly group: boolean;
}

const POLL_MS = 50;

/**
 * Asks the trees to end, and kills them all when some of them is left after the grace. Answers
 * whether that was necessary.
 */
export async function endProcessTrees(
  trees: readonly ProcessTree[],
  graceMs: number,
  request: NodeJS.Signals = 'SIGTERM',
): Promise<boolean> {
  const roots = trees.map(({ pid }) => pid);
  if (processSystem.platform === 'win32') {
    await processSystem.killTrees(roots).catch(() => {});
    return false;
  }
  const descendants = descendantsOf(roots, await processSystem.list().catch(() => ''));
  signalTrees(trees, descendants, request);
  const deadline = Date.now() + Math.max(0, graceMs);
  const someAlive = () => [...roots, ...descendants].some(isAlive);
  while (Date.now() < deadline && someAlive()) await delay(POLL_MS, undefined, { ref: false });
  if (!someAlive()) return false;
  signalTrees(trees, descendants, 'SIGKILL');
  return true;
}

/** Kills the trees before it returns. */
export function killProcessTreesNow(trees: readonly ProcessTree[]): void {
  const roots = trees.map(({ pid }) => pid);
  if (processSystem.platform === 'win32') {
    attempt(() => processSystem.killTreesNow(roots));
    return;
  }
  const table = attempt(() => processSystem.listNow()) ?? '';
  signalTrees(trees, descendantsOf(roots, table), 'SIGKILL');
}

/** Everything that the roots started, as far as its parents still run. */
export function descendantsOf(roots: readonly number[], table: string): number[] {
  const children = new Map<number, number[]>();
  for (const line of table.split('\n')) {
    const [pid = NaN, parent = NaN] = line.trim().split(/\s+/).map(Number);
    if (!Number.isInteger(pid) || !Number.isInteger(parent)) continue;
    children.set(parent, [...(children.get(parent) ?? []), pid]);
  }
  const found = new Set<number>();
  const open = [...roots];
  for (let parent = open.pop(); parent !== undefined; parent = open.pop()) {
    for (const pid of children.get(parent) ?? []) {
      if (found.has(pid) || roots.includes(pid)) continue;
      found.add(pid);
      open.push(pid);
    }
  }
  return [...found];
}

/** Descendants may lead groups that the roots know nothing of. */
function signalTrees(
  trees: readonly ProcessTree[],
  descendants: readonly number[],
  signal: NodeJS.Signals,
): void {
  for (const { pid, group } of [...trees, ...descendants.map((pid) => ({ pid, group: true }))]) {
    if (group) attempt(() => processSystem.signal(-pid, signal));
    attempt(() => processSystem.signal(pid, signal));
  }
}

function isAlive(pid: number): boolean {
  try {
    processSystem.signal(pid, 0);
    return true;
  } catch (error) {
    // It is there, but belongs to another user.
    return error instanceof Error && 'code' in error && error.code === 'EPERM';
  }
}

/** Whoever is gone already needs no signal. */
function attempt<Result>(run: () => Result): Result | undefined {
  try {
    return run();
  } catch {
    return undefined;
  }
}
