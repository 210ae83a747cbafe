/*
 * Follows an app from its submitted form values to the task that is stored and to the input that
 * its steps open. The tests cover the limit of one run at a time, the separation of form values
 * from run settings, the hiding of passwords, the nesting of dotted keys and the refusals. Before
 * each test the queue is silenced and a fresh workflow and app are saved, so tasks change status
 * only when a test does it.
 */
import { beforeEach, expect, it, vi } from 'vitest';

import type { AppFormField } from '#shared/records/app';
import type { TaskStatus } from '#shared/task-status';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { appRepo } from '../../database/repos/app-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { openInput } from '../../engine/run/open-input';
import { taskQueue } from '../../engine/task-queue';
import { workflowService } from '../../workflows/workflow-service';
import { appService } from '../app-service';
import { formService } from '../forms/form-service';
import { appRuns } from './app-runs';
import { expandStructuredValues } from './submitted-values';

useTemporaryDatabase();

const field = (key: string, more: Partial<AppFormField> = {}): AppFormField => ({
  id: key,
  key,
  label: key,
  type: 'text',
  required: false,
  width: 'full',
  ...more,
});

beforeEach(() => {
  // Without this a started run would be handed to the queue, and its status could change under the
  // test.
  vi.spyOn(taskQueue, 'enqueue').mockImplementation(() => {});
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1 })]));
  appRepo.upsert({ id: 'APP', name: 'Offers', workflowId: 'sample', description: 'Writes them.' });
});

it('starts one run of an app at a time', () => {
  const start = () => appRuns.start({ id: 'APP', values: {} });
  const { id, prompt } = start();
  expect(prompt).toBe('App: Offers\n\nWrites them.\n\nNo form values provided.');
  // More failed runs than the 100 that `list` returns by default: the active one has to be found
  // among them all.
  for (let other = 0; other < 120; other++) {
    taskRepo.create({
      id: `TK${other}`,
      name: 'T',
      workflowId: 'sample',
      status: 'FAILED',
      input: { appId: 'APP' },
    });
  }
  const refused: TaskStatus[] = ['CREATED', 'QUEUED', 'EXECUTING', 'PAUSED'];
  for (const status of refused) {
    taskRepo.update(id, { status });
    expect(start).toThrow('This app already has a workflow run in progress.');
    expect(() => appService.remove('APP')).toThrow('has a workflow run in progress');
  }
  // A blocked run no longer holds the place, so the next start succeeds.
  taskRepo.update(id, { status: 'BLOCKED' });
  start();
  expect(appRuns.stats()).toMatchObject([{ appId: 'APP', runCount: 2, lastStatus: 'CREATED' }]);
  // The first run, the 120 failed ones and the second run make 122. The limit of 1000 is lowered
  // to 500, which still covers them.
  expect(appRuns.list('APP', 1000)).toHaveLength(122);
});

it('keeps what a form holds from changing how the run works', () => {
  // Three of these keys look like settings of a run. They may appear under `values`, but at the
  // top level only "city" gets through, and `appId` is that of the app.
  const values = {
    approvalMode: 'full',
    '_orvane.workspaceMode': 'x',
    appId: 'other',
    city: 'Oslo',
  };
  const { input } = appRuns.start({ id: 'APP', values });
  expect(input).toEqual({
    city: 'Oslo',
    appId: 'APP',
    appName: 'Offers',
    values: {
      approvalMode: 'full',
      _orvane: { workspaceMode: 'x' },
      appId: 'other',
      city: 'Oslo',
    },
  });
});

it('shows passwords to nobody but the steps of the run', () => {
  const pin = { id: 'pin', key: 'pin', label: 'PIN', type: 'pin', required: false } as const;
  const design = { id: 'a', title: 'A', body: 'For {{login.user}}, {{login.password}}' };
  const form = formService.save({
    name: 'Login',
    fields: [
      field('login.user'),
      field('login.password', { type: 'password' }),
      field('address'),
      field('cards', { type: 'array', itemFields: [pin] }),
      field('sum', { type: 'number' }),
      field('design', { type: 'catalog' }),
      field('made', { type: 'catalog' }),
    ],
  });
  appRepo.upsert({ id: 'APP', name: 'Offers', workflowId: 'sample', formId: form.id });
  // The password also hides inside the address and a finished design, and the PIN returns as a
  // number in "sum".
  const task = appRuns.start({
    id: 'APP',
    values: {
      'login.user': 'ann',
      'login.password': 'hunter-22',
      // As a calculation copies it.
      address: 'ann:hunter-22',
      cards: [{ pin: '8264' }],
      sum: 8264,
      design,
      made: { ...design, rendered: 'hunter-22!' },
    },
  });
  const stored = JSON.stringify(taskRepo.get(task.id));
  expect(stored).not.toContain('hunter-22');
  expect(stored).not.toContain('8264');
  expect(task.prompt).toContain('login: {"user":"ann","password":"••••••••"}');
  // The first design is filled from the readable values and so shows dots. The second came with
  // its text made, in which the password is replaced.
  expect(task.input).toMatchObject({
    design: { rendered: 'For ann, ••••••••' },
    made: { rendered: '[redacted]!' },
  });
  const { input, entered } = openInput(task);
  expect(input).toMatchObject({
    address: 'ann:hunter-22',
    login: { user: 'ann', password: 'hunter-22' },
    values: { cards: [{ pin: '8264' }] },
  });
  // Each sealed text is listed once, although 8264 stands in both "cards" and "sum". The text of
  // "made" was stored in readable form, so "hunter-22!" does not come back.
  expect([...entered]).toEqual(['hunter-22', 'ann:hunter-22', '8264']);
  // The input of a task from another source is returned as the same object, unopened.
  expect(openInput({ ...task, source: 'user' }).input).toBe(task.input);
});

// "owner.name " is trimmed and joins the record that "owner" already holds. "a." has only one part
// that is not blank, and the last two keys contain unsafe names, so these three stay flat.
it('makes records of keys with dots', () => {
  const owner = { role: 'x' };
  const values = {
    owner,
    'owner.name ': 'Ann',
    'a.b.c': 1,
    'a.': 2,
    '__proto__.x': 3,
    'd.constructor': 4,
  };
  expect(expandStructuredValues(values)).toEqual({
    owner: { role: 'x', name: 'Ann' },
    a: { b: { c: 1 } },
    'a.': 2,
    '__proto__.x': 3,
    'd.constructor': 4,
  });
  // The nested name went into a copy, not into the record that was passed in.
  expect(owner).toEqual({ role: 'x' });
});

it.each<[refusal: string, breakApp: () => void]>([
  ['App not found.', () => appRepo.remove('APP')],
  ['This app is disabled.', () => appRepo.upsert({ ...appRepo.get('APP')!, enabled: false })],
  [
    'This app references a missing workflow. Edit the app and choose a valid workflow.',
    () => appRepo.upsert({ ...appRepo.get('APP')!, workflowId: 'gone' }),
  ],
  [
    'This app references a disabled form. Enable the form or choose another one.',
    () => {
      const { id } = formService.save({ name: 'F', fields: [], enabled: false });
      appRepo.upsert({ ...appRepo.get('APP')!, formId: id });
    },
  ],
])('refuses a run: %s', (refusal, breakApp) => {
  // The app is sound until this call, so each refusal comes from the one thing that was broken.
  breakApp();
  expect(() => appRuns.start({ id: 'APP', values: {} })).toThrow(refusal);
  // The checks run before the task is created, so a refusal leaves none behind.
  expect(taskRepo.list()).toEqual([]);
});
