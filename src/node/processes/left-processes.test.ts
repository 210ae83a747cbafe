import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { endLeftProcesses } from './left-processes';
import { trackChildProcess } from './process-trees';

test('what a crashed application left is ended, and nothing that has the same id now', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-left-'));
  const file = join(folder, 'running');
  onTestFinished(() => rmSync(folder, { recursive: true }));
  expect(await endLeftProcesses(file)).toBe(0);

  const child = spawn('sleep', ['60'], { detached: true });
  trackChildProcess(child, 'run preview', { group: true });
  // Nothing else may come first: a kill, for one.
  await Promise.resolve();
  const written = readFileSync(file, 'utf8');
  expect(written).toMatch(new RegExp(`^${child.pid} `));
  const earlier = new Date(Date.now() - 20_000).toISOString();
  writeFileSync(file, `${child.pid} ${earlier}\n`);
  expect(await endLeftProcesses(file)).toBe(0);
  writeFileSync(file, written);
  const ended = once(child, 'exit');
  expect(await endLeftProcesses(file)).toBe(1);
  expect(await ended).toEqual([null, 'SIGTERM']);
});
