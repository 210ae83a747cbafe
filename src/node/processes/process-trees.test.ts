/*
 * Checks that tracked process trees are asked to end, are killed if they do not, and leave the
 * list at the right moment. Where a test calls `simulate`, the functions of the shared
 * `processSystem` object answer from a made-up table, and the returned array grows with each
 * signal that is sent. Two tests start real processes instead, because they depend on exit events
 * and process groups.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';

import { beforeEach, expect, test, vi } from 'vitest';

import type { processSystem } from './process-system';
import type * as processTrees from './process-trees';

let registry: typeof processTrees;
let system: typeof processSystem;

/** Stopping closes a registry for good, so every test has its own. */
beforeEach(async () => {
  vi.resetModules();
  registry = await import('./process-trees');
  // Has to follow the reset: this is then the object that the new registry works with, and a
  // replaced function or `platform` does not reach the next test.
  system = (await import('./process-system')).processSystem;
});

/** Puts processes in place of the system's, each with its parent. They end on the given signals. */
function simulate(parents: Record<number, number>, endsOn: NodeJS.Signals[]): string[] {
  const gone = new Set<number>();
  // Group and session are 1 throughout, and no test tracks 1, so descendants are found through
  // their parents alone.
  const table = () =>
    Object.entries(parents)
      .filter(([pid]) => !gone.has(Number(pid)))
      .map(([pid, parent]) => `  ${pid}  ${parent} 1 1 S`)
      .join('\n');
  const sent: string[] = [];
  system.list = async () => table();
  system.listNow = table;
  system.signal = (pid, signal) => {
    if (gone.has(Math.abs(pid)) || !(Math.abs(pid) in parents)) throw new Error('ESRCH');
    if (signal === 0) return;
    sent.push(`${signal} ${pid}`);
    // A signal to a group is recorded but ends nobody. Otherwise `-10` would remove 10, and the
    // signal to 10 itself would throw before it is recorded.
    if (pid > 0 && endsOn.includes(signal)) gone.add(pid);
  };
  return sent;
}

/**
 * 10, 11 and 12 form a chain and 20 stands alone. Nobody tracks 30, so no signal may reach it.
 */
const FAMILY = { 10: 1, 11: 10, 12: 11, 20: 1, 30: 1 };

test('all trees are asked to end, and only those that do not are killed', async () => {
  const sent = simulate(FAMILY, ['SIGTERM']);
  registry.trackProcessTree(10, 'agent command', { group: true });
  registry.trackProcessTree(20, 'worker:ai');
  expect(await registry.stopAllProcessTrees()).toBe(2);
  expect(sent).toEqual(
    ['-10', '10', '20', '-11', '11', '-12', '12'].map((pid) => `SIGTERM ${pid}`),
  );
  expect(registry.trackedProcessTrees()).toEqual([]);
});

test('one survivor of the grace has everything killed', async () => {
  const sent = simulate({ 10: 1, 11: 10 }, ['SIGKILL']);
  registry.trackProcessTree(10, 'terminal');
  expect(await registry.stopAllProcessTrees({ graceMs: 60 })).toBe(1);
  expect(sent.slice(-3)).toEqual(['SIGKILL 10', 'SIGKILL -11', 'SIGKILL 11']);
});

test('after the first stop, whatever starts is killed on arrival', async () => {
  const sent = simulate(FAMILY, ['SIGKILL']);
  expect(await registry.stopAllProcessTrees()).toBe(0);
  expect(sent).toEqual([]);
  registry.trackProcessTree(20, 'terminal')();
  expect(sent).toEqual(['SIGKILL 20']);
  expect(registry.killAllProcessTreesNow()).toBe(0);
});

test('a process leaves the list when it exits, and takes no newer one of the same id along', async () => {
  const child = spawn('true');
  registry.trackChildProcess(child, 'run preview');
  expect(registry.trackedProcessTrees()).toMatchObject([{ pid: child.pid, group: false }]);
  // The registry added its exit listener earlier, so that one runs first.
  await new Promise((resolve) => child.once('exit', resolve));
  expect(registry.trackedProcessTrees()).toEqual([]);

  const untrackFirst = registry.trackProcessTree(10, 'first');
  registry.trackProcessTree(10, 'second');
  // The entry of id 10 is now the second tree, so this leaves it alone.
  untrackFirst();
  for (const pid of [undefined, 0, -4, 1.5]) registry.trackProcessTree(pid, 'no process');
  expect(registry.trackedProcessTrees().map(({ label }) => label)).toEqual(['second']);
});

test('what a process leaves in its group is ended too, though it ignores the request', async () => {
  // Without the redirection the sleep would hold the shell's output open, and `close` would not
  // come for a minute.
  const script = `trap '' TERM; sleep 60 > /dev/null 2>&1 & echo $!`;
  const child = spawn('sh', ['-c', script], { detached: true });
  registry.trackChildProcess(child, 'run preview', { group: true });
  const [output] = await once(child.stdout, 'data');
  await once(child, 'close');
  expect(registry.trackedProcessTrees()).toHaveLength(1);
  await registry.stopAllProcessTrees({ graceMs: 100 });
  const { stdout } = spawnSync('ps', ['-o', 'stat=', '-p', String(output).trim()]);
  expect(String(stdout)).toMatch(/^(Z.*)?$/m);
});

test('Windows ends all trees with one tool, without a grace', async () => {
  system.platform = 'win32';
  const killed: (readonly number[])[] = [];
  system.killTrees = async (pids) => void killed.push(pids);
  registry.trackProcessTree(10, 'terminal');
  registry.trackProcessTree(20, 'terminal');
  expect(await registry.stopAllProcessTrees()).toBe(2);
  // A call for each tree would give [[10], [20]].
  expect(killed).toEqual([[10, 20]]);
});
