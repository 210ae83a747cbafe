import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { createLogger } from '../core/logger';
import { getAppPaths } from '../core/paths';
import { useTemporaryDatabase } from '../database/database.fixture';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { diagnosticsService } from './diagnostics-service';
import { isLowDiskSpace } from './system-diagnostics';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { logs: './logs/entry.ts' });

const application = {
  name: 'Orvane',
  version: '1.2.3',
  build: 'local',
  commitSha: null,
  buildDate: null,
  isProductionBuild: false,
};

test('a support bundle holds recent troubles without secrets, for the user alone', async () => {
  const token = `ghp_${'a1B2c3D4'.repeat(5)}`;
  createLogger('git').error(`Push failed with ${token}`, { url: `https://x:${token}@host/a.git` });
  createLogger('ipc').warn('Slow command', { folder: join(getAppPaths().root, 'data') });
  createLogger('ipc').info('Not of interest');
  const file = await diagnosticsService.exportSupportBundle(application);

  expect(file.fileName).toMatch(/^orvane-support-[\dTZ-]+\.json$/);
  expect(file.directory).toBe(join(getAppPaths().logs, 'exports'));
  expect((await stat(file.path)).mode & 0o777).toBe(0o600);
  const text = await readFile(file.path, 'utf8');
  expect(text).not.toContain('a1B2');
  expect(file.bytes).toBe(Buffer.byteLength(text));
  const bundle = JSON.parse(text);
  expect(Object.keys(bundle)).toEqual([
    'schemaVersion',
    'createdAt',
    'privacy',
    'application',
    'environment',
    'health',
    'metrics',
    'system',
    'logs',
    'failingIpc',
  ]);
  expect(bundle).toMatchObject({ application, health: { database: 'up' } });
  const { levelCounts, recent } = bundle.logs;
  expect(levelCounts).toMatchObject({ error: 1 });
  expect(recent).toHaveLength(file.entries);
  expect(recent).toContainEqual(
    expect.objectContaining({ message: 'Push failed with [REDACTED_KEY]', component: 'git' }),
  );
  expect(bundle.failingIpc).toEqual([
    expect.objectContaining({
      message: 'Slow command',
      meta: { folder: join('<userData>', 'data') },
    }),
  ]);
});

const GIB = 2 ** 30;
test.each([
  { free: 1.5 * GIB, total: 1000 * GIB, low: true },
  { free: 60 * GIB, total: 2000 * GIB, low: true },
  { free: 100 * GIB, total: 1000 * GIB, low: false },
  { free: 0, total: 0, low: false },
  { free: Number.NaN, total: 1000 * GIB, low: false },
])('$free bytes free of $total: low is $low', ({ free, total, low }) => {
  expect(isLowDiskSpace(free, total)).toBe(low);
});
