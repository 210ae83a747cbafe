/*
 * Checks TaskStore from outside: a fake bridge answers its requests and sends it events, and the
 * tests look at the store's signals and at the requests that went out. Several tests hold answers
 * back and release them in another order, to show which of two competing results stays. The
 * answers set before each test are defaults that a test replaces for the channels it is about.
 */
import { TestBed } from '@angular/core/testing';

import type { PendingWorkflowApproval, Task, TaskStepRecord } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { TaskStore } from './task-store';
import { installFakeBridge } from './window-bridge.fixture';

/**
 * Every task has the time '1' unless a test sets another, which is why completeSince is expected
 * to be '1' further down.
 */
const task = (id: string, status: TaskStatus = 'COMPLETED') =>
  ({ id, status, input: null, createdAt: '1', updatedAt: '1' }) as Task;
const step = (taskId: string, id: string, status = 'RUNNING') =>
  ({ id, taskId, status }) as TaskStepRecord;
/**
 * Open for another minute by default. A test that passes Date.now() gets an approval that has run
 * out by the time the store looks at it.
 */
const approval = (taskId: string, expiresAt = Date.now() + 60_000): PendingWorkflowApproval => ({
  taskId,
  workItemId: 'W1',
  message: 'Go on?',
  expiresAt,
});
/**
 * Object() turns a missing payload into an empty object, so reading the id gives undefined and
 * does not throw.
 */
const idOf = (payload: unknown): string => Object(payload).id;

