/*
 * Runs tasks through the queue and the engine over a temporary database, with scripted handlers in
 * place of real steps. A `work` step hangs on a promise whose resolver sits in the shared map
 * `working`, so a test reads from its keys what runs now and ends a step by calling its entry. The
 * queue often puts off its dispatch with setImmediate, so tests poll or let the event loop turn
 * before they look. The queue keeps its state at module level, so each test has to end its runs
 * before the next begins.
 */
import { setImmediate as settled, setTimeout as delay } from 'node:timers/promises';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import { sampleStep } from '#shared/workflow/samples';
import type { StepContext } from '#shared/workflow/step-context';

import { eventBus } from '../core/event-bus';
import { useTemporaryDatabase } from '../database/database.fixture';
import { projectRepo } from '../database/repos/project-repo';
import { taskRepo } from '../database/repos/task-repo';
import {
  listPendingWorkflowApprovals,
  requestWorkflowApproval,
  resolveWorkflowApprovalGate,
} from '../human-work/approval-gate';
import { workspaceLockService } from '../tasks/workspace-lock-service';
import { workerFleetService } from '../worker-fleet/worker-fleet-service';
import { setScript } from './executor/scripted-handlers.fixture';
import { step } from './executor/scripted-steps.fixture';
import { sampleTask, stepOutcomes, taskReaches } from './task-run.fixture';
import { taskQueue } from './task-queue';
import { workflowEngine } from './workflow-engine';

const folder = useTemporaryDatabase();

/** The tasks whose step runs, and for each the function that ends it. */
const working = new Map<string, () => void>();

beforeEach(() => {
  // Subscribes the queue to released folders and to project and fleet updates. Without this, a
  // task that waits for one of them would not start when it becomes free.
  taskQueue.recover();
  setScript({
    work: ({ task }: StepContext) =>
      new Promise<void>((resolve) => {
        // The entry removes itself before it resolves, so the map holds only steps that still
        // hang.
        working.set(task.id, () => {
          working.delete(task.id);
          resolve();
        });
      }),
  });
});

afterEach(async () => {
  const open = taskRepo.list().map(({ id }) => id);
  for (const id of open) taskQueue.cancel(id);
  // The scripted `work` step does not listen to its signal, so a cancelled run ends only when its
  // resolver is called. This is repeated on each poll because a step may register after an earlier
  // pass.
  await vi.waitFor(() => {
    working.forEach((end) => end());
    expect(open.filter(taskQueue.isRunning)).toEqual([]);
  });
  // Gives a dispatch that is already planned its turn before the worker fleet shuts down.
  await settled();
  workerFleetService.shutdown();
});

/**
 * `enqueue` dispatches before it returns, so the order of these calls decides who gets a free
 * place first.
 */
const queued = (task = {}) => {
  const id = sampleTask([step('work')], {}, task);
  taskQueue.enqueue(id);
  return id;
};
/**
 * Compares the whole set, sorted because the map keeps the order of arrival. One task too many
 * fails it just as a missing one does.
 */
const works = (...ids: string[]) =>
  vi.waitFor(() => expect([...working.keys()].sort()).toEqual([...ids].sort()));

test('three tasks run at once, the oldest first, and never two in one folder', async () => {
  const root = { workspaceRoot: `${folder}/shared` };
  const first = queued(root);
  const second = queued({ workspaceRoot: `${folder}/shared/` });
  const inside = queued({ workspaceRoot: `${folder}/shared/part` });
  const [third, fourth, fifth] = [queued(), queued(), queued()];

  await works(first, third, fourth);
  // `first` holds the shared folder, and `third` and `fourth` fill the other two places. That
  // leaves `second`, `inside` and `fifth` in the queue.
  expect(taskQueue.size).toBe(3);
  working.get(third)?.();
  // `fifth` overtakes the older `second` and `inside`, whose folder `first` still holds.
  await works(first, fourth, fifth);
  working.get(first)?.();
  await works(second, fourth, fifth);
  working.get(fourth)?.();
  await taskReaches(fourth);
  // `second` now holds the parent folder, so `inside` has to wait although only two tasks still
  // run.
  expect(taskRepo.get(inside)?.status).toBe('QUEUED');
});

