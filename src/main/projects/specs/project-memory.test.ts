/*
 * Checks how a project's memory grows, is trimmed and shrinks again, on a temporary database. Each
 * test appends build summaries until the 20,000 character limit is passed, then removes entries by
 * spec title and compares the exact text left.
 */
import { expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { appendSpecMemory, removeSpecMemoryEntries } from './project-memory';

useTemporaryDatabase();

/**
 * The specs are stored because appending reads their titles to tell build entries from text that
 * people wrote.
 */
const createProject = (...specs: string[]) => {
  const { id: projectId } = projectRepo.create({ name: 'Shop', workspaceRoot: '/shop' });
  for (const [specOrder, title] of specs.entries()) {
    projectSpecRepo.create({ projectId, title, fileName: `specs/${title}.md`, specOrder });
  }
  return projectId;
};

test('a project remembers its latest builds, and forgets what changed', () => {
  const id = createProject('Old', 'Api', 'Ui', 'Search');
  const memory = () => projectRepo.get(id)?.memory;
  appendSpecMemory(id, 'Old', 'o'.repeat(15_000), []);
  appendSpecMemory(id, 'Api', 'Routes', ['b.ts', 'a.ts', 'b.ts']);
  // A blank summary stores nothing, not even its file list.
  appendSpecMemory(id, 'Ui', ' ', ['c.ts']);
  expect(memory()).toContain('## Old');
  // About 15,007 + 31 + 6,010 characters exceed 20,000, so Old goes; the remaining 6,041 fit, so
  // Api stays.
  appendSpecMemory(id, 'Search', 's'.repeat(6000), []);
  expect(memory()).toMatch(/^## Api\nRoutes\nFiles: a\.ts, b\.ts\n\n## Search\ns+$/);
  removeSpecMemoryEntries(id, ['Search', 'Old']);
  expect(memory()).toBe('## Api\nRoutes\nFiles: a.ts, b.ts');
  removeSpecMemoryEntries(id, ['Api']);
  expect(memory()).toBeNull();
});

test('what people wrote outlives the builds around it', () => {
  const id = createProject('Old', 'Api');
  // No spec is called Rules, so this heading counts as people's text.
  projectRepo.updateMemory(id, '## Rules\nNo new libraries.');
  appendSpecMemory(id, 'Old', 'o'.repeat(15_000), []);
  projectRepo.updateMemory(id, `${projectRepo.get(id)?.memory}\n\nUse tabs.\n\nTest first.`);
  appendSpecMemory(id, 'Api', 'a'.repeat(6000), []);
  const own = '## Rules\nNo new libraries.\n\nUse tabs.\n\nTest first.';
  expect(projectRepo.get(id)?.memory).toBe(`${own}\n\n## Api\n${'a'.repeat(6000)}`);
  removeSpecMemoryEntries(id, ['Api']);
  expect(projectRepo.get(id)?.memory).toBe(own);
});
