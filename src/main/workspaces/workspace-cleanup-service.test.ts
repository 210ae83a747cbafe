/*
 * Runs the cleanup on real folders and a temporary database, while only the clock is moved.
 * Folders and tasks are made around day 0, some are used again on day 2, and the cleanup runs on
 * day 31. With a retention of 30 days, everything before day 1 is then old. Each reason to keep a
 * folder has one of its own, named after it, so a wrong result points to its rule.
 */
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { Task } from '#shared/records/task';

import { profileService } from '../core/profiles';
import { useTemporaryDatabase } from '../database/database.fixture';
import { projectRepo } from '../database/repos/project-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { taskRepo } from '../database/repos/task-repo';
import { vibeRepo } from '../database/repos/vibe-repo';
import { taskWorkspaceDir } from '../tasks/task-workspace';
import { workspaceLockService } from '../tasks/workspace-lock-service';
import { run } from './workspace-cleanup-service';

const data = useTemporaryDatabase();
const DAY_MS = 86_400_000;
const now = Date.now();
const at = (day: number) => new Date(now + day * DAY_MS);

// The database is as old as its file, so the days pass forward: it comes to be on day 0.
beforeEach(() => {
  // Only `Date` is faked: the cleanup awaits real file operations. File times that are not set by
  // hand still come from the real clock, which is about day 0.
  vi.useFakeTimers({ now, toFake: ['Date'] });
  vi.spyOn(profileService, 'databaseFile').mockReturnValue(join(data, 'orvane.db'));
});
afterEach(() => void vi.useRealTimers());

const workspaces = profileService.workspacesDir();
const left = () => readdirSync(workspaces).sort();

function makeFolder(name: string, day = 0): string {
  const folder = join(workspaces, name);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'file'), '');
  utimesSync(join(folder, 'file'), at(day), at(day));
  // The folder comes last, since writing the file into it has changed its time.
  utimesSync(folder, at(day), at(day));
  return folder;
}

function makeTask(id: string, task: Partial<Pick<Task, 'status' | 'workspaceRoot'>> = {}): string {
  taskRepo.create({ id, name: id, workflowId: 'any', status: 'COMPLETED', ...task });
  return makeFolder(`task-${id}`);
}

it('removes only what nobody has used for the retention time', async () => {
  for (const id of ['done', 'edited', 'chatted', 'locked', 'visited', 'project']) makeTask(id);
  // FAILED counts as finished and is removed like `done`; the other two may still go on.
  for (const status of ['BLOCKED', 'PAUSED', 'FAILED'] as const) makeTask(status, { status });
  // The first two lack the prefix, and `manager` is no task id. The last looks like a task that
  // the database does not know, and goes as an orphan.
  for (const name of ['profiles', 'mine', 'task-manager', 'task-TK000000000001']) makeFolder(name);
  makeFolder('task-fresh', 2);
  const folder = (id: string) => join(workspaces, `task-${id}`);
  // A lock on a folder further down has to protect the whole workspace.
  const release = workspaceLockService.acquire(join(folder('locked'), 'repo'), 'vibe:locked');
  projectRepo.create({ name: 'Site', workspaceRoot: folder('project') });

  vi.setSystemTime(at(2));
  vibeRepo.add('chatted', 'user', 'And now in blue.');
  // This task works in the folder of `visited`, whose own task is long over, and keeps it through
  // its later date.
  makeTask('guest', { workspaceRoot: folder('visited') });
  mkdirSync(join(folder('edited'), 'src'));
  writeFileSync(join(folder('edited'), 'src/page.ts'), '');
  utimesSync(join(folder('edited'), 'src/page.ts'), at(30), at(30));
  // Making `src` has renewed the folder's time. Set back to day 0, it leaves the file of day 30 as
  // the only sign of use.
  utimesSync(folder('edited'), at(0), at(0));
  vi.setSystemTime(at(31));
  await run();
  release();
  const kept = 'BLOCKED PAUSED chatted edited fresh guest locked manager project visited'.split(
    ' ',
  );
  expect(left()).toEqual(['mine', 'profiles', ...kept.map((id) => `task-${id}`)]);
});

it('takes nothing for an orphan while the database is too young to know it', async () => {
  makeFolder('task-TK000000000002', -100);
  // A 0 counts as 30 days. Taken literally, it would let the folder go on day 29.
  settingsRepo.set('retention.workspaces', '0');
  vi.setSystemTime(at(29));
  await run();
  expect(left()).toContain('task-TK000000000002');
  vi.setSystemTime(at(31));
  // The limit is now day 1, after the database came to be. The second call finds the first still
  // running and returns without doing anything.
  await Promise.all([run(), run()]);
  expect(left()).not.toContain('task-TK000000000002');
});

it('knows the folders of tasks from before the workspaces got another place', async () => {
  const [current = ''] = profileService.allWorkspacesDirs();
  const earlier = join(data, 'earlier');
  vi.spyOn(profileService, 'allWorkspacesDirs').mockReturnValue([current, earlier]);
  mkdirSync(join(earlier, 'task-old'), { recursive: true });
  // A folder that exists in the earlier place is still found there, while a new one belongs in the
  // first place of the list.
  expect(taskWorkspaceDir('old')).toBe(join(earlier, 'task-old'));
  expect(taskWorkspaceDir('new')).toBe(join(current, 'task-new'));
});
