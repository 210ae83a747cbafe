import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { uptime } from 'node:os';

import { endProcessTrees, isAlive, isRunning } from './end-process-trees';
import { processSystem } from './process-system';
import { trackedProcessTrees, watchProcessTrees } from './process-trees';

const GRACE_MS = 1500;
/** The system's word on when a process started may differ from ours by this much. */
const START_TOLERANCE_MS = 5000;

interface Written {
  readonly pid: number;
  readonly startedAt: number;
}

/**
 * Ends what an earlier run of the application left running, because it crashed, and from now on
 * writes down in the same file what this one runs. Answers how many process trees were left.
 */
export async function endLeftProcesses(file: string): Promise<number> {
  const written = read(file);
  let isPlanned = false;
  watchProcessTrees(() => {
    if (isPlanned) return;
    isPlanned = true;
    // Before anything else happens: a kill may come next.
    queueMicrotask(() => {
      isPlanned = false;
      write(file);
    });
  });
  // What ran before the system started is gone, and its groups may be somebody else's now.
  const systemStart = Date.now() - uptime() * 1000;
  const candidates = written.filter(({ startedAt }) => startedAt >= systemStart);
  if (candidates.length === 0) return 0;
  // The system gives ids again: a process that started at another time is not ours. Where there is
  // none, its group may go on.
  const now = new Map(
    toLines(await processSystem.startTimes(candidates.map(({ pid }) => pid)).catch(() => '')).map(
      ({ pid, startedAt }) => [pid, startedAt],
    ),
  );
  const left = candidates.filter(({ pid, startedAt }) => {
    const found = now.get(pid);
    if (found === undefined) return !isAlive(pid);
    return Math.abs(found - startedAt) <= START_TOLERANCE_MS;
  });
  const areRunning = await Promise.all(left.map(({ pid }) => isRunning(pid)));
  const trees = left
    .filter((_, index) => areRunning[index])
    .map(({ pid }) => ({ pid, group: true }));
  if (trees.length > 0) await endProcessTrees(trees, GRACE_MS);
  return trees.length;
}

function write(file: string): void {
  const lines = trackedProcessTrees().map(
    ({ pid, startedAt }) => `${pid} ${new Date(startedAt).toISOString()}`,
  );
  try {
    writeFileSync(`${file}.new`, lines.join('\n'), { mode: 0o600 });
    renameSync(`${file}.new`, file);
  } catch {
    // Without the list a crash leaves processes behind, and nothing else happens.
  }
}

function read(file: string): Written[] {
  try {
    return toLines(readFileSync(file, 'utf8'));
  } catch {
    return [];
  }
}

/** Reads lines of "id time". */
const toLines = (text: string): Written[] =>
  text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .map((line) => ({
      pid: Number.parseInt(line, 10),
      startedAt: Date.parse(line.slice(line.indexOf(' ') + 1)),
    }))
    .filter(({ pid, startedAt }) => pid > 0 && !Number.isNaN(startedAt));
