/*
 * Tests the task page as a user meets it, with a fake bridge in place of the backend. A test sets
 * answers by channel, renders the component with `open`, then reads the DOM or the payloads that
 * the bridge has recorded. What `tasks` holds is looked up at each `task:get`, so a record must be
 * replaced before its page is opened; later changes are sent as events with `bridge.tell`. Dialogs
 * and menus are searched for in the whole document, since they open outside the component's
 * element.
 */
import { TestBed } from '@angular/core/testing';

import type { PendingWorkflowApproval, Task } from '#shared/records/task';

import { AgentRequestService } from '../../../services/agent-requests';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import TaskDetailComponent from './task-detail';

/**
 * `facts` comes last and overrides the defaults. The cast lets a test leave out fields of Task
 * that it doesn't need.
 */
const task = (id: string, facts: Partial<Task> = {}) =>
  ({ id, name: `Task ${id}`, status: 'PAUSED', retryCount: 0, createdAt: '', ...facts }) as Task;
/**
 * The work item takes the task's id unless told otherwise, so B's approval is `{ taskId: 'B',
 * workItemId: 'B' }`. The countdown test depends on the 61 seconds.
 */
const approval = (taskId: string, workItemId = taskId): PendingWorkflowApproval => ({
  taskId,
  workItemId,
  message: `Go on with ${taskId}?`,
  expiresAt: Date.now() + 61_000,
});

