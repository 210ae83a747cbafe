import { expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { appendSpecMemory, removeSpecMemoryEntries } from './project-memory';

useTemporaryDatabase();

test('a project remembers its latest builds, and forgets what changed', () => {
  const { id } = projectRepo.create({ name: 'Shop', workspaceRoot: '/shop' });
  const memory = () => projectRepo.get(id)?.memory;
  appendSpecMemory(id, 'Old', 'o'.repeat(15_000), []);
  appendSpecMemory(id, 'Api', 'Routes', ['b.ts', 'a.ts', 'b.ts']);
  appendSpecMemory(id, 'Ui', ' ', ['c.ts']);
  expect(memory()).toContain('## Old');
  appendSpecMemory(id, 'Search', 's'.repeat(6000), []);
  expect(memory()).toMatch(/^## Api\nRoutes\nFiles: a\.ts, b\.ts\n\n## Search\ns+$/);
  removeSpecMemoryEntries(id, ['Search', 'Old']);
  expect(memory()).toBe('## Api\nRoutes\nFiles: a.ts, b.ts');
  removeSpecMemoryEntries(id, ['Api']);
  expect(memory()).toBeNull();
});
