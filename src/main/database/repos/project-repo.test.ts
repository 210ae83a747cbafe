/*
 * Runs the project and spec stores against a temporary database, together with the tasks, settings
 * and run records that refer to them. The tests follow a project from creation through partial
 * updates and ordering to its removal. They expect to begin with empty tables, since several
 * compare whole lists. Where no method can produce a state, such as damaged JSON or rows in
 * related tables, the test writes it to the database directly.
 */
import { expect, test } from 'vitest';

import type { SpecAssuranceResult } from '#shared/records/project';

import { getDb, getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { agentRuns, agentTraceEvents } from '../schema/agent-runs';
import {
  projectQualityGateEvidence,
  projectQualityProfiles,
  projectSchedulerItems,
  projectSchedulerRuns,
  projectSpecCheckpoints,
} from '../schema/project-assurance';
import type { Table } from '../table';
import { projectRepo } from './project-repo';
import { projectSpecRepo } from './project-spec-repo';
import { settingsRepo } from './settings-repo';
import { taskRepo } from './task-repo';

useTemporaryDatabase();

/**
 * The name doubles as the workspace path, so projects with different names also get different
 * roots.
 */
const create = (name: string, more = {}) =>
  projectRepo.create({ name, workspaceRoot: `/${name}`, ...more });

const createSpec = (projectId: string, specOrder = 0, kind: 'spec' | 'skill' = 'spec') =>
  projectSpecRepo.create({ projectId, fileName: 'specs/a.md', title: 'A', specOrder, kind });

test('a project changes only where the patch says so', () => {
  const project = create('a', { aiRules: ['One', 'Two'] });
  expect(project).toMatchObject({ status: 'draft', aiRules: ['One', 'Two'], verification: null });
  expect(create('b', { aiRules: [] }).aiRules).toEqual([]);

  const verification = { status: 'no_checks', at: 'now', checks: [], changedAt: null } as const;
  const paused = { status: 'paused', statusReason: 'user', statusDetail: 'Paused.' } as const;
  projectRepo.update(project.id, { ...paused, verification, memory: '## A' });
  // A key that is undefined counts as absent: the description is not written, and the status, its
  // reason, the memory and the rules survive from the calls before.
  expect(projectRepo.update(project.id, { name: 'A', description: undefined })).toMatchObject({
    ...paused,
    name: 'A',
    verification,
    memory: '## A',
    aiRules: ['One', 'Two'],
  });
  projectRepo.updateMemory(project.id, null);
  // A new status without a reason clears the old one, so "user" and "Paused." must both be gone.
  // The empty list of rules replaces the two stored ones.
  expect(
    projectRepo.update(project.id, { status: 'draft', aiRules: [], verification: null }),
  ).toMatchObject({
    statusReason: null,
    statusDetail: null,
    aiRules: [],
    verification: null,
    memory: null,
  });
  // An unknown id is no error: nothing is written and the answer is null.
  expect(projectRepo.update('none', { name: 'x' })).toBeNull();
});

test('projects of one parent stand in their own order, all others newest first', () => {
  const parent = create('parent');
  // The order of creation differs from the order of the places, so that sorting by place can be
  // told from sorting by age.
  for (const [name, projectOrder] of [
    ['second', 2],
    ['first', 1],
    ['unplaced', null],
  ] as const) {
    create(name, { parentProjectId: parent.id, projectOrder });
  }
  const names = (projects: { name: string }[]) => projects.map(({ name }) => name);
  // The project without a place comes first because SQLite sorts null before any number.
  expect(names(projectRepo.listByParent(parent.id))).toEqual(['unplaced', 'first', 'second']);
  // Null asks for the top level, whereas leaving the parent out, as in the next check, asks for
  // projects of every level.
  expect(names(projectRepo.list({ parentProjectId: null }))).toEqual(['parent']);
  expect(names(projectRepo.list())).toEqual(['unplaced', 'first', 'second', 'parent']);
  expect(projectRepo.list({ status: 'running' })).toEqual([]);
});

test('specs and skills are numbered and listed apart', () => {
  const { id } = create('a');
  expect(projectSpecRepo.nextOrder(id)).toBe(0);
  // Created in reverse, with places 4 and 2, so the list must follow specOrder rather than age.
  const [second, first] = [createSpec(id, 4), createSpec(id, 2)];
  const skill = createSpec(id, 0, 'skill');

  expect(projectSpecRepo.listByProject(id)).toEqual([first, second]);
  expect(projectSpecRepo.listByProject(id, 'skill')).toEqual([skill]);
  // The next place is one past the highest, not the number of files: two specs at 2 and 4 give 5,
  // and the one skill at 0 gives 1.
  expect([projectSpecRepo.nextOrder(id), projectSpecRepo.nextOrder(id, 'skill')]).toEqual([5, 1]);
  // The skill is left out of the count, which is why the project has 2 and not 3.
  expect(projectSpecRepo.countsByProject()).toEqual(new Map([[id, 2]]));

  projectSpecRepo.remove(first.id);
  // No kind is given here, so the skill has to go along with the remaining spec.
  projectSpecRepo.removeByProject(id);
  expect(projectSpecRepo.get(skill.id)).toBeNull();
});

test('what is known of a completion is kept beside the build state', () => {
  const { id } = createSpec(create('a').id);
  const assuranceResult: SpecAssuranceResult = {
    version: 1,
    contractId: 'c',
    status: 'verified',
    decidedAt: 'now',
    workspaceFingerprint: 'f',
    changedFiles: [],
    commandEvidence: [],
    checks: [],
    summary: 'Good.',
  };
  projectSpecRepo.updateAssurance(id, { assuranceStatus: 'verified', assuranceResult });
  // An update of the build state must leave the earlier assurance as it was; the contract was
  // never given and reads as null.
  expect(projectSpecRepo.update(id, { status: 'done', errorMessage: null })).toMatchObject({
    status: 'done',
    assuranceStatus: 'verified',
    completionContract: null,
    assuranceResult,
  });
  // Half a JSON object stands for a damaged column. It must cost that one field and not the whole
  // spec, so the title is still readable.
  getRawDb().exec("UPDATE project_specs SET assurance_result_json = '{'");
  expect(projectSpecRepo.get(id)).toMatchObject({ title: 'A', assuranceResult: null });
  expect(projectSpecRepo.updateAssurance('none', { assuranceResult: null })).toBeNull();
});

/** Adds a row that belongs to the given project and spec, with "x" or 0 in every other column. */
function insertRow(table: Table, links: Record<string, string>): void {
  // Every column gets a value, so NOT NULL columns are satisfied whatever the table, and the same
  // "x" in two tables lets their rows refer to each other.
  const values = table.fields.map(({ property, definition }) => [
    property,
    links[property] ?? (definition.startsWith('INTEGER') ? 0 : 'x'),
  ]);
  getDb().insert(table, Object.fromEntries(values));
}

test('removing a project takes its specs and their records along, and nothing else', () => {
  const { id: projectId } = create('a');
  const { id: specId } = createSpec(projectId);
  const child = create('child', { parentProjectId: projectId, projectOrder: 1 });
  taskRepo.create({ id: 't', name: 'T', workflowId: 'w', status: 'CREATED', projectId });
  settingsRepo.set(`project.dependencyGraph.${projectId}`, '{}');
  // remove() has no delete of its own for these four tables, so their rows must go by the rules of
  // the database once the project and its specs are deleted.
  const owned = [
    projectSchedulerItems,
    projectSpecCheckpoints,
    projectQualityProfiles,
    projectQualityGateEvidence,
  ];
  // These records outlive the project, though they were inserted with its id.
  const kept = [projectSchedulerRuns, agentRuns, agentTraceEvents];
  for (const table of [...owned, ...kept]) insertRow(table, { projectId, specId });
  const counts = (tables: Table[]) => tables.map((table) => getDb().count(table));
  expect(projectRepo.listTasksByProject(projectId)).toHaveLength(1);

  projectRepo.remove(projectId);

  // Comparing with the whole child shows that moving to the top level changes its parent and place
  // and nothing else, not even updatedAt.
  expect(projectRepo.list()).toEqual([{ ...child, parentProjectId: null, projectOrder: null }]);
  expect(projectRepo.listTasksByProject(projectId)).toEqual([]);
  expect(taskRepo.get('t')).toMatchObject({ projectId: null });
  // The key is passed in an array because it contains dots, which toHaveProperty would otherwise
  // read as a path of nested properties.
  expect(settingsRepo.all()).not.toHaveProperty([`project.dependencyGraph.${projectId}`]);
  expect(counts(owned)).toEqual([0, 0, 0, 0]);
  expect(counts(kept)).toEqual([1, 1, 1]);
  // Shows that trace events depend on their run and not on the project: they outlived the project,
  // but go with the run.
  getDb().delete(agentRuns, {});
  expect(counts([agentTraceEvents])).toEqual([0]);
});
