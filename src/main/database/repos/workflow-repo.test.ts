import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { type VersionedSave, workflowRepo } from './workflow-repo';

useTemporaryDatabase();

// The clock stands still: what is newest must not depend on it.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-01-01') });
});
afterEach(() => {
  vi.useRealTimers();
});

const save = (change: Partial<VersionedSave> = {}) =>
  workflowRepo.saveVersioned({
    id: 'w',
    name: 'Name',
    version: '1.0.0',
    enabled: true,
    action: 'updated',
    jsonContent: '{}',
    ...change,
  });

test('lists tell what a definition holds', () => {
  const steps = [{ type: 'CONDITION', branches: [{ steps: [{ type: 'AI_TRANSFORM' }] }] }, {}];
  const definitions = {
    ai: JSON.stringify({ steps, category: 'Reports' }),
    empty: '{ "category": "" }',
    damaged: '{ "steps": [',
  };
  for (const [id, json] of Object.entries(definitions)) {
    workflowRepo.upsert(id, 'Name', '1.0.0', true, json);
    vi.advanceTimersByTime(1);
  }
  workflowRepo.upsert('empty', 'Renamed', '1.1.0', false, definitions.empty);

  expect(workflowRepo.list()).toEqual([
    {
      id: 'empty',
      name: 'Renamed',
      version: '1.1.0',
      enabled: false,
      createdAt: '2026-01-01T00:00:00.001Z',
      updatedAt: '2026-01-01T00:00:00.003Z',
      stepCount: 0,
      category: 'General',
      requiresAi: false,
    },
    expect.objectContaining({ id: 'damaged', stepCount: 0, category: 'General', requiresAi: true }),
    expect.objectContaining({ id: 'ai', stepCount: 2, category: 'Reports', requiresAi: true }),
  ]);
  // At the same moment as before.
  workflowRepo.upsert('empty', 'Renamed', '1.2.0', true, definitions.ai);
  workflowRepo.remove('damaged');
  expect(workflowRepo.list()).toMatchObject([
    { id: 'empty', version: '1.2.0', enabled: true, stepCount: 2 },
    { id: 'ai' },
  ]);
  expect(workflowRepo.get('ai')).toEqual({ id: 'ai', jsonContent: definitions.ai });
  expect(workflowRepo.get('none')).toBeNull();
  expect(
    getRawDb().prepare("SELECT created_at FROM workflow_definitions WHERE id = 'empty'").get(),
  ).toEqual({ created_at: '2026-01-01T00:00:00.001Z' });
});

test('the definition before the first snapshot of its version is kept too', () => {
  workflowRepo.upsert('w', 'Seeded', '1.0.0', true, '"seeded"');
  const previous = { name: 'Seeded', version: '1.0.0', jsonContent: '"seeded"' };

  save({ jsonContent: '"first"', previous });
  save({ jsonContent: '"second"', previous, action: 'restored' });

  const history = workflowRepo.history('w');
  expect(history.map(({ name, action }) => [name, action])).toEqual([
    ['Name', 'restored'],
    ['Name', 'updated'],
    ['Seeded', 'updated'],
  ]);
  expect(history[0]).not.toHaveProperty('jsonContent');
  expect(workflowRepo.getSemanticVersion('w', '1.0.0')?.jsonContent).toBe('"second"');
  expect(workflowRepo.get('w')?.jsonContent).toBe('"second"');
});

test('the history keeps the newest of every version and a hundred others', () => {
  for (let i = 1; i <= 110; i++) save({ jsonContent: String(i) });
  for (let i = 1; i <= 5; i++) save({ version: `2.0.${i}` });

  const history = workflowRepo.history('w');
  expect(history).toHaveLength(106);
  const oldest = history.at(-1)?.id ?? '';
  expect(workflowRepo.getVersion('w', oldest)?.jsonContent).toBe('10');
  expect(workflowRepo.getVersion('other', oldest)).toBeNull();
  expect(workflowRepo.getSemanticVersion('w', '1.0.0')?.jsonContent).toBe('110');
});

test('a definition is never stored without its snapshot, and goes with its history', () => {
  save();
  getRawDb().exec(`CREATE TRIGGER refuse BEFORE INSERT ON workflow_versions
    BEGIN SELECT raise(ABORT, 'No room'); END`);
  expect(() => save({ jsonContent: '"lost"' })).toThrow('No room');
  expect(workflowRepo.get('w')?.jsonContent).toBe('{}');

  workflowRepo.remove('w');
  expect(workflowRepo.get('w')).toBeNull();
  expect(workflowRepo.history('w')).toEqual([]);
});

test('a login in an address is read back, but not stored in clear', () => {
  const jsonContent = '{"steps":[{"inputs":{"repositoryUrl":"https://ada:hunter2@a.test/b.git"}}]}';
  const { id } = save({ jsonContent });
  expect(workflowRepo.get('w')?.jsonContent).toBe(jsonContent);
  expect(workflowRepo.getVersion('w', id)?.jsonContent).toBe(jsonContent);
  expect(workflowRepo.listHolding('a.test')).toMatchObject([{ jsonContent }]);
  for (const table of ['workflow_definitions', 'workflow_versions']) {
    const rows = JSON.stringify(getRawDb().prepare(`SELECT * FROM ${table}`).all());
    expect(rows).not.toContain('hunter2');
  }
});
