/*
 * Exercises the task service against a temporary database with the queue stubbed, so no workflow
 * runs. Enqueuing merely writes the status QUEUED, which lets a test tell the task that a command
 * returns from the one that is stored. Tests that need an ended run create a task through the
 * service and then overwrite its row through the repository. Refusals are checked by a part of
 * their message. Most of the state is rows in the database; the checkout and project tests also
 * make real folders, and the former runs git through a shell.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, it, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import type { Attachment } from '#shared/records/attachment';
import type { Task } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { eventBus } from '../core/event-bus';
import { useTemporaryDatabase } from '../database/database.fixture';
import { taskAttachmentRepo } from '../database/repos/task-attachment-repo';
import { taskRepo } from '../database/repos/task-repo';
import { taskStepRepo } from '../database/repos/task-step-repo';
import { taskQueue } from '../engine/task-queue';
import { workflowService } from '../workflows/workflow-service';
import { folderService } from '../tasks/folder-service';
import { taskWorkspaceDir } from '../tasks/task-workspace';
import { taskService } from './task-service';
import { lockOwner, workspaceLockService } from '../tasks/workspace-lock-service';

/**
 * Also the parent for the folders that tests lock or open as projects.
 */
const folder = useTemporaryDatabase();

/**
 * The size matches the two bytes of the text, so neither the stated nor the actual size trips a
 * limit unless a test overrides it.
 */
const note: Attachment = {
  name: 'a.txt',
  mimeType: 'text/plain',
  size: 2,
  kind: 'text',
  textContent: 'hi',
};

// Restoring comes first, so that a spy or a changed return value of one test does not reach the
// next.
beforeEach(() => {
  vi.restoreAllMocks();
  // Stands in for the real queue: the row changes but nothing starts. Commands that read the task
  // again after queuing therefore answer QUEUED, while create answers with the earlier CREATED.
  vi.spyOn(taskQueue, 'enqueue').mockImplementation((id) => {
    taskRepo.update(id, { status: 'QUEUED' });
  });
  vi.spyOn(taskQueue, 'isRunning').mockReturnValue(false);
  // Tests submit this workflow under the id "sample". Its single delay needs no agent, so the
  // check before a run lets it pass.
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1 })]));
});

/** A task whose run has ended. */
function endedTask(status: TaskStatus, more: Partial<Task> = {}): Task {
  // Goes through the service, so the task has a real workflow snapshot and a stored attachment for
  // later runs to keep or replace.
  const { id } = taskService.create({
    name: 'Report',
    workflowId: 'sample',
    repositoryUrl: 'https://example.org/a.git',
    input: { city: 'Oslo' },
    attachments: [note],
  });
  // No run takes place here, so the end state is written straight into the row, together with
  // whatever else the test needs.
  const ended = taskRepo.update(id, { status, ...more });
  // The repository may answer null, so this also narrows the type for the callers.
  if (!ended) throw new Error('The task is gone.');
  return ended;
}

it('stores a task with its workflow and files, and puts it on the queue', () => {
  const published = vi.spyOn(eventBus, 'publish');
  // The blanks around the workflow id check that it is trimmed before the lookup.
  const task = taskService.create(
    { name: 'Report', workflowId: ' sample ', attachments: [note], workspaceRoot: '/w/a' },
    'mcp',
  );
  // The answer was built before queuing, hence CREATED here and QUEUED when the same task is read
  // again below.
  expect(task).toMatchObject({ status: 'CREATED', source: 'mcp', retryCount: 0 });
  // The snapshot is the stored JSON text itself and not a re-serialised copy, so strict equality
  // holds.
  expect(task.workflowSnapshot).toBe(workflowService.getRaw('sample'));
  expect(taskService.get(task.id)?.status).toBe('QUEUED');
  expect(taskAttachmentRepo.listByTask(task.id)).toMatchObject([note]);
  expect(folderService.recent()).toEqual([{ path: '/w/a', name: 'a' }]);
  expect(published).toHaveBeenCalledWith(IPC_EVENTS.taskUpdated, task);
});

/**
 * Only the stated size grows while the text stays two bytes long. That is enough, because
 * validation counts the greater of the stated and the actual size.
 */
const megabytes = (count: number, extra = 0) => ({ ...note, size: count * 1024 * 1024 + extra });

// The first entry of each row is both the test title and the expected part of the message. Ten
// megabytes and one byte break the limit for one file; three files of nine pass that limit but add
// up to 27, over the total of 25.
it.each<[refusal: string, submission: { workflowId?: string; attachments?: Attachment[] }]>([
  ['Workflow not found: WF9', { workflowId: 'WF9' }],
  ['Workflow is disabled: off', { workflowId: 'off' }],
  // The default workflow, which works with an agent.
  ['No AI agent is configured.', { workflowId: ' ' }],
  ['"a.txt" has no readable content.', { attachments: [{ ...note, textContent: '' }] }],
  ['"a.txt" exceeds the 10 MB attachment limit.', { attachments: [megabytes(10, 1)] }],
  ['exceed the 25 MB total', { attachments: [megabytes(9), megabytes(9), megabytes(9)] }],
])('refuses a task: %s', (refusal, submission) => {
  // A disabled copy under its own id, which leaves "sample" usable for the attachment rows.
  workflowService.create({ ...workflowService.get('sample'), id: 'off', enabled: false });
  expect(() => taskService.create({ name: 'Report', workflowId: 'sample', ...submission })).toThrow(
    refusal,
  );
  // Files and workflow are checked before the transaction opens, so a refusal leaves no row
  // behind.
  expect(taskService.list()).toEqual([]);
});

