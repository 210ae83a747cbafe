/*
 * Tests the texts that agents get about a project, with real records in a temporary database:
 * inherited rules, the state of specs and the limits on length.
 */
import { expect, test } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { projectRepo } from '../database/repos/project-repo';
import { projectSpecRepo } from '../database/repos/project-spec-repo';
import { projectContextSection, withProjectGuardrails } from './project-guardrails';

useTemporaryDatabase();

const create = (name: string, aiRules: string[], parentProjectId?: string) =>
  projectRepo.create({ name, workspaceRoot: `/${name}`, aiRules, parentProjectId }).id;

test('rules come down from the projects above, each once', () => {
  const parent = create('all', ['LOG ALL', ' ']);
  const child = create('one', ['log all', 'Be kind'], parent);
  // Makes parent and child point at each other, so the test would hang if the walk upwards did not
  // stop at a project it has met.
  projectRepo.update(parent, { parentProjectId: child });
  // The parent's spelling wins over the child's "log all", and the blank rule is gone.
  expect(withProjectGuardrails('Do it', child)).toMatch(
    /^Do it\n\n# Project .*\n- LOG ALL\n- Be kind$/,
  );
  expect(withProjectGuardrails('Do it', null)).toBe('Do it');
});

test('an agent hears how far each spec is, and where the others are', () => {
  const projectId = create('shop', []);
  for (const title of ['A', 'B', 'C']) {
    projectSpecRepo.create({ projectId, fileName: `specs/${title}.md`, title, specOrder: 0 });
  }
  const [a] = projectSpecRepo.listByProject(projectId);
  projectSpecRepo.update(String(a?.id), { staleReason: 'Edited' });
  // One character over the limit, so that the cut shows.
  projectRepo.updateMemory(projectId, 'm'.repeat(4001));
  const section = projectContextSection(projectId, 2);
  expect(section).toContain(
    '- specs/A.md — A (changed since built)\n- specs/B.md — B (not built yet)\n- …and 1 more in specs/',
  );
  // The character before the run must not be an m, which proves that exactly 4000 are left.
  expect(section).toMatch(/[^m]m{4000}\n…$/);
  expect(projectContextSection('gone')).toBe('');
});
