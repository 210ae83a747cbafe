/*
 * Runs the tasks workspace through the real router and window providers, with a fake bridge
 * answering the calls that would leave the window. `beforeEach` sets the usual answers, and a test
 * replaces single ones to make a call fail or return something else. `open` must be called after
 * the answers the first load needs; it returns helpers that find controls by their visible or
 * accessible name. The tests then check the page's text and the payloads the bridge received.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import type { ProviderConfig } from '#shared/records/provider';
import type { Schedule } from '#shared/records/schedule';
import type { Task } from '#shared/records/task';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
// The route finds it loaded.
import './tasks-workspace';

/**
 * The id must be one digit, as it becomes the last digit of the seconds: "3" gives 12:00:03. A
 * higher id is thus a newer task.
 */
const task = (id: string, more: Partial<Task> = {}) =>
  ({
    id,
    name: `Task ${id}`,
    status: 'COMPLETED',
    source: 'user',
    retryCount: 0,
    createdAt: `2027-01-01T12:00:0${id}Z`,
    updatedAt: '2027-01-01T12:00:00Z',
    ...more,
  }) as Task;
/**
 * Runs once, on an expression that the simple choices cannot express, so the form shows it as
 * custom.
 */
const schedule: Schedule = {
  id: 'SC1',
  name: 'Report',
  workflowId: 'w1',
  scheduleType: 'ONE_TIME',
  cronExpression: '0 9 21 12 *',
  timezone: 'Europe/Oslo',
  enabled: true,
  prompt: 'Write it',
  attachments: [],
  repositoryUrl: null,
  nextExecution: null,
  lastExecution: null,
  approvalMode: 'review',
  workspaceRoot: '/w/a',
  providerId: null,
  model: null,
  createdAt: '2026-12-01T12:00:00Z',
  updatedAt: '2026-12-01T12:00:00Z',
};
const agent = {
  id: 'PV1',
  providerName: 'OLLAMA',
  model: 'coder',
  models: ['coder'],
  modelClassifications: { coder: ['coding'] },
} as unknown as ProviderConfig;