it('continues a task with the next instruction in the same folder', () => {
  // Error and execution state are filled in so that the test can see them being cleared.
  const { id } = endedTask('FAILED', { errorMessage: 'No', executionState: '{}' });
  const next = taskService.continue(id, {
    prompt: ' Go on ',
    repositoryUrl: null,
    input: { days: 2 },
    attachments: [
      { name: 'b.txt', mimeType: 'text/plain', size: 1, kind: 'text', textContent: 'b' },
    ],
  });
  // Old and new input are merged: the city stays from the first run and the days are added. The
  // run settings under "_orvane" mark a second run that reuses its checkouts, and an explicit null
  // removes the repository.
  expect(next).toMatchObject({
    name: 'Report',
    prompt: 'Go on',
    description: 'Go on',
    status: 'QUEUED',
    retryCount: 1,
    repositoryUrl: null,
    errorMessage: null,
    executionState: null,
    input: {
      city: 'Oslo',
      days: 2,
      _orvane: { continuation: true, workspaceMode: 'reuse-or-clone', runNumber: 2 },
    },
  });
  // The new file comes first, and the one from the earlier run is kept.
  expect(taskAttachmentRepo.listByTask(id).map(({ name }) => name)).toEqual(['b.txt', 'a.txt']);
});

it('runs no task again while anything still works on it', () => {
  const { id } = endedTask('CANCELLED');
  // Makes all three attempts afresh at each call. An attempt that wrongly succeeds yields a task
  // instead of a text, which then fails the comparison.
  const refusals = () =>
    [
      () => taskService.retry(id),
      () => taskService.continue(id, { prompt: 'Go on' }),
      () => taskService.rerun(id, { name: 'Again' }),
    ].map((again) => {
      try {
        return again();
      } catch (error) {
        return String(error);
      }
    });
  const expectAll = (words: string) =>
    expect(refusals()).toEqual(Array(3).fill(expect.stringContaining(words)));

  // The stored status is still CANCELLED, so this refusal comes from the queue alone.
  vi.mocked(taskQueue.isRunning).mockReturnValue(true);
  expectAll('still stopping');
  vi.mocked(taskQueue.isRunning).mockReturnValue(false);
  // The lock names refinement of this very task as its owner. It is released before the next case,
  // so that the paused status alone explains that refusal.
  const release = workspaceLockService.acquire(folder, lockOwner.refine(id));
  expectAll('being refined');
  release();
  taskRepo.update(id, { status: 'PAUSED' });
  expectAll('already running or queued');
  // The status would allow a new run; the source is what forbids it.
  taskRepo.update(id, { status: 'COMPLETED', source: 'project' });
  expect(() => taskService.retry(id)).toThrow('IDE workspaces do not run workflows.');
});

it('knows what a new run would delete, because it clones again', async () => {
  const clone = sampleStep('clone', 'REPOSITORY_CLONE');
  workflowService.create({ ...sampleWorkflow([clone]), id: 'cloning' });
  // Risk is judged by the snapshot that the task keeps, so replacing that is enough to make it a
  // cloning task.
  const { id } = endedTask('FAILED', { workflowSnapshot: workflowService.getRaw('cloning') });
  // One level below the task's workspace, where checkouts are looked for.
  const checkout = join(taskWorkspaceDir(id), 'shop');
  // The identity is given on the command line, so commits work on a machine without a git
  // configuration.
  const commit = 'git -c user.name=T -c user.email=t@example.org commit -q --allow-empty -m';
  mkdirSync(checkout, { recursive: true });
  // With -e the shell stops at the first failing command, and the call then throws, so a broken
  // setup cannot pass unnoticed.
  const inShell = (command: string) => execFileSync('sh', ['-ec', command], { cwd: checkout });
  // The remote is needed because a repository without an origin is skipped. Pushing records a
  // remote branch, so commit One does not count as at risk.
  inShell(`git init -q --bare ../../origin-${id}; git init -q .; ${commit} One
    git remote add origin ../../origin-${id}; git push -q -u origin HEAD`);
  expect(await taskService.workAtRisk(id)).toEqual({ files: 0, commits: 0 });
  // One commit that no remote has and two untracked files give the counts expected below.
  inShell(`${commit} Mine; echo mine > a.txt; echo mine > b.txt`);
  expect(await taskService.workAtRisk(id)).toEqual({ files: 2, commits: 1 });
  // A continued run goes on with its checkouts.
  taskRepo.update(id, { input: { _orvane: { workspaceMode: 'reuse-or-clone' } } });
  // The step names no workspace mode, so that of the run decides. It begins with "reuse", hence
  // nothing is cloned anew and the same changes are no longer at risk.
  expect(await taskService.workAtRisk(id)).toEqual({ files: 0, commits: 0 });
});

