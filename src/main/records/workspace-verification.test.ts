import { mkdtempSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { projectRepo } from '../database/repos/project-repo';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { markWorkspaceChangedSince, verifiedWorkspaceSnapshot } from './workspace-verification';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { scan: './scan/entry.ts' });

test('a verdict holds until a file of the project changes', async () => {
  const workspaceRoot = mkdtempSync(join(folder, 'shop-'));
  const { id } = projectRepo.create({ name: 'Shop', workspaceRoot: `${workspaceRoot}/` });
  const changedAt = () => projectRepo.get(id)?.verification?.changedAt;
  expect(await verifiedWorkspaceSnapshot(workspaceRoot)).toBeNull();

  const verification = { status: 'passed', at: '', checks: [], changedAt: null } as const;
  projectRepo.update(id, { verification });
  const snapshot = await verifiedWorkspaceSnapshot(workspaceRoot);
  await markWorkspaceChangedSince(workspaceRoot, snapshot);
  expect(changedAt()).toBeNull();

  // A disk that is away has changed nothing.
  renameSync(workspaceRoot, `${workspaceRoot}.away`);
  await markWorkspaceChangedSince(workspaceRoot, snapshot);
  renameSync(`${workspaceRoot}.away`, workspaceRoot);
  expect(changedAt()).toBeNull();

  writeFileSync(join(workspaceRoot, 'a.js'), '1');
  projectRepo.update(id, { status: 'running' });
  await markWorkspaceChangedSince(workspaceRoot, snapshot);
  expect(changedAt()).toBeNull();
  projectRepo.update(id, { status: 'completed' });
  await markWorkspaceChangedSince(workspaceRoot, snapshot);
  expect(changedAt()).toEqual(expect.any(String));
  expect(await verifiedWorkspaceSnapshot(workspaceRoot)).toBeNull();
});
