import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { OPENED_FOLDER_WORKFLOW_ID } from '#shared/records/task';
import { TASK_STATUSES } from '#shared/task-status';

import { getDb, getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { taskVibeMessages } from '../schema/chat-coding';
import { metrics } from '../schema/settings';
import { fileChangeRepo } from './file-change-repo';
import { metricsRepo } from './metrics-repo';
import { repairRepo } from './repair-repo';
import { taskAttachmentRepo } from './task-attachment-repo';
import { type NewTask, taskRepo } from './task-repo';
import { taskStepRepo } from './task-step-repo';

useTemporaryDatabase();

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-01-01') });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Stores a task a second after the one before. */
function create(id: string, task: Partial<NewTask> = {}) {
  vi.advanceTimersByTime(1000);
  return taskRepo.create({ id, name: id, workflowId: 'WF1', status: 'CREATED', ...task });
}

const ids = (tasks: { id: string }[]) => tasks.map(({ id }) => id);

test('a task is stored with its input and read back', () => {
  const task = create('a', { input: { appId: 'AP1', count: 2 }, prompt: 'Do it' });

  expect(task).toMatchObject({
    input: { appId: 'AP1', count: 2 },
    prompt: 'Do it',
    retryCount: 0,
    source: 'user',
    description: null,
    createdAt: '2026-01-01T00:00:01.000Z',
    updatedAt: '2026-01-01T00:00:01.000Z',
  });
  expect(taskRepo.get('a')).toEqual(task);
  expect(taskRepo.get('b')).toBeNull();
  expect(() => create('a')).toThrow('UNIQUE');
});

test('a login in the address of a repository is not stored in clear', () => {
  const repositoryUrl = 'https://ada:secret-token@git.example/report.git';
  create('a', { repositoryUrl });
  create('b', { repositoryUrl: 'https://git.example/report.git' });

  const rows = getRawDb().prepare('SELECT repository_url FROM tasks').all();
  expect(JSON.stringify(rows)).not.toContain('secret-token');
  expect(taskRepo.get('a')).toMatchObject({ repositoryUrl });
  expect(taskRepo.get('b')).toMatchObject({ repositoryUrl: 'https://git.example/report.git' });
});

test('a task made from one that has run starts afresh', () => {
  create('a');
  const done = taskRepo.update('a', { status: 'COMPLETED', reply: 'Done', completedAt: 'then' });

  expect(create('b', { ...done, id: 'b' })).toMatchObject({ reply: null, completedAt: null });
});

test('an update keeps what it does not name and clears what is null', () => {
  create('a', { input: { key: 1 }, prompt: 'Do it', model: 'm' });
  vi.advanceTimersByTime(1000);

  expect(taskRepo.update('a', {})).toMatchObject({
    input: { key: 1 },
    updatedAt: '2026-01-01T00:00:02.000Z',
  });
  expect(taskRepo.update('a', { input: null, prompt: null, status: 'QUEUED' })).toMatchObject({
    input: null,
    prompt: null,
    model: 'm',
    status: 'QUEUED',
  });
  expect(taskRepo.update('b', { status: 'QUEUED' })).toBeNull();
});

test('lists show the newest first; queues and periods the oldest', () => {
  create('a', { status: 'QUEUED', source: 'scheduler:1' });
  create('b', { status: 'COMPLETED', workflowId: 'WF2' });
  create('c', { status: 'QUEUED', source: 'scheduler:1' });
  create('d', { status: 'PAUSED', source: 'scheduler:10' });

  expect(ids(taskRepo.list())).toEqual(['d', 'c', 'b', 'a']);
  expect(ids(taskRepo.list('QUEUED', { limit: 1, offset: 1 }))).toEqual(['a']);
  expect(ids(taskRepo.listByWorkflow('WF1', { limit: 2 }))).toEqual(['d', 'c']);
  expect(ids(taskRepo.listBySource('scheduler:1'))).toEqual(['c', 'a']);
  expect(taskRepo.latestBySource('scheduler:1', TASK_STATUSES)?.id).toBe('c');
  expect(taskRepo.latestBySource('scheduler:', TASK_STATUSES)).toBeNull();

  expect(ids(taskRepo.listByStatuses(['QUEUED', 'PAUSED']))).toEqual(['a', 'c', 'd']);
  expect(taskRepo.listByStatuses([])).toEqual([]);
  expect(taskRepo.countByStatus(['QUEUED', 'PAUSED'])).toBe(3);
  expect(taskRepo.countByStatus([])).toBe(0);

  const period = ['2026-01-01T00:00:02.000Z', '2026-01-01T00:00:03.000Z'] as const;
  expect(ids(taskRepo.listCreatedBetween(...period))).toEqual(['b', 'c']);
  expect(ids(taskRepo.listCreatedBetween(...period, 0))).toEqual(['b']);
});

test('runs are counted by app and by workflow, with the state of the newest', () => {
  const app = (status: NewTask['status'], source: NewTask['source'] = 'app') => ({
    input: { appId: 'AP1' },
    status,
    source,
  });
  create('a', app('FAILED'));
  create('b', app('COMPLETED'));
  create('c', app('QUEUED', 'user'));
  create('d', { source: 'app', input: { other: 1 } });
  create('e', { source: 'app', workflowId: 'WF2' });
  getRawDb().exec("UPDATE tasks SET input_json = '{ damaged' WHERE id = 'e'");

  expect(taskRepo.appRunStats()).toEqual([
    { appId: 'AP1', runCount: 2, lastRunAt: '2026-01-01T00:00:02.000Z', lastStatus: 'COMPLETED' },
  ]);
  expect(ids(taskRepo.listByApp('AP1'))).toEqual(['c', 'b', 'a']);
  expect(taskRepo.get('e')?.input).toBeNull();
  expect(taskRepo.workflowRunStats()).toEqual([
    {
      workflowId: 'WF1',
      runCount: 4,
      lastRunAt: '2026-01-01T00:00:04.000Z',
      lastStatus: 'CREATED',
    },
    {
      workflowId: 'WF2',
      runCount: 1,
      lastRunAt: '2026-01-01T00:00:05.000Z',
      lastStatus: 'CREATED',
    },
  ]);
});

test('a removed task leaves nothing of its runs behind', () => {
  for (const id of ['a', 'kept']) {
    create(id);
    taskStepRepo.create(id, 'Step', 'DELAY', 1);
    taskAttachmentRepo.create(id, { name: 'n', mimeType: 'm', size: 1, kind: 'file' });
    fileChangeRepo.record(id, { file: 'f', beforeHash: '', afterHash: 'x', timestamp: 'then' });
    repairRepo.record(id, { attempt: 1, errorType: 'e', errorSummary: 's', fixApplied: 'f' });
    metricsRepo.record('tasks.executed', 1, id);
    getDb().insert(taskVibeMessages, {
      id,
      taskId: id,
      role: 'user',
      content: 'Hello',
      createdAt: 'then',
    });
  }

  taskRepo.remove('a');
  taskRepo.remove('unknown');

  for (const id of ['a', 'kept']) {
    const left = [
      taskRepo.get(id) ? 1 : 0,
      taskStepRepo.listByTask(id).length,
      taskAttachmentRepo.listByTask(id).length,
      fileChangeRepo.listByTask(id).length,
      repairRepo.listByTask(id).length,
      getDb().count(metrics, { taskId: id }),
      getDb().count(taskVibeMessages, { taskId: id }),
    ];
    expect(left).toEqual(Array(7).fill(id === 'kept' ? 1 : 0));
  }
});

test('attachments come back in the order in which they were stored, without what they lack', () => {
  create('a');
  const attachment = (name: string) => ({ name, mimeType: 'm', size: 1, kind: 'file' }) as const;
  taskAttachmentRepo.create('a', attachment('old'));
  const names = Array.from({ length: 30 }, (_, i) => `${(i * 7) % 30}`);

  const stored = taskAttachmentRepo.replaceForTask('a', [
    { ...attachment('picture'), kind: 'image', dataBase64: 'AAAA', width: 3, height: 4 },
    ...names.map(attachment),
  ]);

  expect(taskAttachmentRepo.listByTask('a')).toEqual(stored);
  expect(stored.map(({ name }) => name)).toEqual(['picture', ...names]);
  expect(stored[0]).toMatchObject({ dataBase64: 'AAAA', width: 3, height: 4 });
  expect(stored[1]).not.toHaveProperty('width');
  expect(() => taskAttachmentRepo.replaceForTask('b', [attachment('x')])).toThrow('FOREIGN KEY');
});

test('each changed file is listed once, with its latest change', () => {
  const change = (file: string, afterHash: string, timestamp: string) =>
    fileChangeRepo.record('a', { file, beforeHash: '0', afterHash, timestamp });
  change('one', 'first', '1');
  change('two', 'only', '2');
  change('one', 'last', '3');

  expect(fileChangeRepo.listByTask('a')).toEqual([
    { file: 'one', beforeHash: '0', afterHash: 'last', timestamp: '3' },
    { file: 'two', beforeHash: '0', afterHash: 'only', timestamp: '2' },
  ]);
});

test('the newest repairs are kept', () => {
  for (const attempt of [3, 1, 2]) {
    vi.advanceTimersByTime(1);
    repairRepo.record('a', { attempt, errorType: 'e', errorSummary: 's', fixApplied: 'f' });
  }
  repairRepo.pruneByTask('a', 5);
  expect(repairRepo.listByTask('a').map(({ attempt }) => attempt)).toEqual([1, 2, 3]);
  repairRepo.pruneByTask('a', 2);
  expect(repairRepo.listByTask('a').map(({ attempt }) => attempt)).toEqual([1, 2]);
});

test('the outcomes of a period have every run of an app, and compare with the time before', () => {
  create('before', { input: { appId: 'AP1' } });
  create('folder', { workflowId: OPENED_FOLDER_WORKFLOW_ID });
  const runs = Array.from({ length: 10 }, (_, index) => {
    const { id } = create(`run-${index}`, { input: { appId: 'AP1' } });
    return taskRepo.update(id, { status: index === 0 ? 'COMPLETED' : 'FAILED' });
  });
  const [from, to] = [runs[0]!.createdAt, runs[9]!.createdAt];
  const { tasks, before } = taskRepo.outcomes(from, to);
  expect(before).toBe(2);
  expect(Object.groupBy(tasks, ({ status }) => status)).toMatchObject({
    COMPLETED: { length: 1 },
    FAILED: { length: 9 },
  });
});
