import { setTimeout as delay } from 'node:timers/promises';

import { processSystem } from './process-system';
import { familyOf, readProcessTable } from './process-table';

/** A process with everything that it started, and that they started in turn. */
export interface ProcessTree {
  readonly pid: number;
  /** The process leads a group of its own, which gets every signal at once. */
  readonly group: boolean;
}

const FIRST_POLL_MS = 25;
const LONGEST_POLL_MS = 200;
/** The system may take a moment to end what it was told to kill. */
const KILL_LIMIT_MS = 1000;

/**
 * Asks the trees to end, kills what is left after the grace, and returns when all of it is gone.
 * Answers whether somebody had to be killed.
 */
export async function endProcessTrees(
  trees: readonly ProcessTree[],
  graceMs: number,
  request: NodeJS.Signals = 'SIGTERM',
): Promise<boolean> {
  if (processSystem.platform === 'win32') {
    await processSystem.killTrees(trees.map(({ pid }) => pid)).catch(() => {});
    return false;
  }
  const known = new Set(trees.map(({ pid }) => pid));
  const stillRunning = async (): Promise<number[]> => {
    const table = await processSystem.list().catch(() => undefined);
    const running =
      table === undefined
        ? [...known].filter((pid) => isAlive(pid) || isAlive(-pid))
        : familyOf(known, readProcessTable(table));
    for (const pid of running) known.add(pid);
    return running;
  };

  signalTrees(trees, await stillRunning(), request);
  if (await isGone(stillRunning, graceMs)) return false;
  signalTrees(trees, await stillRunning(), 'SIGKILL');
  await isGone(stillRunning, KILL_LIMIT_MS);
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
  signalTrees(trees, familyOf(roots, readProcessTable(table)), 'SIGKILL');
}

/** Whether anybody is left in the group that this process led. */
export const hasGroup = (pid: number): boolean =>
  processSystem.platform !== 'win32' && isAlive(-pid);

/** Whether anybody runs of what this process has started, itself included. */
export async function isRunning(pid: number): Promise<boolean> {
  const table = await processSystem.list().catch(() => undefined);
  if (table === undefined) return hasGroup(pid);
  return familyOf([pid], readProcessTable(table)).length > 0;
}

/** Whether anybody runs whom this process has started. */
export async function hasChildren(pid: number): Promise<boolean> {
  if (processSystem.platform === 'win32') {
    return (await processSystem.childrenOnWindows(pid).catch(() => '')).trim() !== '';
  }
  const table = await processSystem.list().catch(() => '');
  return familyOf([pid], readProcessTable(table)).some((member) => member !== pid);
}

async function isGone(stillRunning: () => Promise<number[]>, limitMs: number): Promise<boolean> {
  const deadline = Date.now() + limitMs;
  for (let pause = FIRST_POLL_MS; ; pause = Math.min(2 * pause, LONGEST_POLL_MS)) {
    const left = deadline - Date.now();
    if (left > 0) await delay(Math.min(pause, left), undefined, { ref: false });
    if ((await stillRunning()).length === 0) return true;
    if (left <= 0) return false;
  }
}

/**
 * Members of a family may lead groups that the roots know nothing of. A root that has ended is left
 * out: its id may be somebody else's soon.
 */
function signalTrees(
  trees: readonly ProcessTree[],
  family: readonly number[],
  signal: NodeJS.Signals,
): void {
  const roots = new Map(trees.map(({ pid, group }) => [pid, group]));
  for (const pid of new Set([...roots.keys(), ...family])) {
    if (roots.get(pid) ?? true) attempt(() => processSystem.signal(-pid, signal));
    if (family.includes(pid)) attempt(() => processSystem.signal(pid, signal));
  }
}

export function isAlive(pid: number): boolean {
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