it('plans how a task can recover, and retries it that way', () => {
  // The state points at attempt 1, which decides the step records that the plan counts.
  const { id } = endedTask('FAILED', { executionState: '{"resumeAttempt":1,"results":{}}' });
  const record = (name: string, attempt: number, status: 'SUCCEEDED' | 'FAILED') => {
    const step = taskStepRepo.create(id, name, 'DELAY', 1, attempt);
    taskStepRepo.update(step.id, { status });
  };
  record('one', 1, 'SUCCEEDED');
  record('two', 1, 'FAILED');
  // A decoy from attempt 2. Were it counted, "one" would be the failed step; attempt 1 alone gives
  // one completed step and "two" as the failure.
  record('one', 2, 'FAILED');
  // Saving the same content still raises the version from 1.0.0 to 1.0.1, while the task keeps its
  // old snapshot.
  workflowService.update('sample', workflowService.get('sample'));
  expect(taskService.recoveryPlan(id)).toEqual({
    taskId: id,
    canResume: true,
    hasOriginalSnapshot: true,
    completedStepCount: 1,
    failedStepName: 'two',
    originalWorkflowVersion: '1.0.0',
    latestWorkflowVersion: '1.0.1',
    latestWorkflowAvailable: true,
    recommendedMode: 'resume',
  });
  // Without a mode the recommended one applies, here resume, so the execution state survives.
  expect(taskService.retry(id)).toMatchObject({
    status: 'QUEUED',
    retryCount: 1,
    executionState: '{"resumeAttempt":1,"results":{}}',
  });
  expect(taskAttachmentRepo.listByTask(id)).toHaveLength(1);

  taskRepo.update(id, { status: 'COMPLETED' });
  expect(() => taskService.retry(id, 'resume')).toThrow('Restart it instead.');
  // A completed task has nothing to resume, so a retry without a mode starts over and drops the
  // state.
  expect(taskService.retry(id)).toMatchObject({ executionState: null });
  // The retry before left the task QUEUED, which would be refused as live.
  taskRepo.update(id, { status: 'CANCELLED' });
  expect(taskService.retry(id, 'restart-latest')?.workflowSnapshot).toContain('1.0.1');
});

it('changes a submission and takes over the workflow as it is now', () => {
  const { id } = endedTask('COMPLETED');
  workflowService.update('sample', workflowService.get('sample'));
  // A blank description clears the field, whereas the repository, absent from the patch, stays.
  // The status does not change, since an update queues nothing.
  expect(taskService.update(id, { name: ' New ', description: ' ' })).toMatchObject({
    name: 'New',
    description: null,
    repositoryUrl: 'https://example.org/a.git',
    status: 'COMPLETED',
    workflowSnapshot: workflowService.getRaw('sample'),
  });
  // The name is checked while the patch is being built, so the row is not written.
  expect(() => taskService.update(id, { name: ' ' })).toThrow('Task name is required.');
});

it('cancels a waiting task before it is deleted, and tells every window', () => {
  // Stubbed to do nothing, so the test sees just whether removal asks for it.
  const cancel = vi.spyOn(taskQueue, 'cancel').mockReturnValue();
  const published = vi.spyOn(eventBus, 'publish');
  const { id } = taskService.create({ name: 'Report', workflowId: 'sample' });
  taskService.remove(id);
  // A second removal finds no task and must not cancel again.
  taskService.remove(id);
  expect(cancel).toHaveBeenCalledExactlyOnceWith(id);
  expect(published).toHaveBeenCalledWith(IPC_EVENTS.taskDeleted, { id });
  expect(taskService.get(id)).toBeNull();
});

it('keeps one task for each opened folder and for each project', () => {
  const first = join(folder, 'first');
  const second = join(folder, 'second');
  for (const path of [first, second]) mkdirSync(path);
  const plain = taskService.openProjectCode(first);
  expect(plain).toMatchObject({ name: 'first', status: 'COMPLETED', source: 'project' });
  // A trailing slash still means the same folder.
  expect(taskService.openProjectCode(`${first}/`).id).toBe(plain.id);
  // A task that belongs to no project yet is taken over by the one that opens its folder.
  const linked = taskService.openProjectCode(first, { projectId: 'P', name: 'Shop' });
  expect(linked).toMatchObject({ id: plain.id, projectId: 'P', name: 'Shop' });
  // The folder's task now belongs to P, so Q gets one of its own.
  expect(taskService.openProjectCode(first, { projectId: 'Q' }).id).not.toBe(plain.id);
  // The project outweighs the folder: the task of P moves along to the new path.
  expect(taskService.openProjectCode(second, { projectId: 'P' })).toMatchObject({
    id: plain.id,
    workspaceRoot: second,
  });
  expect(() => taskService.openProjectCode(join(folder, 'none'))).toThrow('existing project');
});
