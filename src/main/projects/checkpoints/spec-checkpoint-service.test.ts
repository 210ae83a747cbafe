/*
 * Drives the checkpoint service through whole attempts, with a temporary database, real files and
 * the scan worker. The helpers follow the life of an attempt: begin opens it, record notes what
 * was written, and pause makes it resumable. Their order matters, because a begin that finds the
 * last attempt still active takes it for failed. Each test gets a new folder, project and pair of
 * specs from beforeEach, and most build on pausedAttempt.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { isCheckpointDivergence } from '#shared/projects/checkpoint-direction';

import { getDb } from '../../database/client';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { projectSpecCheckpoints } from '../../database/schema/project-assurance';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { describeDivergence } from './describe-divergence';
import type { NewAttempt } from './spec-checkpoint';
import { specCheckpointService as service } from './spec-checkpoint-service';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { scan: './scan/entry.ts' });

let root: string;
let projectId: string;
let specId: string;
let otherSpecId: string;
/**
 * Counted up so that files left by one test stay out of the next one's folder.
 */
let projects = 0;
beforeEach(() => {
  root = join(folder, `project-${++projects}`);
  // The spec lies in the folder too, yet the manifests expected below do not list it.
  write('specs/1.md', 'Build it');
  write('README.md', 'By the user');
  projectId = projectRepo.create({ name: 'Shop', workspaceRoot: root }).id;
  const spec = (fileName: string) =>
    projectSpecRepo.create({ projectId, fileName, specOrder: 0, title: fileName }).id;
  specId = spec('1.md');
  otherSpecId = spec('2.md');
});

function write(path: string, text: string): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}
const read = (path: string) => readFileSync(join(root, path), 'utf8');

/**
 * The defaults stay the same from call to call, so a second begin differs from the first only in
 * what a test passes; that is spread last and wins.
 */
const begin = (more: Partial<NewAttempt> = {}) =>
  service.beginAttempt({
    projectId,
    specId,
    workspaceRoot: root,
    provider: 'Trial',
    model: 'small',
    protocol: 'schema_actions',
    guidanceFingerprint: 'g1',
    verificationState: 'implementing',
    provenance: { ruleHashes: [], memoryHash: 'm1', modelDigest: null },
    ...more,
  });

let turn = 0;
/**
 * The turn makes each action id unique. Otherwise two writes would fall together, as the service
 * keeps an id once. Only a command counts as open-ended, which makes the service look beyond the
 * named paths.
 */
const record = (action: string, paths: string[], spec = specId) =>
  service.recordAction({
    specId: spec,
    workspaceRoot: root,
    actionId: `1:${++turn}:${action}`,
    action,
    paths,
    openEndedMutation: action === 'run_command',
    summary: action,
    verificationState: 'implementing',
  });
const pause = (spec = specId) =>
  service.markResumable({ specId: spec, workspaceRoot: root }, 'Paused.', 'implementing');

/** An attempt that wrote two files and was paused. */
async function pausedAttempt(): Promise<void> {
  expect(await begin()).toMatchObject({ decision: 'none', checkpoint: { touchedPaths: [] } });
  write('src/a.js', 'one');
  write('src/b.js', 'two');
  // Three spellings are tried: the untidy one becomes src/a.js, the one outside the root is
  // dropped, and the absolute one below becomes src/b.js.
  await record('write_file', ['./src//a.js', '../elsewhere.js']);
  await record('write_file', [join(root, 'src/b.js')]);
  await pause();
}

test('goes on from where it was paused, and tells what the user did meanwhile', async () => {
  await pausedAttempt();
  // What is measured meanwhile, and what other specs add to the memory, changes no agent.
  const provenance = { ruleHashes: [], memoryHash: 'm2', modelDigest: 'sha' };
  const goesOn = await begin({ provenance });
  expect(goesOn).toMatchObject({ decision: 'continue', changedPaths: [] });
  expect(goesOn.checkpoint?.touchedPaths).toEqual(['src/a.js', 'src/b.js']);
  expect(goesOn.checkpoint?.completedActionIds).toHaveLength(2);
  expect(goesOn.checkpoint?.manifest.map(({ path }) => path)).toEqual([
    'README.md',
    'src/a.js',
    'src/b.js',
  ]);

  // The begin above opened a new attempt. Without this pause the next one would answer
  // "restarted".
  await pause();
  write('README.md', 'Changed');
  expect(await begin()).toMatchObject({ decision: 'reconciled', safeUserPaths: ['README.md'] });

  // One that failed begins anew, without a question.
  write('src/a.js', 'mended by the user');
  // The attempt before was not paused, so its status settles the matter before guidance, model or
  // files are compared.
  const anew = await begin({ guidanceFingerprint: 'g2', model: 'large' });
  expect(anew).toMatchObject({
    decision: 'restarted',
    checkpoint: { completedActionIds: [], touchedPaths: [] },
  });
  service.complete(specId, 'verified');
  expect(await begin({ guidanceFingerprint: 'g3' })).toMatchObject({ decision: 'none' });
  expect(service.latest(otherSpecId)).toBeNull();
});

