/*
 * Drives buildEntry and buildProjectCapsule from a prompt to running software, and then through
 * the cases in which a build must refuse or leave files alone. Before each test a new folder and a
 * project "Shop" are made, which the tests share through root and id; the first test plans a
 * project of its own instead. Refusals are checked by their messages, and what is left behind by
 * reading the folder and the database.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { capsuleChecksum } from '#shared/projects/capsule-checksum';

import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { providerRepo } from '../../database/repos/provider-repo';
import { lockOwner, workspaceLockService } from '../../tasks/workspace-lock-service';
import { specDocuments } from '../specs/spec-documents';
import { specTemplate } from '../specs/spec-templates';
import { useTrialAgent } from '../trial-agent.fixture';
import { buildProjectCapsule } from './build-capsule';
import { buildEntry, projectRunOptions } from './build-entry';
import { planGeneration } from './plan-generation';
import { specRefinement } from './spec-refinement';

// Whole builds: model server, workers, real folders and the project's own tests.

// Measuring models in the background would take answers from the script.
vi.mock('../../providers/classification/classification-queue');

const { folder: data } = useTrialAgent();

let root: string;
let id: string;
// The random name keeps the files of one test from the next. The specs folder is made as well,
// because preparing a build refuses a project without one.
beforeEach(() => {
  root = join(data, `project-${Math.random()}`);
  mkdirSync(join(root, 'specs'), { recursive: true });
  ({ id } = projectRepo.create({ name: 'Shop', workspaceRoot: root }));
});

test('a plan becomes software that works', { timeout: 120_000 }, async () => {
  const project = await planGeneration.generate({
    prompt: 'A greeter',
    operationId: 'a',
    location: root,
  });
  const request = { approvalMode: 'auto', allowUnverifiedAgent: true } as const;
  // Both calls start in the same tick. The first runs up to its first await and has noted the
  // project as starting by then, so the second is certain to be the one refused.
  const [first, second] = await Promise.allSettled([
    buildEntry.build(project.id, request),
    buildEntry.build(project.id, request),
  ]);
  expect(first).toMatchObject({ value: { action: 'run' } });
  expect(second).toMatchObject({ reason: { message: 'This project is already building.' } });
  const ending = () => projectRepo.get(project.id);
  // build answers as soon as the run has been started, so the end has to be polled for. Any ending
  // stops the wait: a failed build then shows its status below rather than a timeout. The limit
  // stays under the 120 seconds of the whole test.
  await vi.waitFor(() => expect(ending()?.status).toMatch(/completed|failed|paused/), {
    timeout: 100_000,
    interval: 200,
  });
  expect(ending()).toMatchObject({ status: 'completed', statusDetail: null });
  const cwd = project.workspaceRoot;
  // Runs the generated program with the same Node that runs the tests. The match is exact, line
  // break included.
  expect(execFileSync(process.execPath, ['src/main.js', 'Ada'], { cwd, encoding: 'utf8' })).toBe(
    'Hello, Ada!\n',
  );

  const capsule = await buildProjectCapsule(project.id, '1.2.3');
  // The capsule passed in here already carries its checksum, so this also proves that the field
  // has no influence on the sum.
  expect(capsule.integrityChecksum).toBe(capsuleChecksum(capsule));
  expect(capsule.fileChangeLedger.map(({ path, action }) => `${path} ${action}`)).toEqual([
    'package.json create',
    'src/greeting.js create',
    'src/greeting.test.js create',
    'src/main.js create',
    'src/main.test.js create',
  ]);
  // Two planned specs and the final checks of the project make three entries.
  expect(capsule.verificationEvidence.map(({ passed }) => passed)).toEqual([true, true, true]);

  renameSync(project.workspaceRoot, `${project.workspaceRoot}-elsewhere`);
  await expect(buildProjectCapsule(project.id, '1.2.3')).rejects.toThrow('folder is missing');
});

test('drafts are completed around what their authors wrote', async () => {
  const path = join(root, 'specs/01-cart.md');
  // Only the first empty bullet is replaced. The placeholders left in the template still make it a
  // draft, while the sentence written in stands for the work of an author.
  writeFileSync(path, specTemplate('Cart', 'spec').replace('- \n', '- Holds what customers buy\n'));
  const { drafted, contract } = await buildEntry.prepareForBuild(id, {});
  expect([drafted, contract.ready]).toEqual([['Cart'], true]);
  expect(readFileSync(path, 'utf8')).toContain('- Holds what customers buy');
  expect(projectSpecRepo.listByProject(id)[0]?.status).toBe('queued');
});

test('a folder that is missing is not made anew', async () => {
  writeFileSync(join(root, 'specs/01-cart.md'), '# Cart\n');
  const [cart] = await specDocuments.list(id);
  const { id: specId = '' } = cart ?? {};
  // Kept as functions, so that each starts only once the folder has been moved away, and runs
  // again for the second folder.
  const works = [
    () => buildEntry.build(id, {}),
    () => buildEntry.prepareForBuild(id, {}),
    () => specRefinement.refineSpecs({ id, prompt: 'Add a wish list' }),
    () => specDocuments.writeContent(specId, '# Cart\nAnew'),
  ];
  // First the whole workspace is missing, then only the specs folder inside it. Each is put back
  // before the next round.
  for (const folder of [root, join(root, 'specs')]) {
    renameSync(folder, `${folder}-unplugged`);
    for (const work of works) await expect(work()).rejects.toThrow('is missing: ');
    // A folder made anew here would hide the real one when its drive comes back.
    expect(existsSync(folder)).toBe(false);
    renameSync(`${folder}-unplugged`, folder);
  }
  // The refused work, the write of new text among it, has left the record of the spec as it was.
  expect(await specDocuments.list(id)).toEqual([cart]);
});

test('without an agent a draft stays, and nothing is built', async () => {
  providerRepo.remove('PV1');
  const path = join(root, 'specs/01-cart.md');
  writeFileSync(path, specTemplate('Cart', 'spec'));
  // Preparation succeeds even so: completeDrafts logs what fails for a draft and goes on. Only the
  // build itself rejects.
  expect(await buildEntry.prepareForBuild(id, {})).toMatchObject({ drafted: [], repaired: [] });
  expect(readFileSync(path, 'utf8')).toBe(specTemplate('Cart', 'spec'));
  await expect(buildEntry.build(id, {})).rejects.toThrow('still contains starter placeholders');
});

test('other work in the folder is not disturbed', async () => {
  // Two owners give two messages, as refuseOtherWork tells them apart by the prefix of the lock
  // owner. The lock is released before the next owner takes the same folder.
  for (const [owner, message] of [
    [lockOwner.vibe('T1'), 'Stop the Vibe request'],
    [lockOwner.workflow('T1'), 'A workflow is still working'],
  ] as const) {
    const release = workspaceLockService.acquire(root, owner);
    await expect(buildEntry.build(id, {})).rejects.toThrow(message);
    release();
  }
});

test("a build's own agent comes before that of the project", () => {
  projectRepo.update(id, { agentProviderId: 'a', agentModel: 'small' });
  const agentOf = (options: object) => {
    const { providerId, model } = projectRunOptions(id, options);
    return [providerId, model];
  };
  expect(agentOf({})).toEqual(['a', 'small']);
  expect(agentOf({ providerId: 'a' })).toEqual(['a', 'small']);
  // The model "small" belongs to provider "a", so a build with "b" must not inherit it.
  expect(agentOf({ providerId: 'b' })).toEqual(['b', undefined]);
  // A model named alone replaces only the model; the provider still comes from the project.
  expect(agentOf({ model: 'large' })).toEqual(['a', 'large']);
});
