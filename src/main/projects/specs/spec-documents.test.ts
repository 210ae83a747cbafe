/*
 * Runs specDocuments against real files in a temporary folder and a temporary database. Before
 * each test a new project with a `specs` folder is made and a fake desktop installed, and the
 * helpers work on the `root` and `projectId` set there. Many tests start from buildThree, then
 * change files by hand or through the service, and compare file names and records with what they
 * were.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { runningBuilds } from '../build-registry';
import { appendSpecMemory } from './project-memory';
import { specDocuments } from './spec-documents';
import { markSpec, setProjectStatus } from './spec-status';
import { specContentHash } from '../texts/spec-files';

const data = useTemporaryDatabase();
let root: string;
let projectId: string;

beforeEach(() => {
  // The random part gives each test a folder of its own under the shared data folder.
  root = join(data, `project-${Math.random()}`);
  mkdirSync(join(root, 'specs'), { recursive: true });
  projectId = projectRepo.create({ name: 'Shop', workspaceRoot: root }).id;
  const desktop = createFakeDesktop();
  // Really deletes the file, so that a test which lists the folder sees it gone.
  desktop.system.moveToTrash = async (path) => void (await rm(path));
  installDesktop(desktop);
  // Vitest calls the returned function after each test, which takes the fake desktop away again.
  return () => installDesktop(undefined);
});

const at = (name: string) => join(root, 'specs', name);
const write = (name: string, text: string) => writeFileSync(at(name), text);
const files = () => readdirSync(join(root, 'specs')).sort();
const list = () => specDocuments.list(projectId);
const titles = async () => (await list()).map(({ title }) => title);

/** Three specs that are built, and the project with them. */
async function buildThree() {
  for (const name of ['01-a.md', '02-b.md', '03-c.md']) write(name, `# ${name.charAt(3)}`);
  for (const { id, title } of await list()) {
    // The title comes from the heading, so this is the hash of the very text that was written
    // above. A different hash would make the spec look edited since its build.
    markSpec(id, 'done', null, specContentHash(`# ${title}`));
    appendSpecMemory(projectId, title, `Built ${title}`, []);
  }
  setProjectStatus(projectId, 'completed');
  return list();
}

// One change of each sort: b is edited, d is added and c is deleted. Without a heading, d takes
// its title from its file name, and it moves up to place 2, counted from 0. Only a keeps its
// memory, as b and c no longer stand as built.
test('files that people add, change and take away change the specs', async () => {
  const [a] = await buildThree();
  write('02-b.md', '# b\nand more');
  write('04-d.md', 'no heading');
  rmSync(at('03-c.md'));
  expect(await list()).toMatchObject([
    { id: a?.id, status: 'done', staleReason: null },
    { title: 'b', status: 'queued', staleReason: 'Edited after it was built; rebuild required.' },
    { title: 'D', status: 'queued', staleReason: null, specOrder: 2 },
  ]);
  expect(projectRepo.get(projectId)).toMatchObject({ status: 'draft', memory: '## a\nBuilt a' });
});

test('a folder that is away, and a file that is away for a moment, take nothing', async () => {
  const built = await buildThree();
  renameSync(join(root, 'specs'), join(root, 'elsewhere'));
  expect(await list()).toEqual(built);
  renameSync(join(root, 'elsewhere'), join(root, 'specs'));
  rmSync(at('02-b.md'));
  const looking = list();
  // The file returns 50 ms after the listing began, so the sync must not take the first look as
  // proof that it was removed.
  setTimeout(() => write('02-b.md', '# b'), 50);
  expect(await looking).toEqual(built);
});

test('new specs get names and numbers of their own, however fast they come', async () => {
  write('07-old.md', '# Old');
  // Both names lead to "login" and both calls start together. The second must see the file of the
  // first to become "login 2", and the numbers go on from 07 instead of from the count of files.
  await Promise.all(['Login', 'login.md'].map((name) => specDocuments.create(projectId, name)));
  expect(files()).toEqual(['07-old.md', '08-login.md', '09-login-2.md']);
  expect(await titles()).toEqual(['Old', 'Login', 'login 2']);
});