describe('TaskDetailComponent', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let tasks: Record<string, Task>;

  beforeEach(() => {
    bridge = installFakeBridge();
    tasks = { A: task('A'), B: task('B') };
    TestBed.configureTestingModule({ providers: windowProviders });
    // Both tasks wait for a decision, so a banner is there before and after a move from A to B.
    bridge.answer('workflow:pendingApprovals', () => [approval('A'), approval('B')]);
    // An id that `tasks` lacks is answered with null, which stands for a deleted task. `Object`
    // makes the untyped payload readable.
    bridge.answer('task:get', (payload) => tasks[Object(payload).id] ?? null);
    bridge.answer('task:steps', () => []);
    bridge.answer('workflow:list', () => []);
    bridge.answer('task:files', () => ({ workspaceDir: '/work', files: [] }));
    bridge.answer('task:recoveryPlan', () => null);
  });
  afterEach(() => bridge.remove());

  async function open(id: string) {
    const fixture = TestBed.createComponent(TaskDetailComponent);
    const element: HTMLElement = fixture.nativeElement;
    // Changes the input on the same component, as a new address would, and returns once the
    // loading view is gone. The check is retried because the answers arrive asynchronously.
    const goTo = async (next: string) => {
      fixture.componentRef.setInput('id', next);
      await vi.waitFor(async () => {
        await fixture.whenStable();
        expect(element.querySelector('qx-task-loading')).toBeNull();
      });
    };
    await goTo(id);
    // Looks afresh at each call and matches part of the text, so "Run" also finds "Run again".
    // Undefined means that there is no such button, which some tests assert.
    const button = (label: string) =>
      [...element.querySelectorAll('button')].find((each) => each.textContent.includes(label));
    return { fixture, element, goTo, button };
  }

  it('sends no note with the decision about another task', async () => {
    const { fixture, element, goTo, button } = await open('A');
    // A function, since B's page has a textarea of its own; an element kept from A's page would be
    // stale.
    const note = () => element.querySelector('textarea')!;
    note().value = 'Only for A';
    // Setting `value` from code fires no event, so the component would not learn of the text
    // without this.
    note().dispatchEvent(new Event('input'));
    await goTo('B');
    expect(note().value).toBe('');
    button('Approve')?.click();
    await fixture.whenStable();
    // The payload names B and carries no note: what was typed for A has neither stayed in the
    // field nor gone out with the decision.
    expect(bridge.payloadsOf('workflow:approveStep')).toEqual([{ taskId: 'B', workItemId: 'B' }]);
  });

  it('repeats finished work only after a yes', async () => {
    // Finished work is what makes the page ask first; the default PAUSED would not show that.
    tasks['A'] = task('A', { status: 'COMPLETED' });
    bridge.answer('task:retry', () => tasks['A']);
    const { button } = await open('A');
    const question = () => document.querySelector('.cdk-dialog-container, cdk-dialog-container');
    button('Recover')?.click();
    await vi.waitFor(() => expect(question()?.textContent).toContain('repeat what they did'));
    // The question is on screen and nothing has been sent yet, so the retry below can come from
    // the yes alone.
    expect(bridge.payloadsOf('task:retry')).toEqual([]);
    const buttons = [...(question()?.querySelectorAll('button') ?? [])];
    buttons.find(({ textContent }) => textContent.includes('Run again'))?.click();
    await vi.waitFor(() => expect(bridge.payloadsOf('task:retry')).toEqual([{ id: 'A' }]));
  });

  it('counts down to the end of an approval, and then says no time at all', async () => {
    // `setTimeout` stays real, so that waiting for the page still works, while the clock and the
    // countdown's interval obey the test.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
    const { fixture, element } = await open('A');
    const heading = async (ms: number) => {
      vi.advanceTimersByTime(ms);
      await fixture.whenStable();
      const banner = element.querySelector('qx-approval-banner');
      // The template's line breaks and indents end up in the text, so runs of white space are made
      // single spaces before comparing.
      const text = banner?.querySelector('h2')?.textContent.replace(/\s+/g, ' ').trim();
      return [text, banner?.classList.contains('urgent')];
    };
    // Of 61 seconds one has passed: a full minute is left, which isn't urgent yet. One second
    // later 59 are left and the banner turns urgent. Another 60 lead past the end, where both the
    // time and the urgency go.
    expect(await heading(1000)).toEqual(['Approval Required — 1m 00s', false]);
    expect(await heading(1000)).toEqual(['Approval Required — 59s', true]);
    expect(await heading(60_000)).toEqual(['Approval Required', false]);
    vi.useRealTimers();
  });

  it('calls a task failed once it has ended, not while it waits', async () => {
    // The message alone must not bring up the failure panel, because a paused task can have one
    // too.
    tasks['A'] = task('A', { errorMessage: 'Waiting for approval' });
    const { fixture, element } = await open('A');
    expect(element.querySelector('qx-task-failure')).toBeNull();
    // The change comes as an event, so the open page has to follow it without being loaded again.
    bridge.tell('event:task-updated', task('A', { status: 'BLOCKED', errorMessage: 'No Node' }));
    await fixture.whenStable();
    expect(element.querySelector('qx-task-failure h2')?.textContent).toBe('Setup required');
  });

  it('leads from a refused key to the agents, and from a spent budget to the budgets', async () => {
    // Both messages begin alike, so the choice of link has to rest on the reason that follows.
    const refused = 'All AI providers failed for "ai:chat": OPENAI error 401: {"error":{}}';
    const spent = 'All AI providers failed for "ai:chat": Cost governance blocked this AI call.';
    tasks['A'] = task('A', { status: 'FAILED', errorMessage: refused });
    const { fixture, element } = await open('A');
    const link = () => element.querySelector('qx-task-failure dl a')?.getAttribute('href');
    expect(link()).toContain('/agents');
    bridge.tell('event:task-updated', task('A', { status: 'FAILED', errorMessage: spent }));
    await fixture.whenStable();
    expect(link()).toContain('/analytics');
    // Three facts together lead to the workflow's editor: the status BLOCKED, a workflow id, and
    // the words "Secrets tab" in the message.
    const errorMessage = `It needs KEY. Open the workflow's Secrets tab and add it.`;
    const blocked = task('A', { status: 'BLOCKED', workflowId: 'W1', errorMessage });
    bridge.tell('event:task-updated', blocked);
    await fixture.whenStable();
    expect(link()).toContain('/workflows/W1/edit?tab=secrets');
  });

  it('says what a task waits for, pauses only what runs, and cancels both', async () => {
    tasks['A'] = task('A', { status: 'QUEUED', errorMessage: 'Waits for a free place.' });
    const { fixture, element, button } = await open('A');
    expect(element.querySelector('qx-task-facts')?.textContent).toContain(
      'Waits for a free place.',
    );
    // A queued task has nothing to pause but can be cancelled, hence undefined for the first and
    // some element for the second.
    expect([button('Pause'), button('Cancel')]).toEqual([undefined, expect.anything()]);
    bridge.tell('event:task-updated', task('A', { status: 'EXECUTING' }));
    await fixture.whenStable();
    expect(button('Pause')).toBeDefined();
  });

  it('starts what the task made, opens and stops it, and keeps the last words of what ended', async () => {
    tasks['A'] = task('A', { status: 'COMPLETED', workspaceRoot: '/work' });
    const state = { taskId: 'A', label: 'npm start', startedAt: '', logs: ['ready'] };
    const running = { ...state, status: 'running', url: 'http://localhost:4000', message: 'Runs' };
    bridge.answer('task:runStatus', () => []);
    // The first start fails, to show that the reason appears on the page and that the button then
    // offers another try.
    bridge.answer('task:run', () => Promise.reject(new Error('Nothing runnable was detected.')));
    bridge.answer('task:stopRun', () => null);
    const { fixture, element, button } = await open('A');
    const click = async (label: string) => {
      button(label)?.click();
      // Gives the bridge's promises a turn of the event loop to settle before the page is read.
      await new Promise((resolve) => setTimeout(resolve));
      await fixture.whenStable();
      return element.querySelector('qx-task-run')?.textContent;
    };
    expect(await click('Run')).toContain('Nothing runnable was detected.');
    bridge.answer('task:run', () => running);
    // The `s` flag lets the dots cross line breaks, so the pattern checks the order of message,
    // link and button.
    expect(await click('Run again')).toMatch(/Runs.*Open.*Stop/s);
    // The event replaces the running state: there is no address to open any more, but the logs
    // come along and must still be shown.
    const ended = { ...state, status: 'stopped', url: null, message: 'Process exited.' } as const;
    bridge.tell('event:task-run', ended);
    await fixture.whenStable();
    expect(element.querySelector('qx-task-run')?.textContent).toMatch(/Process exited.*ready/s);
    await click('Run again');
    // Stopping is answered with null, so no run is left to tell of and the panel becomes empty.
    // The click before it was needed because the event had ended the earlier run.
    expect(await click('Stop')).toBe('');
  });

  it('asks on its page what an agent of the run wants to know', async () => {
    const question = { id: 'Q1', kind: 'question', scopeId: 'A', question: 'Which colour?' };
    bridge.answer('agent:pendingRequests', () => [
      { ...question, surface: 'workflow', options: [] },
    ]);
    // The same service that the page gets, started before the page opens so that the pending
    // question is already on its way.
    const requests = TestBed.inject(AgentRequestService);
    requests.start();
    const { element, goTo } = await open('A');
    await vi.waitFor(() => expect(element.textContent).toContain('Which colour?'));
    // A's page has claimed the question, as its scope is A. Moving on to B has to release it, or
    // nobody would ask it any more.
    expect(requests.unclaimed()).toEqual([]);
    await goTo('B');
    expect(requests.unclaimed()).toHaveLength(1);
  });

  it('takes back what the agents of a run did, and brings it back again', async () => {
    tasks['A'] = task('A', { status: 'COMPLETED' });
    // Attempt 3 is the latest here, so steps that name no other belong to it.
    const step = (id: string, order: number, logs: string, attempt = 3) => ({
      id,
      taskId: 'A',
      order,
      logs,
      attempt,
    });
    // The order in the array is not the order of the run. Undoing must go back to `aaa111`:
    // attempt 1 is out, attempt 2 was broken off and so belongs to attempt 3, and its snapshot
    // comes before `abc123` and `bbb222`.
    const steps = [
      // Another run, and one that Orvane's end broke off: the latest attempt goes on with that.
      step('old', 1, 'Workspace snapshot created at 000fff.', 1),
      step(
        'first',
        1,
        'Workspace snapshot created at aaa111.\nOrvane ended while this step ran.',
        2,
      ),
      step('later', 2, 'Workspace snapshot created at bbb222.'),
      step('again', 1, 'Began\nWorkspace snapshot created at abc123.\nWrote a file'),
    ];
    bridge.answer('task:steps', (payload) => (Object(payload).id === 'A' ? steps : []));
    // `before` names the state just ahead of the restore, which is the commit that bringing the
    // changes back has to ask for.
    bridge.answer('git:restore', () => ({ success: true, before: 'ccc333', left: [] }));
    const { fixture, goTo, button } = await open('A');
    const confirm = (name: string) =>
      vi.waitFor(() => {
        // Renders a dialog that was just opened. Until its button exists the callback throws,
        // which makes `waitFor` try again.
        TestBed.tick();
        const buttons = [...document.querySelectorAll<HTMLElement>('cdk-dialog-container button')];
        const found = buttons.find(({ textContent }) => textContent.includes(name));
        if (!found) throw new Error('Nobody asks.');
        found.click();
      });
    button('Undo changes')?.click();
    await confirm('Undo everything');
    await vi.waitFor(async () => {
      await fixture.whenStable();
      expect(button('Bring changes back')).toBeDefined();
    });
    // The offer belongs to A and must not show on B, yet it has to be there again on return,
    // although A's page was built anew.
    await goTo('B');
    expect(button('Bring changes back')).toBeUndefined();
    await goTo('A');
    await vi.waitFor(() => expect(button('Bring changes back')).toBeDefined());
    button('Bring changes back')?.click();
    await confirm('Bring changes back');
    await vi.waitFor(() => expect(button('Undo changes')).toBeDefined());
    const commits = bridge.payloadsOf('git:restore').map((payload) => Object(payload).commit);
    // First back to the snapshot ahead of the run, then forward to the state that the first
    // restore reported.
    expect(commits).toEqual(['aaa111', 'ccc333']);
  });

  it('saves the answer and written texts as documents', async () => {
    tasks['A'] = task('A', { status: 'COMPLETED', reply: 'Done' });
    // The capitals in `notes.MD` check that the extension's case doesn't matter. `run.ts` is no
    // text to export, so two menus remain: one for the answer and one for the notes.
    const files = ['notes.MD', 'run.ts'].map((file) => ({ file, timestamp: '' }));
    bridge.answer('task:files', () => ({ workspaceDir: '/work', files }));
    bridge.answer('task:exportOutput', () => null);
    const { fixture, element } = await open('A');
    const menus = element.querySelectorAll<HTMLElement>('qx-export-menu button');
    expect(menus).toHaveLength(2);
    for (const menu of menus) {
      menu.click();
      await fixture.whenStable();
      const items = [...document.querySelectorAll<HTMLElement>('[role=menuitem]')];
      items.find(({ textContent }) => textContent.includes('Word'))?.click();
    }
    // The reply is no file, so it goes out under the name `Result`; a written text goes by its
    // path.
    expect(bridge.payloadsOf('task:exportOutput')).toEqual([
      { id: 'A', outputPath: 'Result', target: 'docx' },
      { id: 'A', outputPath: 'notes.MD', target: 'docx' },
    ]);
  });

  it('says when there is no such task', async () => {
    // The bridge answers null for this id, which is no error: the page has to tell a missing task
    // from one that could not be read.
    const { element } = await open('gone');
    expect(element.textContent).toContain('This task no longer exists');
  });
});
