/*
 * Checks step records against a database: their order, partial updates, the limit on a log's
 * length and cancelling. Each test hangs its steps on task 'a', inserted beforehand because a step
 * must refer to a stored task.
 */
import { beforeEach, expect, test } from 'vitest';

import { useTemporaryDatabase } from '../database.fixture';
import { taskRepo } from './task-repo';
import { taskStepRepo } from './task-step-repo';

useTemporaryDatabase();

beforeEach(() => {
  taskRepo.create({ id: 'a', name: 'a', workflowId: 'WF1', status: 'EXECUTING' });
});

test('steps are listed by attempt and place, and a patch changes only what it names', () => {
  // Created in the reverse of the expected order, so insertion order alone cannot pass: attempt
  // and place are (2, 1), (1, 2) and (1, 1), which sort to First, Second, Again.
  taskStepRepo.create('a', 'Again', 'DELAY', 1, 2);
  taskStepRepo.create('a', 'Second', 'DELAY', 2);
  const first = taskStepRepo.create('a', 'First', 'HTTP_REQUEST', 1);

  taskStepRepo.update(first.id, { status: 'SUCCEEDED', stepOutputs: '{}' });
  // Null is a value to write, whereas the status, not named here, has to stay SUCCEEDED.
  taskStepRepo.update(first.id, { stepOutputs: null });

  expect(taskStepRepo.listByTask('a').map(({ stepName }) => stepName)).toEqual([
    'First',
    'Second',
    'Again',
  ]);
  expect(taskStepRepo.getById(first.id)).toEqual({ ...first, status: 'SUCCEEDED' });
  expect(first).toMatchObject({ order: 1, attempt: 1, status: 'PENDING', logs: null });
  expect(() => taskStepRepo.create('b', 'Lost', 'DELAY', 1)).toThrow('FOREIGN KEY');
});

test('a log grows line by line and loses its oldest text at 200,000 characters', () => {
  const { id } = taskStepRepo.create('a', 'Step', 'DELAY', 1);
  const logs = () => taskStepRepo.getById(id)?.logs ?? '';

  taskStepRepo.appendLog(id, 'ä\0b');
  taskStepRepo.appendLog(id, 'c');
  expect(logs()).toBe('äb\nc\n');

  // The 11 + 199,979 characters make 199,990. The line and its break add 21, so 200,011 lose their
  // first 11, which are exactly 'head of log'.
  taskStepRepo.update(id, { logs: `head of log${'x'.repeat(199_979)}` });
  taskStepRepo.appendLog(id, 'a line of 20 letters');
  expect(logs()).toHaveLength(200_000);
  expect(logs()).toMatch(/^x+a line of 20 letters\n$/);
});

test('cancelling ends the running steps, of one attempt if it is named', () => {
  const running = (attempt: number) => {
    const { id } = taskStepRepo.create('a', 'Step', 'DELAY', 1, attempt);
    taskStepRepo.update(id, { status: 'RUNNING' });
  };
  running(1);
  running(2);
  taskStepRepo.create('a', 'Waiting', 'DELAY', 2, 2);
  const statuses = () => taskStepRepo.listByTask('a').map(({ status }) => status);

  taskStepRepo.cancelRunning('a', 2);
  expect(statuses()).toEqual(['RUNNING', 'CANCELLED', 'PENDING']);
  // With no attempt given, the running steps of the whole task match; the pending one stays.
  taskStepRepo.cancelRunning('a');
  expect(statuses()).toEqual(['CANCELLED', 'CANCELLED', 'PENDING']);
  expect(taskStepRepo.listByTask('a')[0]?.completedAt).toMatch(/Z$/);
});