describe('TaskStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: TaskStore;

  // The bridge and the store are new for each test, so no requests, tasks or approvals carry over.
  beforeEach(() => {
    bridge = installFakeBridge();
    store = TestBed.inject(TaskStore);
    bridge.accept('task:update', 'task:continue', 'task:openFileExternal', 'task:vibeMemoryDelete');
    bridge.answer('project:observabilityScopeRuns', () => []);
    bridge.answer('task:list', () => []);
    bridge.answer('workflow:pendingApprovals', () => []);
    bridge.answer('task:steps', (payload) => [step(idOf(payload), 'S1')]);
    bridge.answer('task:get', (payload) => task(idOf(payload)));
  });
  afterEach(() => bridge.remove());

  const channels = () => bridge.sent.map(([channel]) => channel);

  it('loads the list, the open approvals and the steps of what runs', async () => {
    bridge.answer('task:list', () => [task('a'), task('b', 'QUEUED'), task('c', 'PAUSED')]);
    // The approval of 'c' ends at this very moment, so only 'b' is left among the open ones.
    bridge.answer('workflow:pendingApprovals', () => [approval('b'), approval('c', Date.now())]);
    bridge.answer('task:steps', (payload) => {
      // One failing request for steps does not fail the load. It shows as activeStepsLoaded:
      // false, and the steps of 'b' are kept.
      if (idOf(payload) === 'c') throw new Error('Busy.');
      return [];
    });
    const load = store.load();
    // Looked at before the await: loading has to be on as soon as load is called.
    expect(store.loading()).toBe(true);
    expect(await load).toEqual({ pendingApprovalsLoaded: true, activeStepsLoaded: false });
    expect(store.loading()).toBe(false);
    expect(store.activeCount()).toBe(2);
    expect([...store.pendingApprovals().keys()]).toEqual(['b']);
    expect([...store.stepsByTask().keys()]).toEqual(['b']);
  });

  it('has what is not over beside the newest tasks, and tells since when it has all', async () => {
    // 500 is a full answer, which means that older tasks may exist. The store then asks again by
    // status, and the paused one makes 501.
    const newest = Array.from({ length: 500 }, (_, index) => task(`new ${index}`));
    bridge.answer('task:list', (payload) => {
      const { status } = Object(payload);
      if (status === undefined) return newest;
      return status === 'PAUSED' ? [task('old', 'PAUSED')] : [];
    });
    await store.load();
    expect(store.tasks()).toHaveLength(501);
    expect(store.activeCount()).toBe(1);
    expect(store.completeSince()).toBe('1');
    // The handler returns this same array, so the next load gets 499. That is less than a full
    // answer: nothing older is added, and completeSince becomes null because the list has no gap.
    newest.pop();
    await store.load();
    expect(store.tasks()).toHaveLength(499);
    expect(store.completeSince()).toBeNull();
  });

  it('knows what failed before the newest tasks, until it runs again or goes', async () => {
    const newest = Array.from({ length: 500 }, (_, index) => task(`new ${index}`));
    // This failure is in the general list and in the one by status, and still has to be counted
    // once.
    newest[0] = task('new failure', 'FAILED');
    const ofApp = { ...task('app', 'FAILED'), input: { appId: 'A1' } };
    bridge.answer('task:list', (payload) => {
      const { status } = Object(payload);
      if (status === undefined) return newest;
      if (status === 'BLOCKED') return [task('blocked', 'BLOCKED')];
      return status === 'FAILED' ? [newest[0], task('old', 'FAILED'), ofApp] : [];
    });
    const failures = () => store.failures().map(({ id }) => id);
    await store.load();
    // The older failed run of an app is left out, while older failures of other tasks are counted.
    expect(failures()).toEqual(['new failure', 'old', 'blocked']);
    // The older failures are known beside the list and do not make it longer.
    expect(store.tasks()).toHaveLength(500);
    // A failure ends in two ways: 'old' is queued again, and 'blocked' is deleted.
    bridge.tell('event:task-updated', task('old', 'QUEUED'));
    bridge.tell('event:task-deleted', { id: 'blocked' });
    expect(failures()).toEqual(['new failure']);
  });

  it('knows a failed run of an app until one with the same entries went well', async () => {
    const run = (id: string, status: TaskStatus, order: number, at: string) => ({
      ...task(id, status),
      input: { appId: 'A1', order },
      updatedAt: at,
    });
    // Both are runs of app A1, so the list shows only the newer 'b'. Its order is 2 and that of
    // 'a' is 1, so its success does not settle the failure of 'a'.
    bridge.answer('task:list', () => [run('b', 'COMPLETED', 2, '2'), run('a', 'FAILED', 1, '1')]);
    await store.load();
    const failures = () => store.failures().map(({ id }) => id);
    expect(store.tasks().map(({ id }) => id)).toEqual(['b']);
    expect(failures()).toEqual(['a']);
    bridge.tell('event:task-updated', run('c', 'FAILED', 3, '3'));
    // Has the same entries as 'a' and a later time, 4 against 1, so 'a' is settled. The order of
    // 'c' is 3, and it stays open.
    bridge.tell('event:task-updated', run('d', 'COMPLETED', 1, '4'));
    expect(failures()).toEqual(['c']);
  });

  it('keeps the list that was asked for last', async () => {
    const answers: ((tasks: Task[]) => void)[] = [];
    bridge.answer('task:list', () => new Promise((resolve) => answers.push(resolve)));
    const [older, newer] = [store.load(), store.load()];
    // The second request is answered first. The late answer to the first one must then be dropped,
    // or the screen would fall back to an older list.
    answers[1]?.([task('new')]);
    await newer;
    answers[0]?.([task('old')]);
    await older;
    expect(store.tasks().map(({ id }) => id)).toEqual(['new']);
    expect(store.loading()).toBe(false);
  });

  it('keeps what events tell while an older answer is on its way', async () => {
    const answers: ((approvals: unknown) => void)[] = [];
    bridge.answer('workflow:pendingApprovals', () => new Promise((done) => answers.push(done)));
    const sync = store.syncPendingApprovals();
    bridge.tell('event:workflow-approval-request', approval('a'));
    // This answer was asked for before the event and knows nothing of 'a'. Taking it as it is
    // would lose the approval.
    answers[0]?.([]);
    await sync;
    expect([...store.pendingApprovals().keys()]).toEqual(['a']);
  });

  it('shows the task that was opened last, whichever answers first', async () => {
    const files = new Map<string, () => void>();
    bridge.answer('task:files', (payload) => {
      const id = idOf(payload);
      return new Promise((resolve) => files.set(id, () => resolve({ workspaceDir: id })));
    });
    const first = store.select('a');
    // The files are not asked for at once, so the test waits until the request is there before it
    // opens the next task.
    await vi.waitFor(() => expect(files.has('a')).toBe(true));
    const second = store.select('b');
    await vi.waitFor(() => expect(files.has('b')).toBe(true));
    files.get('b')?.();
    await second;
    // The answer for 'a' comes last, when 'b' is already open, and must change neither the task
    // nor its files.
    files.get('a')?.();
    await first;
    expect(store.selected()?.id).toBe('b');
    expect(store.selectedFiles()).toEqual({ workspaceDir: 'b' });
  });

  it('follows the events of tasks, steps, runs and approvals', async () => {
    bridge.answer('task:files', () => null);
    await store.select('a');
    bridge.tell('event:workflow-approval-request', approval('a'));
    bridge.tell('event:task-updated', task('a', 'PAUSED'));
    expect(store.selected()?.status).toBe('PAUSED');
    expect(store.pendingApprovals().size).toBe(1);
    // One request came from opening the task, the second from the events since then.
    expect(bridge.payloadsOf('task:steps')).toHaveLength(2);
    bridge.tell('event:task-updated', task('a', 'COMPLETED'));
    // A task that is over waits for no approval, so its entry goes without an event of its own.
    expect(store.pendingApprovals().size).toBe(0);

    bridge.tell('event:step-updated', step('a', 'S1', 'SUCCEEDED'));
    bridge.tell('event:step-updated', step('a', 'S2'));
    bridge.tell('event:step-updated', step('b', 'S3'));
    // S1 is replaced in its place and S2 is added after it. S3 belongs to another task and stays
    // out of the selected steps.
    expect(store.selectedSteps()).toEqual([step('a', 'S1', 'SUCCEEDED'), step('a', 'S2')]);
    expect(store.stepsByTask().get('b')).toEqual([step('b', 'S3')]);

    store.setRunError('a', 'No port.');
    const run = { ...store.runByTask().get('a')!, status: 'starting' as const };
    expect(run).toMatchObject({ label: 'Run', message: 'No port.' });
    bridge.tell('event:task-run', run);
    expect(store.runByTask().get('a')).toEqual(run);
    // A stopped run is removed from the map and not kept with its status.
    bridge.tell('event:task-run', { ...run, status: 'stopped' });
    expect(store.runByTask().size).toBe(0);
  });

  it('answers an approval once, and then asks what still waits', async () => {
    bridge.answer('workflow:approveStep', () => {
      throw new Error('This approval is no longer active.');
    });
    // Not awaited, so that the second call comes while the first is still open. The blank text is
    // not sent along.
    const answer = store.resolveApproval(approval('a'), true, '  ');
    await store.resolveApproval(approval('a'), false);
    expect(store.resolvingApprovals().has('a')).toBe(true);
    await expect(answer).rejects.toThrow('This approval is no longer active.');
    // Another step of the same task, but the task is still blocked until the approvals have been
    // read again, so this sends nothing either.
    await store.resolveApproval({ taskId: 'a', workItemId: 'next' }, true);
    expect(bridge.sent).toEqual([
      ['workflow:approveStep', { taskId: 'a', workItemId: 'W1' }],
      ['workflow:pendingApprovals', undefined],
    ]);
    await vi.waitFor(() => expect(store.resolvingApprovals().size).toBe(0));
  });

  it('deletes several tasks, and logs how many it could not', async () => {
    const log = vi.spyOn(console, 'error').mockReturnValue(undefined);
    // Gives all three tasks steps, so that the test can see them go.
    for (const id of ['a', 'b', 'c']) await store.loadSteps(id);
    bridge.answer('task:delete', (payload) => {
      if (idOf(payload) === 'b') throw new Error('Busy.');
    });
    await store.removeAll(['a', 'b', 'c']);
    expect(log).toHaveBeenCalledWith('[TaskStore] removeAll: 1/3 deletions failed', [
      expect.objectContaining({ message: 'Busy.' }),
    ]);
    expect(store.stepsByTask().size).toBe(0);
    // The approvals are asked for after the deletions, as some may have gone with their tasks.
    expect(channels().at(-1)).toBe('workflow:pendingApprovals');
    log.mockRestore();
  });

  it('reads again what a command changed, and no more', async () => {
    await store.update('a', { name: 'New' });
    expect(channels()).toEqual(['task:update', 'task:get']);
    // Empties the record of requests in place, so that the next check sees only what follows.
    bridge.sent.length = 0;
    await store.continueTask('a', { prompt: 'More.' });
    // Only the first four are compared, since the reload of the list can send further requests.
    expect(channels().slice(0, 4)).toEqual([
      'task:continue',
      'task:get',
      'task:steps',
      'task:list',
    ]);
    bridge.reply('task:cancel', () => ({ ok: false }));
    bridge.sent.length = 0;
    await expect(store.cancel('a')).rejects.toThrow();
    // A refused command changed nothing, so nothing is read again after it.
    expect(channels()).toEqual(['task:cancel']);
  });

  it('fills in what workspace commands leave out', async () => {
    bridge.answer('task:selectFolder', () => null);
    expect(await store.selectFolder()).toBeNull();
    await store.openFileExternal('a', 'x.md');
    await store.observabilityRuns('a');
    await store.vibeMemoryDelete('M1', 'a');
    // The first request is that of selectFolder and is skipped. The others show the defaults: mode
    // 'open', the task as scope and a limit of 20.
    expect(bridge.sent.slice(1).map(([, payload]) => payload)).toEqual([
      { id: 'a', path: 'x.md', mode: 'open' },
      { scopeType: 'task', scopeId: 'a', limit: 20 },
      { id: 'M1', taskId: 'a' },
    ]);
  });
});
