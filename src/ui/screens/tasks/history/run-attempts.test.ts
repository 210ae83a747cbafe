/*
 * Pins down how step records are grouped into runs, how checkpoints are ordered and how stored
 * JSON is read when it has the wrong shape.
 */
import type { TaskStepRecord } from '#shared/records/task';
import type { StepStatus } from '#shared/task-status';

import { checkpoints, readObject, readSnapshot, runAttempts } from './run-attempts';

/**
 * The cast lets a test name only the facts it is about. Steps without an `attempt` are expected to
 * land in run 1.
 */
const step = (facts: Partial<TaskStepRecord>) => facts as TaskStepRecord;

// The first two cases fix the precedence: `RUNNING` beats `FAILED`, which beats `CANCELLED`.
// Skipped steps count as done, and percentages are rounded, so 1 of 3 gives 33 and 2 of 3 gives
// 67.
it.each<[StepStatus[], StepStatus, number]>([
  [['RUNNING', 'FAILED'], 'RUNNING', 0],
  [['SUCCEEDED', 'CANCELLED', 'FAILED'], 'FAILED', 33],
  [['SKIPPED'], 'SUCCEEDED', 100],
  [['SUCCEEDED', 'SUCCEEDED', 'PENDING'], 'PENDING', 67],
])('steps that are %s make a run that is %s', (statuses, status, percent) => {
  const steps = statuses.map((each, order) => step({ status: each, order }));
  expect(runAttempts(steps)).toMatchObject([{ number: 1, status, percent }]);
});

it('puts the newest run and its checkpoints first', () => {
  const kept = { stateSnapshot: '{}', status: 'SUCCEEDED' } as const;
  // Step d has no snapshot and is no checkpoint, but still belongs to run 2. Step c has no end
  // time and sorts before b, and a comes last because its attempt is older.
  const steps = [
    step({ ...kept, id: 'a', order: 1, completedAt: '1' }),
    step({ ...kept, id: 'b', order: 2, attempt: 2, completedAt: '3', startedAt: '2' }),
    step({ ...kept, id: 'c', order: 1, attempt: 2, completedAt: null }),
    step({ id: 'd', order: 3, attempt: 2 }),
  ];
  expect(checkpoints(steps).map(({ id }) => id)).toEqual(['c', 'b', 'a']);
  expect(runAttempts(steps)).toMatchObject([
    { number: 2, startedAt: '2', completedAt: '3', steps: [{ id: 'c' }, { id: 'b' }, { id: 'd' }] },
    { number: 1 },
  ]);
  expect(runAttempts([])).toEqual([]);
});

it('reads what is no object as an empty one', () => {
  expect(['[1]', 'null', 'x', null, '{"a":1}'].map(readObject)).toEqual([{}, {}, {}, {}, { a: 1 }]);
  expect(readSnapshot('{"state":[1],"truncatedPaths":["a",2]}')).toEqual({
    state: {},
    truncatedPaths: ['a'],
  });
});
