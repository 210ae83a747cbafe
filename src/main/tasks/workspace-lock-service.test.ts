import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { TaskStatus } from '#shared/task-status';

import { taskRepo } from '../database/repos/task-repo';
import { useTemporaryDatabase } from '../database/database.fixture';
import {
  LOCK_AUTO_RELEASE_MS,
  lockOwner,
  WorkspaceLockedError,
  WorkspaceLockService,
} from './workspace-lock-service';

useTemporaryDatabase();
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each<[platform: NodeJS.Platform, held: string, asked: string, refused: boolean]>([
  ['linux', '/w/a', '/w/a/b', true],
  ['linux', '/w/a', '/w', true],
  ['linux', '/w/a', '/', true],
  ['linux', '/w/a', '/w/a/', true],
  ['linux', '/w', '/w/..hidden', true],
  ['linux', '/w/a', '/w/ab', false],
  ['linux', '/w/a', '/w/b', false],
  ['linux', '/w/A', '/w/a', false],
  ['darwin', '/W/A', '/w/a', true],
  ['win32', 'C:\\W\\A', 'c:/w/a', true],
])('on %s with %s held, %s is refused: %s', (platform, held, asked, refused) => {
  const locks = new WorkspaceLockService(platform);
  locks.acquire(held, 'vibe:1');
  expect(locks.isLocked(asked)).toBe(refused);
  const ask = () => locks.acquire(asked, 'vibe:1');
  if (refused) expect(ask).toThrow(new WorkspaceLockedError(asked, 'vibe:1'));
  else expect(ask).not.toThrow();
});

it('names the oldest holder, and a used release function frees nobody else', () => {
  const locks = new WorkspaceLockService();
  const released = vi.fn();
  locks.onRelease(released);
  const release = locks.acquire('/w/b', 'vibe:1');
  locks.acquire('/w/a', 'refine:2');
  expect(locks.holder('/w')).toBe('vibe:1');
  release();
  expect(released).toHaveBeenCalledOnce();
  locks.acquire('/w/b', 'project:3');
  release();
  expect(locks.holder('/w/b')).toBe('project:3');
});

it('frees the folder of a run whose task has ended, and of no other work', () => {
  const locks = new WorkspaceLockService();
  const createTask = (id: string, status: TaskStatus) =>
    taskRepo.create({ id, name: id, workflowId: 'WF1', status });
  createTask('TK1', 'EXECUTING');
  createTask('TK2', 'FAILED');
  locks.acquire('/w/1', lockOwner.loopIteration('TK1', 'ST1', 0));
  locks.acquire('/w/2', lockOwner.workflow('TK2'));
  locks.acquire('/w/3', lockOwner.refine('TK2'));
  vi.advanceTimersByTime(LOCK_AUTO_RELEASE_MS);
  expect(['/w/1', '/w/2', '/w/3'].map((folder) => locks.isLocked(folder))).toEqual([
    true,
    false,
    true,
  ]);
  taskRepo.update('TK1', { status: 'CANCELLED' });
  vi.advanceTimersByTime(LOCK_AUTO_RELEASE_MS);
  expect(locks.isLocked('/w/1')).toBe(false);
});

it.skipIf(process.platform === 'win32')('a link and its folder are one place', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-lock-'));
  mkdirSync(join(folder, 'real'));
  symlinkSync(join(folder, 'real'), join(folder, 'link'));
  const locks = new WorkspaceLockService();
  const release = locks.acquire(join(folder, 'real'), 'vibe:a');
  expect(locks.isLocked(join(folder, 'link/src'))).toBe(true);
  release();
  rmSync(folder, { recursive: true });
});
