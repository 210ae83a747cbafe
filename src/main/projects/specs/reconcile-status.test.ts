/*
 * Checks two corrections of stored results: failed final checks take the finished status from a
 * project, and done specs without recorded output are queued again. Both tests start from a
 * project marked as completed whose specs are all done, and then change the one fact that
 * contradicts this.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { fileChangeRepo } from '../../database/repos/file-change-repo';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { reconcileFalsePositiveCompletions } from './reconcile-completions';
import { reconcileProjectStatus } from './reconcile-status';
import { markSpec } from './spec-status';

const data = useTemporaryDatabase();
useWorkerPrograms(data, { scan: './scan/entry.ts' });

/** A finished project with one file in its folder. */
function makeBuilt(...titles: string[]) {
  // The folder has to be real, because the reconciliation checks that it exists and counts its
  // files.
  const workspaceRoot = mkdtempSync(join(data, 'project-'));
  writeFileSync(join(workspaceRoot, 'index.html'), 'Hello');
  const { id: projectId } = projectRepo.create({ name: 'Shop', workspaceRoot });
  projectRepo.update(projectId, { status: 'completed' });
  const specs = titles.map((title, specOrder) => {
    const spec = { projectId, fileName: `specs/${title}.md`, title, specOrder };
    const { id } = projectSpecRepo.create(spec);
    markSpec(id, 'done', null);
    return id;
  });
  return { projectId, specs };
}

test('a project whose final checks fail is not finished', () => {
  const { projectId } = makeBuilt('a');
  const check = { label: 'Tests', command: 'npm test', status: 'failed', exitCode: 1 } as const;
  const verification = { status: 'failed', at: '', changedAt: null } as const;
  // All specs stay done here, so the failed verification alone decides the outcome.
  projectRepo.update(projectId, {
    verification: { ...verification, checks: [{ ...check, summary: '1 failed\nsee above' }] },
  });
  reconcileProjectStatus(projectId);
  expect(projectRepo.get(projectId)).toMatchObject({
    status: 'failed',
    statusReason: 'final_checks',
    statusDetail: expect.stringContaining('• Tests (`npm test`, exit 1): 1 failed · see above'),
  });
});

test('specs whose builds left nothing are built again, unless the folder is away', async () => {
  const { projectId, specs } = makeBuilt('a', 'b');
  const change = { beforeHash: '', afterHash: 'x', timestamp: '' };
  // Gives the first spec a written file on record, so only the second is a suspect. The single
  // index.html in the folder is still within the limit of one file.
  fileChangeRepo.record(String(specs[0]), { file: 'index.html', ...change });
  const away = makeBuilt('c').projectId;
  // Spec c has no recorded change either and would be a suspect, but its project now points to a
  // folder that does not exist.
  projectRepo.update(away, { workspaceRoot: join(data, 'gone') });
  await reconcileFalsePositiveCompletions();
  const statuses = (id: string) => projectSpecRepo.listByProject(id).map(({ status }) => status);
  expect([statuses(projectId), statuses(away)]).toEqual([['done', 'queued'], ['done']]);
  // One queued spec is enough to take the project from completed back to draft.
  expect(projectRepo.get(projectId)).toMatchObject({ status: 'draft' });
});