test('an order is new for the files too, and for what follows in it', async () => {
  const [a, b, c] = (await buildThree()).map(({ id }) => id);
  // Listens only after the three are built, so just the events of the reorder are counted.
  const heard = vi.fn<(event: { payload: { title: string } }) => void>();
  onTestFinished(eventBus.on(IPC_EVENTS.projectSpecUpdated, heard));
  await specDocuments.reorder(projectId, [a, c, b].map(String));
  expect(files()).toEqual(['01-a.md', '02-c.md', '03-b.md']);
  // Only c and b change places; a is neither written nor announced, and it stays done below.
  expect(heard.mock.calls.map(([{ payload }]) => payload.title)).toEqual(['c', 'b']);
  expect(await list()).toMatchObject([
    { id: a, status: 'done' },
    { id: c, status: 'queued', builtAt: expect.any(String) },
    { id: b, status: 'queued' },
  ]);
});

test('a renumbering that cannot end leaves all as it was', async () => {
  const before = await buildThree();
  // In the reversed order c needs the name 01-c.md, which this folder now holds. The files of c
  // and a have left their names by then and must get them back; b keeps number 02 either way.
  mkdirSync(at('01-c.md'));
  const order = before.map(({ id }) => id).reverse();
  await expect(specDocuments.reorder(projectId, order)).rejects.toThrow('"specs/01-c.md"');
  expect(files()).toEqual(['01-a.md', '01-c.md', '02-b.md', '03-c.md']);
  expect(await list()).toEqual(before);
});

test('files that an earlier process left between two names are found again', async () => {
  const before = await buildThree();
  // This is the name that a renumbering gives in between: the old name, the id of the spec and
  // `.reorder`. The record still says 02-b.md, so the file returns there.
  renameSync(at('02-b.md'), at(`02-b.md.${before[1]?.id}.reorder`));
  expect(await list()).toEqual(before);
  expect(files()).toEqual(['01-a.md', '02-b.md', '03-c.md']);
});

test('a text is only replaced while it is the one that was read', async () => {
  const [, b] = await buildThree();
  const id = String(b?.id);
  const { content } = await specDocuments.readContent(id);
  write('02-b.md', '# b by hand');
  // The file was changed after it was read, so the write is refused. Without `replaces`, the call
  // further down overwrites the same text.
  expect(await specDocuments.writeContent(id, '# b by AI', { replaces: content })).toBe(false);
  expect(readFileSync(at('02-b.md'), 'utf8')).toBe('# b by hand');
  expect(await specDocuments.writeContent(id, '# b by AI')).toBe(true);
  // Reads the records directly, without a sync, so the statuses come from writeContent alone: b
  // and what follows it.
  expect(projectSpecRepo.listByProject(projectId).map(({ status }) => status)).toEqual([
    'done',
    'queued',
    'queued',
  ]);
});

test('a record that cannot follow its file takes the file back', async () => {
  const [a] = await buildThree();
  // Fails only at the record, when the file already has its new name and text. Both have to be
  // undone.
  const failure = vi.spyOn(projectSpecRepo, 'update').mockImplementation(() => {
    throw new Error('The disk is full');
  });
  // Registered at once, so that the spy is removed even when an expectation fails.
  onTestFinished(() => failure.mockRestore());
  await expect(specDocuments.updateDocument(String(a?.id), 'New', 'new')).rejects.toThrow('disk');
  expect(files()).toEqual(['01-a.md', '02-b.md', '03-c.md']);
  expect(readFileSync(at('01-a.md'), 'utf8')).toBe('# a');
});

test('removing a spec or changing a skill has others built again', async () => {
  const [, b] = await buildThree();
  await specDocuments.remove(String(b?.id));
  expect(files()).toEqual(['01-a.md', '03-c.md']);
  expect(await list()).toMatchObject([{ status: 'done' }, { title: 'c', status: 'queued' }]);
  await specDocuments.create(projectId, 'Style', 'skill');
  // The new skill reaches a, which was still done. The spec c was waiting already and keeps its
  // earlier reason.
  expect(await list()).toMatchObject([
    { staleReason: 'Project skills changed; rebuild required.' },
    { staleReason: 'An earlier specification was removed; rebuild required.' },
  ]);
});

test('a project that is being built keeps its specs', async () => {
  const before = await buildThree();
  runningBuilds.set(projectId, new AbortController());
  // The registry is shared by the tests of this module, so an entry left behind would outlive this
  // one.
  onTestFinished(() => void runningBuilds.delete(projectId));
  rmSync(at('01-a.md'));
  // The deletion has no effect on the records while the build runs.
  expect(await list()).toEqual(before);
  await expect(specDocuments.create(projectId, 'New')).rejects.toThrow('Stop the project build');
});
