/*
 * Runs the chat session against a fake bridge that stands for the main process: tests submit
 * prompts, push refine events with tell, and compare what reached the agent with what still waits.
 * A run never ends by itself here, because the agent's answer is just "running"; a test has to
 * tell "done" or "failed". Sending and storing are asynchronous, so most checks come after settle.
 * Queue contents survive a reset of the TestBed, which is how reopening a window is played
 * through.
 */
import { EnvironmentInjector, createEnvironmentInjector } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import type { AgentRequest } from '#shared/agent/requests';
import type { TaskRefineEvent, TaskRefineState, VibeMessage } from '#shared/records/chat-coding';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import type { VibePrompt } from './vibe-chat';
import { VibeSessionService } from './vibe-session';

/**
 * Must equal the constant in the session word for word, since the session recognises a refusal by
 * comparing this text.
 */
const ALREADY_WORKING = 'Already working on this task.';

const prompt = (text: string, more: Partial<VibePrompt> = {}): VibePrompt => ({
  text,
  attachments: [],
  providerId: null,
  model: null,
  ...more,
});
const event = (id: string, kind = 'status', detail: string | null = null): TaskRefineEvent => ({
  id,
  at: '2030-01-01T00:00:00.000Z',
  kind,
  title: id,
  detail,
});
/**
 * Logs are empty unless given, so a finished run takes its text from the message.
 */
const state = (
  status: TaskRefineState['status'],
  more: Partial<TaskRefineState> = {},
): TaskRefineState => ({ taskId: 'TK1', status, message: status, logs: [], events: [], ...more });

