/*
 * Puts a task of two steps on the queue, waits for it and checks its final state, its reply and
 * the outcome of both steps.
 */
import { expect, test } from 'vitest';

import { sampleStep } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../database/database.fixture';
import { sampleTask, stepOutcomes, taskReaches } from './task-run.fixture';
import { taskQueue } from './task-queue';

useTemporaryDatabase();

const set = (id: string, value: string) => sampleStep(id, 'VARIABLE_SET', { key: id, value });

test('a queued task runs its steps one after another and answers', async () => {
  // The second value reads the result of the first, so "Hello world" comes out only if the steps
  // ran in this order.
  const id = sampleTask([set('first', 'Hello'), set('answer', '{{ results.first }} world')]);

  taskQueue.enqueue(id);
  const task = await taskReaches(id);

  expect(task).toMatchObject({ status: 'COMPLETED', reply: 'Hello world', executionState: null });
  expect(stepOutcomes(id)).toEqual(['first SUCCEEDED', 'answer SUCCEEDED']);
});