test('a task starts as soon as what it waited for is free', async () => {
  // A lock taken outside the queue stands for other work. It also covers the folder `inner` below
  // it.
  const unlock = workspaceLockService.acquire(`${folder}/busy`, 'vibe:x');
  const locked = queued({ workspaceRoot: `${folder}/busy/inner` });
  const project = projectRepo.create({ name: 'P', workspaceRoot: `${folder}/p` });
  const held = queued({ projectId: project.id });
  await settled();
  expect(working.size).toBe(0);
  // The queue writes the reason for waiting into `errorMessage`, which `enqueue` has cleared
  // before.
  expect([locked, held].map((id) => taskRepo.get(id)?.errorMessage)).toEqual([
    'Waits for its folder: other work is using it.',
    'Waits until the project "P" runs.',
  ]);

  unlock();
  await works(locked);
  const running = projectRepo.update(project.id, { status: 'running' });
  // The queue listens to this event, not to the stored project, so the test publishes it itself.
  if (running) eventBus.publish(IPC_EVENTS.projectUpdated, running);
  await works(locked, held);
});

test('tasks that wait for people let others run, and take a place again before they go on', async () => {
  const asked = step('ask', { type: 'HUMAN_APPROVAL' });
  const tasks = [1, 2].map(() => sampleTask([asked, step('work')], { timeoutMinutes: 1 }));
  const paused = sampleTask([step('short'), step('work')]);
  setScript({
    ask: ({ task, signal }) => requestWorkflowApproval(task.id, 'Go on?', signal, 7_200_000),
    // The step pauses its own task. The pause takes effect before the next step, so `work` does
    // not begin yet.
    short: () => taskQueue.pause(paused),
    work: ({ task }) =>
      new Promise<void>((resolve) => {
        working.set(task.id, () => (working.delete(task.id), resolve()));
      }),
  });
  const waiting = [...tasks, paused];
  for (const id of waiting) taskQueue.enqueue(id);
  await vi.waitFor(() => expect(listPendingWorkflowApprovals()).toHaveLength(2));
  const others = [queued(), queued(), queued()];
  // All three places are taken by the new tasks, so the three that wait must have given theirs up.
  await works(...others);
  expect(waiting.map((id) => taskRepo.get(id)?.status)).toEqual(Array(3).fill('PAUSED'));

  const [gate] = listPendingWorkflowApprovals();
  if (gate) resolveWorkflowApprovalGate(gate, true);
  // Time for the approved task to ask for its place before the paused one does, and after the
  // second delay, for either to start wrongly while all places are taken.
  await delay(50);
  taskQueue.resume(paused);
  await delay(50);
  expect([...working.keys()].sort()).toEqual([...others].sort());

  const [first = '', ...rest] = others;
  working.get(first)?.();
  // One place became free, and it goes to the approved task, which asked first. The resumed one
  // still counts as running, though it waits for a place.
  await works(...rest, gate?.taskId ?? '');
  expect(taskQueue.isRunning(paused)).toBe(true);
});

test('an order that may have arrived is not placed again by the next start', async () => {
  const id = sampleTask([step('order'), step('pay')], { executionMode: 'PARALLEL' });
  const answer = Promise.withResolvers<void>();
  const order = vi.fn(({ neverRepeat }: StepContext) => (neverRepeat?.(), answer.promise));
  setScript({ order, pay: order });
  // Runs past the queue, so `recover` does not know the task as its own and treats it like one
  // from an earlier process. PARALLEL keeps both requests open at once, which is why the message
  // names both steps.
  const run = workflowEngine.run(id);
  await vi.waitFor(() => expect(order).toHaveBeenCalledTimes(2));
  workflowEngine.supersede(id);

  taskQueue.recover();
  await settled();
  expect(taskRepo.get(id)).toMatchObject({
    status: 'FAILED',
    errorMessage: expect.stringContaining('"order" and "pay" were sending their requests'),
  });
  // Lets the superseded run end. The count stays at two, so no request was sent again.
  answer.resolve();
  await run;
  expect(order).toHaveBeenCalledTimes(2);
});