describe('VibeSessionService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Tests that open a second window assign a new service here, and waiting() then reads the queue
  // of that one.
  let session: VibeSessionService;
  let stored: VibeMessage[];
  // Waits on a real timer so that pending promise chains can run; under fake timers it would not
  // resolve unless they were advanced.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 30));
  const tell = (status: TaskRefineState['status'], more?: Partial<TaskRefineState>) =>
    bridge.tell('event:task-refine', state(status, more));
  // Counts attempts, so a prompt that the agent refused and that is sent again appears twice.
  const sent = () =>
    bridge.payloadsOf('task:vibeAgentic').map((payload) => Object(payload).instruction);
  const waiting = () => session.queue().map(({ text }) => text);

  beforeEach(() => {
    localStorage.clear();
    bridge = installFakeBridge();
    stored = [];
    bridge.answer('task:vibeHistory', () => stored);
    bridge.answer('task:vibeMemory', () => []);
    bridge.answer('agent:pendingRequests', () => []);
    bridge.answer('task:vibeAgentic', () => state('running', { message: 'Starting' }));
    bridge.answer('git:status', () => ({ hasGit: false, changes: [], staged: [] }));
    // Plays the stored chat: the id comes from the current length, and the session keeps it as
    // recordId so as not to store a prompt twice.
    bridge.answer('task:vibeSave', (payload) => {
      const { role, content } = Object(payload);
      const id = `VM${stored.length + 1}`;
      stored.push({ id, taskId: 'TK1', role, content, createdAt: '' });
      return stored.at(-1);
    });
    TestBed.configureTestingModule({ providers: [...windowProviders, VibeSessionService] });
    session = TestBed.inject(VibeSessionService);
    session.init('TK1');
  });
  afterEach(() => {
    // Destroys the service first, so that its listeners are gone before the bridge is removed.
    TestBed.resetTestingModule();
    bridge.remove();
  });

  it('runs one prompt after the other, and keeps only what the user wrote', async () => {
    // All three are submitted in one go. The first sets busy before it awaits anything, so "two"
    // queues; the blank one has no attachments either and is dropped.
    void session.submit(prompt('one'));
    void session.submit(prompt('two'));
    void session.submit(prompt(' '));
    await settle();
    expect([sent(), waiting()]).toEqual([['one'], ['two']]);

    tell('running', { events: [event('a', 'edit', 'a.ts')] });
    // Ending the run with "done" drains the queue, which sends "two" without any further call.
    tell('done', { events: [event('b', 'success', 'Well.')], logs: ['[success] b -- Well.'] });
    await settle();
    expect([sent(), waiting()]).toEqual([['one', 'two'], []]);
    // The main process tells the latest events only.
    expect(session.messages()[1]).toMatchObject({ status: 'done', collapsed: true });
    expect(session.messages()[1]?.events?.map(({ id }) => id)).toEqual(['a', 'b']);
    expect(stored.map(({ role, content }) => [role, content])).toEqual([
      ['user', 'one'],
      ['user', 'two'],
    ]);
  });

  it('keeps what waits, and sends it once the user has seen it again', async () => {
    const file = { name: 'big.png', mimeType: 'image/png', dataBase64: 'x'.repeat(2_000_000) };
    void session.submit(prompt('one'));
    void session.submit(prompt('two'));
    void session.submit(prompt('three', { attachments: [Object(file)] }));
    await settle();
    // Runs the effect that keeps the queue, so that it is written before the service is destroyed.
    TestBed.tick();
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({ providers: [...windowProviders, VibeSessionService] });
    session = TestBed.inject(VibeSessionService);
    session.init('TK1');
    await settle();
    // The order holds, but of the large attachment just its name is left, added to the text. "one"
    // was already sent and does not come back.
    expect([sent(), waiting()]).toEqual([['one'], ['two', 'three\n\n(Attach again: big.png)']]);
    expect(session.queuePaused()).toBe('reopened');
    session.resumeQueue();
    await settle();
    expect(sent()).toEqual(['one', 'two']);
  });

  it('leaves what waits to the window that has it, and takes it over when that closes', async () => {
    let last = Promise.resolve();
    // Plays the lock: each holder starts when the promise of the one before has settled, so the
    // second window waits for the first.
    const request = (_name: string, _options: object, hold: () => Promise<void>) =>
      (last = last.then(hold));
    Object.defineProperty(navigator, 'locks', { configurable: true, value: { request } });
    // Deletes the property set on the object itself, so that later tests see the navigator as it
    // was.
    onTestFinished(() => void Reflect.deleteProperty(navigator, 'locks'));
    const openWindow = async () => {
      const parent = TestBed.inject(EnvironmentInjector);
      // A child injector gives each window its own session, while both share the services of the
      // parent.
      const injector = createEnvironmentInjector([VibeSessionService], parent);
      session = injector.get(VibeSessionService);
      session.init('TK1');
      await settle();
      return injector;
    };
    const first = await openWindow();
    void session.submit(prompt('one'));
    void session.submit(prompt('two'));
    await settle();
    TestBed.tick();
    await openWindow();
    expect(waiting()).toEqual([]);
    // Destroying the injector aborts the signal given to claimQueue, which lets the lock go to the
    // second window.
    first.destroy();
    await settle();
    expect([waiting(), session.queuePaused()]).toEqual([['two'], 'reopened']);
  });

  it('waits after a failure until the user goes on, with the prompt that they choose', async () => {
    void session.submit(prompt('one'));
    for (const text of ['two', 'three', 'four']) void session.submit(prompt(text));
    await settle();
    tell('failed', { message: 'No model answers.' });
    // Checked without settling, because a failure pauses the queue while the event is being
    // handled.
    expect(session.queuePaused()).toBe('failed');
    expect(session.messages()[1]).toMatchObject({ status: 'error', text: 'No model answers.' });
    // Ids count up in the order of queueing, so "q3" is "four". It moves to the front and is sent;
    // the other two wait for that new run to end.
    session.sendQueuedNow('q3');
    await settle();
    expect([sent(), waiting()]).toEqual([
      ['one', 'four'],
      ['two', 'three'],
    ]);
  });

  it('sends nothing while a build or a workflow run has the files', async () => {
    session.holdForProjectBuild(true);
    void session.submit(prompt('one'));
    // Resuming during a build sets the pause to "project_build" again, so nothing leaves.
    session.resumeQueue();
    session.holdForWorkflowRun(true);
    // The end of the build lifts the pause, but the workflow run began before it and still holds
    // the prompt back.
    session.holdForProjectBuild(false);
    await settle();
    expect([sent(), waiting()]).toEqual([[], ['one']]);
    session.holdForWorkflowRun(false);
    await settle();
    expect([sent(), waiting()]).toEqual([['one'], []]);
  });

  it('puts a prompt back that came too early, and stores it once', async () => {
    // Stands for the prompt of the run that is really under way. "one" is stored after it, but is
    // passed over when that run is shown, because its record belongs to a queued prompt.
    stored.push({ id: 'VM0', taskId: 'TK1', role: 'user', content: 'elsewhere', createdAt: '' });
    bridge.answer('task:vibeAgentic', () => state('running', { message: ALREADY_WORKING }));
    await session.submit(prompt('one'));
    await settle();
    expect(waiting()).toEqual(['one']);
    expect(session.busy()).toBe(true);
    // What is at work instead shows with its own prompt.
    expect(session.messages().map(({ text }) => text)).toEqual(['elsewhere', 'Working…']);

    bridge.answer('task:vibeAgentic', () => state('running'));
    tell('done');
    await settle();
    // "one" was tried twice, but the second try carries its recordId and so skips storing.
    expect([waiting(), sent()]).toEqual([[], ['one', 'one']]);
    expect(stored.filter(({ content }) => content === 'one')).toHaveLength(1);
  });

  it('stays busy as long as the agent gives signs of life', async () => {
    // Just these two are faked, which is what the busy guard uses.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    try {
      tell('running');
      vi.advanceTimersByTime(599_000);
      // Restarts the 600,000 ms guard: 599,000 later the session is still busy, and 1000 more
      // reach the limit with no request open.
      tell('running');
      vi.advanceTimersByTime(599_000);
      expect(session.busy()).toBe(true);
      vi.advanceTimersByTime(1000);
      expect(session.busy()).toBe(false);
    } finally {
      vi.useRealTimers();
    }
  });

  it('stops a prompt that has not reached the agent yet', async () => {
    const { promise, resolve } = Promise.withResolvers<object>();
    // Storing hangs, which holds the first prompt at the step before the agent is called.
    bridge.answer('task:vibeSave', () => promise);
    void session.submit(prompt('one'));
    void session.submit(prompt('two'));
    await session.cancel();
    // Lets send go on; it finds the prompt stopped and finishes without calling the agent. The
    // pause stays "cancelled" rather than "failed".
    resolve({ id: 'VM1' });
    await settle();
    expect([sent(), session.busy(), session.queuePaused()]).toEqual([[], false, 'cancelled']);
  });

  it('shows the stored chat, and after it what is at work', async () => {
    // "[odd]" begins no event of its own, so that line stays in the detail of the edit, and the
    // blank line before the next event is cut off.
    const log =
      '[edit] Changed file -- a.ts (3 chars)\n[odd] b\n\n[success] Done -- Line 1\nLine 2';
    stored.push(
      { id: 'VM1', taskId: 'TK1', role: 'user', content: 'one', createdAt: '' },
      { id: 'VM2', taskId: 'TK1', role: 'assistant', content: log, createdAt: '' },
      { id: 'VM3', taskId: 'TK1', role: 'user', content: 'two', createdAt: '' },
    );
    // An open request is the sole sign of a run here: no refine event is told, yet "Working…"
    // appears below the history.
    const request = { id: 'R1', scopeId: 'TK1', kind: 'approval', surface: 'vibe' };
    bridge.tell('event:agent-request', request as AgentRequest);
    await session.load();
    await settle();
    expect(session.messages().map(({ text, status }) => [text, status])).toEqual([
      ['one', 'done'],
      [log, 'done'],
      ['two', 'done'],
      ['Working…', 'running'],
    ]);
    expect(
      session.messages()[1]?.events?.map(({ kind, title, detail }) => [kind, title, detail]),
    ).toEqual([
      ['edit', 'Changed file', 'a.ts (3 chars)\n[odd] b'],
      ['success', 'Done', 'Line 1\nLine 2'],
    ]);
  });
});