test('asks when files of the attempt changed, and brings them back', async () => {
  await pausedAttempt();
  write('src/a.js', 'by the user');
  rmSync(join(root, 'src/b.js'));
  const paths = { conflictingPaths: ['src/a.js', 'src/b.js'], missingPaths: ['src/b.js'] };
  expect(await begin()).toMatchObject({ decision: 'diverged', ...paths });
  expect(service.latest(specId)?.status).toBe('diverged');
  // The assessment counted the deleted file among the conflicts; here it is listed as missing
  // only, though both can be restored.
  expect(await service.direction(specId, root)).toMatchObject({
    cause: 'workspace_conflict',
    conflictingPaths: ['src/a.js'],
    missingPaths: ['src/b.js'],
    restorablePaths: ['src/a.js', 'src/b.js'],
    unrestorablePaths: [],
  });

  const both = ['src/a.js', 'src/b.js'];
  expect(await service.restore(specId, root)).toEqual({ restored: both, unavailable: [] });
  expect([read('src/a.js'), read('src/b.js')]).toEqual(['one', 'two']);
  // The fingerprints match again, so there is nothing left to write.
  expect(await service.restore(specId, root)).toEqual({ restored: [], unavailable: [] });

  // Too large to be kept: it is not overwritten.
  write('src/a.js', 'x'.repeat(4 * 1024 * 1024 + 1));
  expect(await service.restore(specId, root)).toEqual({
    restored: [],
    unavailable: ['src/a.js'],
  });
  expect(read('src/a.js')).toMatch(/^x/);
  const restart = { resolution: 'restart_from_current' } as const;
  expect(await begin(restart)).toMatchObject({
    decision: 'restarted',
    checkpoint: { touchedPaths: [], completedActionIds: [] },
  });
});

// The last case also leaves out memoryHash and modelDigest, but only ruleHashes may be reported.
test.each([
  [{ guidanceFingerprint: 'g2' }, 'guidance_changed', []],
  [{ model: null }, 'agent_changed', ['model small to none']],
  [{ provenance: { ruleHashes: ['r'] } }, 'agent_changed', ['ruleHashes changed']],
])('asks when %j', async (change, cause, changedIdentity) => {
  await pausedAttempt();
  const assessment = await begin(change);
  // No file has changed here. All paths that the attempt touched are named because they are what
  // is at stake.
  expect(assessment).toMatchObject({
    decision: 'diverged',
    cause,
    changedIdentity,
    conflictingPaths: ['src/a.js', 'src/b.js'],
  });
  const message = describeDivergence(assessment);
  expect(isCheckpointDivergence(message)).toBe(true);
  expect(message).toContain(changedIdentity.join('; '));
});

test('what other specs did meanwhile is no conflict, what the user did before them is', async () => {
  await pausedAttempt();
  write('src/b.js', 'by the user');
  const longAgo = new Date(Date.now() - 60_000);
  // The other spec begins with this change already in the folder. A minute is far beyond the 2000
  // ms allowed for coarse file times, so the change counts as older than that spec's work.
  utimesSync(join(root, 'src/b.js'), longAgo, longAgo);
  await begin({ specId: otherSpecId });
  write('src/a.js', 'extended');
  await record('write_file', ['src/a.js'], otherSpecId);
  service.complete(otherSpecId, 'verified');
  // src/a.js was written after the other spec began and still has the contents it recorded, so it
  // is explained.
  expect(await begin()).toMatchObject({ decision: 'diverged', conflictingPaths: ['src/b.js'] });
});

test('knows what became of folders, of commands and of changes that were broken off', async () => {
  await pausedAttempt();
  await begin();
  mkdirSync(join(root, 'lib'));
  write('lib/a.js', 'one');
  rmSync(join(root, 'src'), { recursive: true });
  write('build/config.json', '{}');
  // A rename names only the two folders; the files below them have to be found by the scan.
  await record('rename_file', ['src', 'lib']);
  await record('write_file', ['build/config.json']);
  write('package.json', '{}');
  // No path is given, so package.json is noticed only because a command is open-ended.
  await record('run_command', []);
  // This write is never recorded. The pause looks at the folder anew and takes it in, which is why
  // the next begin finds nothing changed.
  write('lib/a.js', 'half');
  const paused = await pause();
  expect(paused?.manifest.map(({ path }) => path)).toEqual([
    'lib/a.js',
    'package.json',
    'README.md',
  ]);
  expect(await begin()).toMatchObject({ decision: 'continue' });
  // The other spec has no active attempt, so there is nothing to note the change in.
  expect(await record('run_command', [], otherSpecId)).toBe(false);
});

test('a checkpoint that cannot be read is a question, not a crash', async () => {
  await pausedAttempt();
  // The entry has no fingerprint, which readCheckpoint does not accept.
  getDb().update(projectSpecCheckpoints, { specId }, { manifestJson: '[{"path":"a"}]' });
  expect(await begin()).toMatchObject({ decision: 'corrupt' });
  expect(await service.direction(specId, root)).toMatchObject({ cause: 'corrupt' });
  expect(await begin({ resolution: 'restart_from_current' })).toMatchObject({
    decision: 'restarted',
  });
  rmSync(root, { recursive: true });
  // The folder is read before any row is written, so the attempt opened above stays active and can
  // still be paused, with its older manifest.
  await expect(begin()).rejects.toThrow(root);
  expect(await pause()).toMatchObject({ status: 'resumable' });
  // Neither call may create the folder again.
  expect(existsSync(root)).toBe(false);
});