test('a task that is stopped by force and queued again runs again, after its old run', async () => {
  const id = queued();
  await works(id);
  // Kept aside because the new run registers its own resolver under the same id.
  const endOfOldRun = working.get(id);

  taskQueue.forceStop(id);
  expect(taskRepo.get(id)).toMatchObject({
    status: 'CANCELLED',
    errorMessage: 'Task was force stopped by the user.',
  });
  expect(stepOutcomes(id)).toEqual(['work CANCELLED']);
  // The status is already CANCELLED, but the handler has not returned, so the old run is still
  // going.
  expect(taskQueue.isRunning(id)).toBe(true);

  taskQueue.enqueue(id);
  // Without this, the old entry could satisfy `works(id)` before the new run has begun.
  working.clear();
  endOfOldRun?.();
  await works(id);
  working.get(id)?.();
  expect(await taskReaches(id)).toMatchObject({ status: 'COMPLETED' });
});

test('what an earlier process left unfinished is queued again, but not what runs by now', async () => {
  const interrupted = sampleTask([step('work')], {}, { status: 'VERIFYING' });
  const untouched = sampleTask([step('work')]);
  const started = queued();
  await works(started);
  taskQueue.recover();
  await works(started, interrupted);
  // `recover` takes up active statuses only, and a task that was merely created is not among them.
  expect(taskRepo.get(untouched)?.status).toBe('CREATED');
  expect(taskRepo.get(started)?.status).toBe('EXECUTING');
});

test('a task that the user paused stays so after a restart, and keeps its folder', async () => {
  const root = { workspaceRoot: `${folder}/kept` };
  const paused = sampleTask([step('work')], {}, { ...root, status: 'PAUSED' });
  const cancelled = sampleTask([step('work')], {}, { status: 'PAUSED' });
  const asked = sampleTask([step('work')], {}, { status: 'PAUSED' });
  // `isHeld` marks a pause by the user. `asked` lacks it, so `recover` puts that task back on the
  // queue.
  for (const id of [paused, cancelled]) taskRepo.update(id, { isHeld: true });
  taskQueue.recover();
  const next = queued(root);
  await works(asked);
  expect([paused, next].map((id) => taskRepo.get(id)?.status)).toEqual(['PAUSED', 'QUEUED']);
  // A paused task does not count as waiting in `cancel`. It is cancelled here because `recover`
  // had kept it in the held folders.
  taskQueue.cancel(cancelled);
  expect(taskRepo.get(cancelled)?.status).toBe('CANCELLED');
  // No run exists to resume, so the task is queued anew. That gives its held folder back, and the
  // task takes it before `next`.
  taskQueue.resume(paused);
  await works(asked, paused);
});

test('a waiting task is cancelled at once, and one that has ended stays as it ended', async () => {
  workspaceLockService.acquire(`${folder}/held`, 'vibe:y');
  const waiting = queued({ workspaceRoot: `${folder}/held` });
  taskQueue.cancel(waiting);
  expect(taskRepo.get(waiting)?.status).toBe('CANCELLED');

  const done = sampleTask([sampleStep('a', 'LOG_OUTPUT')], {}, { status: 'COMPLETED' });
  // Neither call may write over an end status: `cancel` changes waiting or held tasks, and
  // `forceStop` checks for an end first.
  taskQueue.cancel(done);
  taskQueue.forceStop(done);
  expect(taskRepo.get(done)?.status).toBe('COMPLETED');
});
