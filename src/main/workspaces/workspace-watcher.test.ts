/*
 * Watches real folders on the real clock, and collects the task ids of the change events in
 * `changes`. The waits are measured against the 400 ms for which the watcher gathers changes. The
 * watches live in the module, so they are stopped before each test.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { afterAll, beforeEach, expect, it, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../core/event-bus';
import { workspaceWatcher } from './workspace-watcher';

// Below a folder of an ignored name: only names inside the workspace count.
const base = mkdtempSync(join(tmpdir(), 'orvane-watcher-'));
const folderOf = (taskId: string) => join(base, 'build', taskId);
vi.mock('../tasks/task-workspace', () => ({ effectiveWorkspaceDir: (id: string) => folderOf(id) }));

const changes: string[] = [];
eventBus.on(IPC_EVENTS.workspaceChanged, ({ payload }) => {
  changes.push(Object(payload).taskId);
});

beforeEach(() => {
  workspaceWatcher.stopAll();
  changes.length = 0;
});
afterAll(() => {
  workspaceWatcher.stopAll();
  rmSync(base, { recursive: true });
});

it('tells of a burst of changes once, and of none in folders that tools fill', async () => {
  for (const name of ['src', 'Node_Modules/a', '.git']) {
    mkdirSync(join(folderOf('A'), name), { recursive: true });
  }
  const write = (path: string) => writeFileSync(join(folderOf('A'), path), String(Math.random()));
  workspaceWatcher.ensure('A');
  // Nothing tells when the system has begun to watch.
  await vi.waitFor(
    () => {
      // Tried every 600 ms, longer than changes are gathered, so an attempt sees the event of the
      // write before it. The attempt that passes has written once more, and that event is waited
      // out below.
      write('src/first');
      expect(changes).toEqual(['A']);
    },
    { interval: 600 },
  );
  await delay(1000);

  changes.length = 0;
  write('Node_Modules/a/b');
  write('.git/index');
  await delay(1000);
  expect(changes).toEqual([]);
  // The first write starts the timer and the others find it running, so ten writes give one event.
  for (let file = 0; file < 10; file++) write(`src/${file}`);
  await expect.poll(() => changes).toEqual(['A']);
  await delay(1000);
  expect(changes).toEqual(['A']);

  write('src/last');
  // Stopping within the 400 ms also drops the change that waits to be told.
  workspaceWatcher.stop('A');
  await delay(600);
  expect(changes).toEqual(['A']);
});

it('watches the five workspaces that were used last, if they are there', async () => {
  const ids = ['1', '2', '3', '4', '5', '6'];
  workspaceWatcher.ensure('missing');
  for (const id of ids) {
    mkdirSync(folderOf(id), { recursive: true });
    workspaceWatcher.ensure(id);
    // `lastUsed` counts whole milliseconds, so uses need a gap to have an order. Workspace 1 is
    // used again in each round, which leaves 2 as the oldest when 6 needs a place.
    await delay(2);
    workspaceWatcher.ensure('1');
    await delay(2);
  }
  expect(['missing', ...ids].filter(workspaceWatcher.isWatching)).toEqual([
    '1',
    '3',
    '4',
    '5',
    '6',
  ]);
});
