/*
 * Runs project records against real folders, a temporary database and a fake desktop. Projects are
 * created, updated, opened and removed, and the tests then look at both the records and the disk.
 * Several of them write or delete files between calls, because reading the state of a project also
 * takes in what its folder holds.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { projectRecords } from './project-records';
import { markSpec } from './spec-status';

const data = useTemporaryDatabase();
let root: string;
let desktop: ReturnType<typeof createFakeDesktop>;

// The root is only named here, not made, so a test can see whether creation makes the folder.
// Vitest runs the returned function after each test, which takes the fake desktop away again.
beforeEach(() => {
  root = join(data, `project-${Math.random()}`);
  desktop = createFakeDesktop();
  installDesktop(desktop);
  return () => installDesktop(undefined);
});

const create = (facts: Partial<Parameters<typeof projectRecords.create>[0]> = {}) =>
  projectRecords.create({ name: 'Shop', workspaceRoot: root, ...facts });

test('a project gets a folder that belongs to it alone', async () => {
  // Both calls start at once on the same folder. The second waits its turn and then finds the
  // owner, which adoptExisting does not overrule; allSettled keeps its rejection for comparison.
  const [first, second] = await Promise.allSettled([create(), create({ adoptExisting: true })]);
  expect(first).toMatchObject({ value: { status: 'draft', workspaceRoot: root } });
  expect(second).toMatchObject({
    reason: { message: `"${root}" already belongs to the project "Shop".` },
  });
  expect(readFileSync(join(root, 'specs/README.md'), 'utf8')).toContain('# Specs');
});

test('files that are there already are only taken on request, and stay', async () => {
  mkdirSync(root);
  writeFileSync(join(root, 'notes.md'), 'mine');
  await expect(create()).rejects.toThrow('already contains files');
  await expect(create({ workspaceRoot: join(root, 'notes.md') })).rejects.toThrow('is a file');
  await create({ adoptExisting: true });
  expect(readFileSync(join(root, 'notes.md'), 'utf8')).toBe('mine');
});

test('the place of a project is a whole path, or begins at home', async () => {
  // The first two depend on the current directory, and the third names another user's home. Only a
  // leading "~/" stands for the own home.
  for (const workspaceRoot of ['code', './code', '~other/code']) {
    await expect(create({ workspaceRoot })).rejects.toThrow(`"${workspaceRoot}" is not a whole`);
  }
  const { path } = await projectRecords.inspectFolder('~/no such folder');
  expect(path).toBe(join(homedir(), 'no such folder'));
});

test('a project that cannot be stored leaves no folder', async () => {
  // The folder is made before the record, so a failure here must undo it.
  const storing = vi.spyOn(projectRepo, 'create').mockImplementation(() => {
    throw new Error('The disk is full');
  });
  await expect(create()).rejects.toThrow('disk');
  storing.mockRestore();
  expect(existsSync(root)).toBe(false);
});

test('new rules and a new description have all built again, other changes nothing', async () => {
  const { id } = await create({ description: 'Sells  shoes', aiRules: ['a'] });
  writeFileSync(join(root, 'specs/01-a.md'), '# A');
  const stateOf = async () => (await projectRecords.state(id))?.specs[0];
  // Reading the state first gives the new file a record, whose id is needed to mark it as done.
  markSpec(String((await stateOf())?.id), 'done', null);
  // The description differs only in its spacing, the rules are equal, and a new model is no
  // guidance for builds, so the spec stays done.
  await projectRecords.update(id, { description: 'Sells shoes', agentModel: 'm', aiRules: ['a'] });
  expect(await stateOf()).toMatchObject({ status: 'done' });
  await projectRecords.update(id, { aiRules: ['b'] });
  expect(await stateOf()).toMatchObject({
    status: 'queued',
    staleReason: 'Project rules changed; rebuild required.',
  });
  await expect(projectRecords.update(id, { workspaceRoot: data })).rejects.toThrow(
    'Workspace Root',
  );
});

test('a removed project is gone for all, also when its folder cannot go', async () => {
  const { id } = await create();
  const task = await projectRecords.openIde(id);
  // The trash is tried after the records are gone. Its failure therefore rejects the call, while
  // the project and its task stay deleted and the event has been sent.
  desktop.system.moveToTrash = () => Promise.reject(new Error('No trash here'));
  const heard = vi.spyOn(eventBus, 'publish');
  await expect(projectRecords.remove(id, { trashFolder: true })).rejects.toThrow('No trash here');
  expect(heard).toHaveBeenCalledWith(
    'event:project-updated',
    expect.objectContaining({ id, status: 'removed' }),
  );
  heard.mockRestore();
  expect([projectRecords.get(id), taskRepo.get(task.id)]).toEqual([null, null]);
  expect(existsSync(root)).toBe(true);
  // Removing a project that is gone already is no error.
  expect(await projectRecords.remove(id, {})).toEqual({ trashed: false });
});

test('a lost folder is made again only when nothing was in it', async () => {
  const { id } = await create();
  rmSync(root, { recursive: true });
  await projectRecords.openIde(id);
  // This write works only because opening made the specs folder again.
  writeFileSync(join(root, 'specs/01-a.md'), '# A');
  expect(await projectRecords.states()).toMatchObject({ [id]: { status: 'ready', total: 1 } });
  // Another branch may have no specs.
  rmSync(join(root, 'specs'), { recursive: true });
  // The root still exists, so opening goes on, and the known spec is still counted although its
  // file is gone.
  await projectRecords.openIde(id);
  expect(await projectRecords.state(id)).toMatchObject({ total: 1, folderMissing: false });
  rmSync(root, { recursive: true });
  // Now the root itself is missing while a spec is known, so opening is refused instead of making
  // an empty folder.
  await expect(projectRecords.openIde(id)).rejects.toThrow('Restore or reconnect it');
  expect(await projectRecords.state(id)).toMatchObject({ total: 1, folderMissing: true });
});
