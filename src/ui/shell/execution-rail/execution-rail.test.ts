import { TestBed } from '@angular/core/testing';

import type { Task, TaskStepRecord } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../window-providers';
import { activeTasks } from './active-tasks';
import { ExecutionRail } from './execution-rail';
import { stepSummary, tailLogsText, tipPlace } from './rail-step';

const task = (id: string, status: TaskStatus, facts: Partial<Task> = {}) =>
  ({ id, status, updatedAt: '1', ...facts }) as Task;

it('puts work in progress before what waits, and leaves out drafts of projects', () => {
  const tasks = [
    task('queued', 'QUEUED', { updatedAt: '9' }),
    task('blocked', 'BLOCKED'),
    task('draft', 'CREATED', { projectId: 'P1' }),
    task('new', 'CREATED'),
    task('older', 'EXECUTING'),
    task('newer', 'ANALYZING', { updatedAt: '2' }),
    task('paused', 'PAUSED'),
  ];
  expect(activeTasks(tasks).map(({ id }) => id)).toEqual([
    'newer',
    'older',
    'paused',
    'queued',
    'new',
  ]);
});

it('tells the end of a log, or what the status means', () => {
  const step = (logs: string | null) => ({ status: 'RUNNING', logs }) as TaskStepRecord;
  const lines = Array.from({ length: 20 }, (_, index) => `[INFO] line ${index}`).join('\n\n');
  expect(tailLogsText(step(lines)).split('\n')).toHaveLength(14);
  expect(stepSummary(step(lines))).toBe('line 19');
  expect(stepSummary(step('[INFO] \n\n'))).toBe('This workflow step is running now.');
});

it('keeps an explanation within the window', () => {
  const at = (left: number) => ({ left, bottom: 90 }) as DOMRect;
  expect([0, 500, 1900].map((left) => tipPlace(at(left), 1920).x)).toEqual([12, 500, 1524]);
});

it.each([
  ['in a long loop', 2999],
  ['after it', 1],
])('draws only the steps around the one that began last, %s', async (_where, latest) => {
  const bridge = installFakeBridge();
  onTestFinished(() => bridge.remove());
  const steps = Array.from({ length: 5000 }, (_, index) => ({
    id: `s${index}`,
    taskId: 'run',
    attempt: 1,
    order: index + 1,
    stepName: `Round ${index + 1}`,
    status: index < 3000 ? 'SUCCEEDED' : 'PENDING',
    startedAt: index === latest ? '2' : index < 3000 ? '1' : null,
  }));
  bridge.answer('task:list', () => [task('run', 'EXECUTING')]);
  bridge.answer('task:steps', () => steps);
  TestBed.configureTestingModule({ providers: windowProviders });
  const element: HTMLElement = TestBed.createComponent(ExecutionRail).nativeElement;
  const drawn = () => [...element.querySelectorAll('.steps button')];
  await vi.waitFor(() => expect(drawn()).toHaveLength(60));
  expect(drawn().map(({ textContent }) => textContent.trim())).toContain(`Round ${latest + 1}`);
});

it('ends one run by a double click, not the one that takes its place too', async () => {
  const bridge = installFakeBridge();
  onTestFinished(() => bridge.remove());
  bridge.accept('task:cancel');
  bridge.answer('task:list', () => [task('second', 'EXECUTING'), task('first', 'EXECUTING')]);
  bridge.answer('task:steps', () => []);
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(ExecutionRail);
  const element: HTMLElement = fixture.nativeElement;
  document.body.append(element);
  onTestFinished(() => element.remove());
  const cancel = () => element.querySelector('[qxIconButton=cancel]');
  await vi.waitFor(() => expect(cancel()).not.toBeNull());

  const click = (detail: number) =>
    cancel()?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  click(1);
  const [{ id }] = bridge.payloadsOf('task:cancel') as [{ id: string }];
  bridge.tell('event:task-updated', task(id, 'CANCELLED', { updatedAt: '2' }));
  await fixture.whenStable();
  click(2);
  expect(bridge.payloadsOf('task:cancel')).toEqual([{ id }]);
  click(1);
  expect(bridge.payloadsOf('task:cancel')).toHaveLength(2);
});

it('stands still while a run waits, and explains a step to whoever stays on it', async () => {
  const shown = vi.fn();
  Element.prototype.scrollIntoView = shown;
  const bridge = installFakeBridge();
  onTestFinished(() => bridge.remove());
  bridge.answer('task:list', () => [task('run', 'PAUSED')]);
  bridge.answer('task:steps', () => [
    { id: 's1', taskId: 'run', order: 1, stepName: 'Go?', stepType: 'APPROVAL', status: 'RUNNING' },
  ]);
  TestBed.configureTestingModule({ providers: windowProviders });
  const element: HTMLElement = TestBed.createComponent(ExecutionRail).nativeElement;
  const step = () => element.querySelector('.steps button');
  await vi.waitFor(() => expect(step()).not.toBeNull());
  expect(element.querySelector('qx-loader')).toBeNull();
  await vi.waitFor(() => expect(shown.mock.contexts).toContain(step()));

  const isExplained = () => element.querySelector('[role=tooltip]') !== null;
  step()?.dispatchEvent(new PointerEvent('pointerenter'));
  step()?.dispatchEvent(new PointerEvent('pointerleave'));
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(isExplained()).toBe(false);
  step()?.dispatchEvent(new PointerEvent('pointerenter'));
  await vi.waitFor(() => expect(isExplained()).toBe(true));
});