describe('qx-tasks-workspace', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let restoreLayout: () => void;
  let tasks: Task[];
  beforeEach(() => {
    bridge = installFakeBridge();
    restoreLayout = layOutLists();
    // The workspace keeps the last chosen tab here, which would otherwise leak from one test into
    // the next.
    localStorage.clear();
    tasks = [task('1'), task('2'), task('3', { status: 'FAILED', errorMessage: 'No answer.' })];
    // A function, not a fixed list: when a test reassigns `tasks`, the next load sees the new
    // value.
    bridge.answer('task:list', () => tasks);
    // The id 9 makes the new task the newest, and it joins the list so that a reload finds it.
    bridge.answer('task:create', (input) => {
      tasks = [task('9', input as Task), ...tasks];
      return tasks[0];
    });
    bridge.answer('task:runStatus', () => []);
    bridge.answer('task:recentFolders', () => [{ path: '/w/a', name: 'a' }]);
    bridge.answer('workflow:pendingApprovals', () => []);
    bridge.answer('workflow:list', () => [
      { id: 'w1', name: 'Write', enabled: true, requiresAi: false },
    ]);
    bridge.answer('scheduler:list', () => [schedule]);
    bridge.answer('provider:list', () => [agent]);
    bridge.answer('webhook:list', () => []);
    bridge.answer('emailTrigger:list', () => [
      { id: 'ET1', name: 'Mails', provider: 'imap', folder: 'INBOX' },
    ]);
    bridge.answer('webhook:info', () => null);
    bridge.answer('webhook:relayInfo', () => null);
  });
  afterEach(() => {
    bridge.remove();
    restoreLayout();
  });

  async function open(address = '/tasks') {
    TestBed.configureTestingModule({ providers: windowProviders });
    const harness = await RouterTestingHarness.create(address);
    // Focus and `document` queries work only on attached elements. Replacing the children also
    // removes the page of the test before.
    document.body.replaceChildren(harness.fixture.nativeElement);
    // The timer lets promises that are already under way finish first; then Angular is awaited
    // until it has rendered the result.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve));
      await harness.fixture.whenStable();
    };
    await settle();
    // Finds the first control, in document order, whose text, `aria-label` or label element is
    // exactly this name.
    const named = (name: string) =>
      [...document.querySelectorAll<HTMLElement>('button, input, [role=option], textarea')].find(
        (each) =>
          each.textContent.trim() === name ||
          each.ariaLabel === name ||
          document.querySelector(`label[for="${each.id}"]`)?.textContent.trim() === name,
      );
    return {
      settle,
      goTo: async (url: string) => {
        await harness.navigateByUrl(url);
        await settle();
      },
      text: () => document.body.textContent,
      names: () =>
        [...document.querySelectorAll('qx-task-name .title')].map((name) => name.textContent),
      async click(name: string) {
        // Waits for controls that appear late. The control is looked up again for the click, as a
        // render may have replaced it.
        await vi.waitFor(() => expect(named(name), name).toBeDefined());
        named(name)?.click();
        await settle();
      },
      async type(name: string, text: string) {
        const field = named(name);
        if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) {
          throw new Error(`There is no field "${name}".`);
        }
        field.value = text;
        // Setting `value` from code fires no event, so the form would not notice the text without
        // this one.
        field.dispatchEvent(new Event('input', { bubbles: true }));
        await settle();
      },
      // `requestSubmit` fires the submit event, as a click would. It does not settle, so a test
      // can submit twice in a row.
      submit: () => document.querySelector('form')?.requestSubmit(),
    };
  }

  it('makes one task of a wish, however often it is sent', async () => {
    const { click, type, submit, settle, names } = await open();
    await click('New task');
    await type('Name', ' Say hello ');
    submit();
    // Sent before anything has settled, while the first request is still under way.
    submit();
    await settle();
    // One payload for two submits, with the spaces around the name taken off.
    expect(bridge.payloadsOf('task:create')).toEqual([
      { name: 'Say hello', workflowId: '', attachments: [] },
    ]);
    expect(names()[0]).toBe('Say hello');
    expect(document.querySelector('qx-task-creation')).toBeNull();
    expect(document.activeElement?.getAttribute('aria-label')).toBe('Tasks and schedules');
  });

  it('has the focus in the name before the key after Ctrl+N, also when the form is open', async () => {
    await open();
    // The first round opens the form, the second finds it open. The blur in between makes the
    // second round move the focus again.
    for (const _ of ['closed', 'open']) {
      const press = new KeyboardEvent('keydown', { key: 'n', ctrlKey: true, bubbles: true });
      document.body.dispatchEvent(press);
      // Nothing is awaited after the key press, so the focus must have moved within the event
      // itself; otherwise the next key would be lost.
      expect(document.activeElement?.getAttribute('placeholder')).toBe('What should be done?');
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    }
  });

  it('makes a long text the prompt, and keeps all of it', async () => {
    const { click, settle, submit } = await open();
    await click('New task');
    // 517 characters in all, with a short first line that can serve as the name.
    const text = `Build a page for the spring fair\n\n${'Every stand has a name. '.repeat(20)}End`;
    const paste = new Event('paste', { cancelable: true });
    // A plain event has no clipboard, so one is attached that gives the text for whatever format
    // is asked.
    Object.assign(paste, { clipboardData: { getData: () => text } });
    document.querySelector('qx-name-field input')?.dispatchEvent(paste);
    await settle();
    submit();
    await settle();
    expect(bridge.payloadsOf('task:create')).toMatchObject([
      { name: 'Build a page for the spring fair', prompt: text },
    ]);
  });

  it('keeps what was typed when the task is refused, and while the user is elsewhere', async () => {
    bridge.answer('task:create', () => Promise.reject(new Error('Workflow not found: x')));
    const { click, type, submit, settle, text, goTo } = await open();
    await click('New task');
    submit();
    await settle();
    expect(text()).toContain('Enter a task name.');
    await type('Name', 'Say hello');
    expect(text()).not.toContain('Enter a task name.');
    submit();
    await settle();
    expect(text()).toContain('Workflow not found: x');
    // Leaving the page removes the form, so the name found on return must have been kept outside
    // its component.
    await goTo('/agents');
    expect(document.querySelector('qx-name-field')).toBeNull();
    await goTo('/tasks');
    expect(document.querySelector<HTMLInputElement>('qx-name-field input')?.value).toBe(
      'Say hello',
    );
  });

  it('needs a workflow and a prompt for a schedule', async () => {
    bridge.answer('scheduler:create', () => schedule);
    const { click, type, submit, settle, text } = await open();
    await click('New task');
    await click('Scheduled Task');
    await type('Name', 'Morning');
    submit();
    await settle();
    expect(text()).toContain('Choose the workflow this schedule should run.');
    expect(text()).toContain('Describe what the agent should do when this schedule runs.');
    await click('Select a workflow');
    await click('Write');
    await type('Requirement / Prompt', 'Collect the news');
    // The list fails right after.
    bridge.answer('scheduler:list', () => Promise.reject(new Error('The disk is gone.')));
    // Creating succeeds and only the reload fails. `ScheduleStore.create` then adds the schedule
    // to the list itself, so the form closes instead of inviting a second try.
    submit();
    await settle();
    expect(document.querySelector('qx-task-creation')).toBeNull();
    // The times were never touched: the default "09:00" each day becomes "0 9 * * *".
    expect(bridge.payloadsOf('scheduler:create')).toMatchObject([
      {
        name: 'Morning',
        workflowId: 'w1',
        scheduleType: 'DAILY',
        cronExpression: '0 9 * * *',
        prompt: 'Collect the news',
        approvalMode: null,
      },
    ]);
  });

  it('deletes what is marked, and never what the filters hide', async () => {
    const { click, type, settle, text, names } = await open();
    await click('Select all');
    // Three tasks and one schedule. The escape is a no-break space, which an ordinary space would
    // not match.
    expect(text()).toContain('4\u00a0items selected');
    await type('Search by name', 'Task');
    expect(text()).not.toContain('selected');
    await click('Select Task 1');
    await click('Select Task 2');
    await click('Delete selected');
    expect(text()).toContain('permanently delete the selected 2 task(s)?');
    // Shortened before the confirming click, so that a load after the deletion no longer returns
    // Task 1 and Task 2.
    tasks = tasks.slice(2);
    await click('Delete All');
    await settle();
    // Deleted in the order of the list, newest first, not in the order of marking.
    expect(bridge.payloadsOf('task:delete')).toEqual([{ id: '2' }, { id: '1' }]);
    // The search for "Task" still hides the schedule "Report", which was never deleted.
    expect(names()).toEqual(['Task 3']);
  });

  it('shows what it has when something cannot be read, and says what', async () => {
    bridge.answer('scheduler:list', () => Promise.reject(new Error('The disk is gone.')));
    const { text, names, click } = await open();
    // The tasks appear although the schedules failed: one failing source must not empty the
    // others.
    expect(names()).toEqual(['Task 3', 'Task 2', 'Task 1']);
    expect(text()).toContain('Scheduled tasks could not be refreshed. The disk is gone.');
    bridge.answer('scheduler:list', () => []);
    await click('Try again');
    expect(text()).not.toContain('The disk is gone.');
  });

  it('changes a schedule that runs once, and it still does', async () => {
    bridge.answer('scheduler:update', () => schedule);
    // The filter in the address leaves the schedule as the first title to click.
    const { click, type, settle } = await open('/tasks?type=scheduled');
    document.querySelector<HTMLElement>('qx-task-name .title')?.click();
    await vi.waitUntil(() => document.querySelector('qx-schedule-dialog'));
    await settle();
    await type('Name', 'Yearly report');
    await click('Save Changes');
    // Only the name was edited. The expression went through the form as custom and came back as
    // ONE_TIME, because it equals the stored one.
    expect(bridge.payloadsOf('scheduler:update')).toMatchObject([
      {
        id: 'SC1',
        patch: {
          name: 'Yearly report',
          scheduleType: 'ONE_TIME',
          cronExpression: '0 9 21 12 *',
          approvalMode: 'review',
          providerId: null,
          workspaceRoot: '/w/a',
        },
      },
    ]);
  });

  it('opens the tab that the address names, or else the one that was chosen last', async () => {
    localStorage.setItem('tasks-workspace-tab', 'tasks');
    const { click } = await open('/tasks?tab=email');
    const tab = () => document.querySelector('[role=tab][aria-selected=true]')?.textContent.trim();
    expect(tab()).toBe('Triggers');
    const filter = () => document.querySelector('qx-filter-chips [aria-pressed=true]')?.textContent;
    await vi.waitFor(() => expect(filter()).toContain('Mailboxes'));
    // A tab opened by the address does not replace the user's own last choice.
    expect(localStorage.getItem('tasks-workspace-tab')).toBe('tasks');
    await click('Triggers');
    // The click before this made Triggers the last choice, so an unknown tab name falls back to
    // it.
    await TestBed.inject(Router).navigateByUrl('/tasks?tab=strange');
    expect(tab()).toBe('Triggers');
  });
});
