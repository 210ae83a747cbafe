/*
 * Runs the session against a fake bridge that answers with made-up runs and outputs. Each test
 * opens a session of its own, attaches an app, and lets effects and promises settle before it
 * looks at the result. The output text names the run it belongs to, so the tests can tell whose
 * result shows.
 */
import { TestBed } from '@angular/core/testing';

import type { Task } from '#shared/records/task';

import { AppRunSessionService } from './app-run-session';
import { installFakeBridge } from './window-bridge.fixture';

const APP = { id: 'app', enabled: true, previewFormat: 'auto' } as const;

/**
 * The id becomes the day in `createdAt`, so it must be a single digit, and a higher id means a
 * newer run. `input.appId` ties a run to its app.
 */
const run = (id: string, status: Task['status'], more: Partial<Task> = {}): Task => ({
  id,
  name: id,
  description: null,
  workflowId: 'w',
  status,
  retryCount: 0,
  repositoryUrl: null,
  prompt: null,
  input: { appId: 'app' },
  providerId: null,
  model: null,
  createdAt: `2027-01-0${id}T00:00:00.000Z`,
  updatedAt: '',
  startedAt: null,
  completedAt: status === 'COMPLETED' ? 'then' : null,
  errorMessage: null,
  executionState: null,
  workspaceRoot: null,
  reply: null,
  source: 'app',
  workflowSnapshot: null,
  projectId: null,
  projectOrder: null,
  ...more,
});

describe('AppRunSessionService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('apps:runs', () => [run('1', 'COMPLETED')]);
    bridge.answer('task:steps', () => []);
    bridge.answer('task:outputs', (input) => [
      { path: 'a.txt', content: `of ${Object(input).id}`, format: 'text' },
    ]);
  });
  afterEach(() => bridge.remove());

  async function open(app: Parameters<AppRunSessionService['attach']>[0] = APP) {
    // The service is not provided in root, so it has to be listed here.
    TestBed.configureTestingModule({ providers: [AppRunSessionService] });
    const session = TestBed.inject(AppRunSessionService);
    await session.attach(app);
    const settle = async () => {
      // The tick runs the effect that loads the result; the timeout then lets the promises it
      // started finish.
      TestBed.tick();
      await new Promise((resolve) => setTimeout(resolve));
    };
    await settle();
    return { session, settle, shown: () => session.result()?.documents[0]?.content };
  }

  it('follows a run to its result, and keeps the former one until then', async () => {
    bridge.answer('apps:run', () => run('2', 'QUEUED'));
    const { session, settle, shown } = await open();
    expect(shown()).toBe('of 1');
    await session.start({ name: 'Ada' });
    expect(bridge.payloadsOf('apps:run')).toEqual([
      { id: 'app', values: { name: 'Ada' }, attachments: [] },
    ]);
    expect(session.isRunning()).toBe(true);
    // This run would be the newest and is completed, but it belongs to another app, so the result
    // of run 1 has to stay.
    bridge.tell('event:task-updated', run('3', 'COMPLETED', { input: { appId: 'other' } }));
    await settle();
    expect(shown()).toBe('of 1');
    // The event replaces the queued run 2 in the list. As the newest completed run it now supplies
    // the result, and nothing is running any more.
    bridge.tell('event:task-updated', run('2', 'COMPLETED'));
    await settle();
    expect([shown(), session.isRunning()]).toEqual(['of 2', false]);
    // A chosen run goes before the newest completed one.
    session.choose('1');
    await settle();
    expect(shown()).toBe('of 1');
  });

  it('says why there is no run, and does not ask for one of an inactive app', async () => {
    bridge.answer('apps:run', () => {
      throw new Error('This app already has a workflow run in progress.');
    });
    const { session } = await open();
    expect(await session.start({})).toBeUndefined();
    expect(session.error()).toBe('This app already has a workflow run in progress.');

    // Attaching the same app as inactive replaces the earlier error. `start` then returns before
    // it sends anything, so the one call counted below is the failed one from above.
    await session.attach({ ...APP, enabled: false });
    expect(await session.start({})).toBeUndefined();
    expect(session.error()).toBe('This app is inactive. Enable it before running.');
    expect(bridge.payloadsOf('apps:run')).toHaveLength(1);
  });

  it('tells when a result could not be read, and reads it again', async () => {
    const answer = () => [{ path: 'a.txt', content: 'late', format: 'text' }];
    bridge.answer('task:outputs', () => {
      throw new Error('No.');
    });
    const { session, shown } = await open();
    expect(session.result()?.state).toBe('failed');
    bridge.answer('task:outputs', answer);
    // Called by hand, because the effect loads again only when the shown run or its completion
    // time changes, and neither does here.
    await session.loadResult();
    expect(shown()).toBe('late');
  });
});
