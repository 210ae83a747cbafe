import { readFileSync, writeFileSync } from 'node:fs';

import { endProcessTrees } from './end-process-trees';
import { processSystem } from './process-system';
import { trackedProcessTrees, watchProcessTrees } from './process-trees';

/** Most processes are gone before it is worth writing them down. */
const WRITE_DELAY_MS = 1000;
const GRACE_MS = 1500;

/**
 * Ends what an earlier run of the application left running, because it crashed, and from now on
 * writes down in the same file what this one runs. Answers how many process trees were left.
 */
export async function endLeftProcesses(file: string): Promise<number> {
  const written = readLines(file);
  watchProcessTrees(() => write(file));
  if (written.length === 0) return 0;
  // The system gives ids again: only a process that also started at the same time is the same.
  const now = await startTimes(written.map(toPid));
  const left = written.filter((line) => now.includes(line)).map(toPid);
  await endProcessTrees(
    left.map((pid) => ({ pid, group: true })),
    GRACE_MS,
  );
  return left.length;
}

let waiting = false;

function write(file: string): void {
  if (waiting) return;
  waiting = true;
  setTimeout(async () => {
    waiting = false;
    const lines = await startTimes(trackedProcessTrees().map(({ pid }) => pid));
    try {
      writeFileSync(file, lines.join('\n'), { mode: 0o600 });
    } catch {
      // Without the list a crash leaves processes behind, and nothing else happens.
    }
  }, WRITE_DELAY_MS).unref();
}

const toPid = (line: string): number => Number.parseInt(line, 10);

async function startTimes(pids: readonly number[]): Promise<string[]> {
  const output = pids.length === 0 ? '' : await processSystem.startTimes(pids).catch(() => '');
  return toLines(output);
}

const toLines = (text: string): string[] =>
  text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => toPid(line) > 0);

function readLines(file: string): string[] {
  try {
    return toLines(readFileSync(file, 'utf8'));
  } catch {
    return [];
  }
}
