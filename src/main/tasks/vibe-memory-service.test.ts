import { beforeEach, expect, it } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { taskRepo } from '../database/repos/task-repo';
import { summarizeRun } from './run-summary';
import { projectKeyForPath, vibeMemoryService } from './vibe-memory-service';

useTemporaryDatabase();

const addTask = (id: string, workspaceRoot?: string) =>
  taskRepo.create({ id, name: id, workflowId: 'WF1', status: 'COMPLETED', workspaceRoot });

beforeEach(() => {
  addTask('one', '/srv/App');
  addTask('same', '/srv/app/');
  addTask('other');
});

it('shares notes between the tasks of a folder, and keeps them from others', () => {
  const note = vibeMemoryService.upsertForTask('one', { title: 'Style', content: 'Two\nlines' });
  expect(note).toMatchObject({ kind: 'fact', pinned: true, source: 'user', taskId: 'one' });
  expect(note.projectKey).toMatch(/^[0-9a-f]{24}$/);
  expect(vibeMemoryService.listForTask('same')).toEqual([note]);

  const refusal = 'This memory does not belong to the current project.';
  const changed = { id: note.id, title: 'Mine', content: 'x' };
  expect(() => vibeMemoryService.upsertForTask('other', changed)).toThrow(refusal);
  expect(() => vibeMemoryService.delete(note.id, 'other')).toThrow(refusal);
  expect(vibeMemoryService.listForTask('one')).toEqual([note]);
  expect(vibeMemoryService.delete(note.id, 'same')).toEqual({ id: note.id });
  expect(vibeMemoryService.delete('gone', 'same')).toEqual({ id: 'gone' });
  expect(vibeMemoryService.listForTask('one')).toEqual([]);
  expect(projectKeyForPath('/a/b//')).toBe(projectKeyForPath('/A/b'));
});

it('keeps one note for a request, and the pin that the user gave it', () => {
  const first = vibeMemoryService.recordRun({ id: 'one' }, 'Add a  login', '', 'error');
  expect(first).toMatchObject({ title: 'Add a login', kind: 'summary', pinned: false });
  vibeMemoryService.recordRun({ id: 'one' }, 'Something else', '', 'done');
  const second = vibeMemoryService.recordRun({ id: 'same' }, ' add a LOGIN ', '', 'done');
  expect(second).toMatchObject({ id: first.id, content: expect.stringContaining('completed') });
  expect(vibeMemoryService.listForTask('one')).toHaveLength(2);
});

it('knows what the user has undone, until it is there again', () => {
  const task = { id: 'one' };
  const notes = () => vibeMemoryService.formatForPrompt(task);
  vibeMemoryService.recordRun(task, 'Add a login', '', 'done');
  vibeMemoryService.recordUndo('one', new Date(0), 'before-login', 'with-login');
  expect(notes()).toContain('The user has undone all changes since: Add a login\n');
  vibeMemoryService.recordUndo('one', new Date(Date.now() + 1000), 'with-login', 'before-login');
  expect(notes()).not.toContain('undone');

  vibeMemoryService.recordUndo('one', new Date(0), 'before-login', 'with-login');
  vibeMemoryService.recordRun(task, 'Add a login', '', 'done');
  expect(notes()).not.toContain('undone');
});

it('keeps no credential that a request named', () => {
  const goal = 'Push to https://ada:hunter2@a.test/b.git with DB_PASSWORD=hunter2';
  const note = vibeMemoryService.recordRun({ id: 'one' }, goal, `[command] login ${goal}`, 'done');
  expect(JSON.stringify(note)).not.toContain('hunter2');
});

it('tells a model the pinned notes first, within a limit', () => {
  const task = { id: 'one' };
  expect(vibeMemoryService.formatForPrompt(task)).toBe('No durable project memory yet.');
  vibeMemoryService.upsertForTask('one', { title: 'Style', content: 'a\nb' });
  vibeMemoryService.recordRun(task, 'Add a login', '', 'done');
  expect(vibeMemoryService.formatForPrompt(task)).toBe(
    '- Pinned fact: Style\n  a\n  b\n- Learned summary: Add a login\n  Outcome: completed.\n  \n  Request: Add a login',
  );
  expect(vibeMemoryService.formatForPrompt(task, 10)).toBe('- Pinned f');
});

it.each([
  [
    'Add a login',
    '[edit] Wrote file -- a.ts\n [EDIT] Wrote file -- a.ts\nnoise\n[command] npm test\n[success] Done -- ok',
    'done',
    {
      title: 'Add a login',
      content:
        'Outcome: completed.\n\nRequest: Add a login\n\nChanged files/actions:\n- Wrote file: a.ts\n\nVerification notes:\n- npm test\n- Done -- ok',
    },
  ],
  [
    ' ',
    'Previous user request (historical): Mend it',
    'error',
    { title: 'Mend it', content: 'Outcome: failed.\n\nRequest: Mend it' },
  ],
  ['', '', 'error', { title: 'Failed Vibe task', content: 'Outcome: failed.' }],
])('sums up a run after "%s"', (instruction, log, status, summary) => {
  expect(summarizeRun(instruction, log, status)).toEqual(summary);
});
