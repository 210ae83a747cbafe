/*
 * Exercises the client's command calls and event subscriptions against a fake bridge that each
 * test scripts with its own replies and events. Commands go through `invoke`, and a test checks
 * the unwrapped answer, the error or the moment of the timeout. Time is faked, so limits of
 * several minutes are crossed at once. Bridge and clock are set up anew before each test and put
 * back after it.
 */
import { TestBed } from '@angular/core/testing';

import { IpcClient } from './ipc-client';
import { installFakeBridge } from './window-bridge.fixture';

describe('IpcClient', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let client: IpcClient;

  beforeEach(() => {
    // The clock must be faked before a command is sent, as `invoke` sets its timer with whatever
    // `setTimeout` is in place then.
    vi.useFakeTimers();
    bridge = installFakeBridge();
    client = TestBed.inject(IpcClient);
  });
  afterEach(() => {
    vi.useRealTimers();
    bridge.remove();
  });

  // A reply counts as an envelope only when its `ok` is a boolean. `{ ok: 'yes' }` is therefore an
  // answer in its own right and comes back whole.
  it.each([
    [{ ok: true, data: [1] }, [1]],
    [{ ok: true }, undefined],
    [[1], [1]],
    [{ ok: 'yes' }, { ok: 'yes' }],
  ])('turns the reply %j into %j', async (reply, answer) => {
    bridge.reply('task:list', () => reply);
    expect(await client.invoke('task:list')).toEqual(answer);
  });

  // A string in `error` wins even when empty, so the `message` beside it is ignored. An empty
  // `message` inside an error object falls through to the general sentence, while its code is
  // kept.
  it.each([
    [{}, 'IPC_ERROR', 'IPC call to task:list failed.'],
    [{ message: 'Why.' }, 'IPC_ERROR', 'Why.'],
    [{ error: '', message: 'Why.' }, 'IPC_ERROR', ''],
    [{ error: { message: 'Why.' } }, 'IPC_ERROR', 'Why.'],
    [{ error: { code: 'BAD_INPUT', message: '' } }, 'BAD_INPUT', 'IPC call to task:list failed.'],
  ])('turns the refusal %j into %s', async (refusal, code, message) => {
    bridge.reply('task:list', () => ({ ok: false, ...refusal }));
    await expect(client.invoke('task:list')).rejects.toMatchObject({
      name: 'IpcError',
      code,
      message,
    });
  });

  it('passes on what the bridge itself fails with', async () => {
    const failure = new Error('No handler.');
    bridge.reply('task:list', () => Promise.reject(failure));
    await expect(client.invoke('task:list')).rejects.toBe(failure);
  });

  /** Sends a command that gets no answer, and tells what became of it so far. */
  function wait(...call: Parameters<IpcClient['invoke']>) {
    // The reply never settles, so only the timer can end the call. It is already running when this
    // function returns, because `invoke` reaches `setTimeout` before its first pause.
    bridge.reply(call[0], () => new Promise(() => undefined));
    const outcome = { message: 'pending' };
    client.invoke(...call).catch((error: Error) => (outcome.message = error.message));
    return outcome;
  }

  it('gives up on a command that takes too long', async () => {
    const call = wait('task:list');
    await vi.advanceTimersByTimeAsync(29_999);
    expect(call.message).toBe('pending');
    await vi.advanceTimersByTimeAsync(1);
    expect(call.message).toBe('IPC call to task:list timed out after 30s');
  });

  it('waits the whole time again after each sign of life', async () => {
    const call = wait('assistant:chat', {});
    // Four rounds of 180 s make 720 s, three times the limit of 240 s. The call survives because
    // each event starts the wait afresh, the last one at the end of the loop.
    for (let minutes = 0; minutes < 12; minutes += 3) {
      await vi.advanceTimersByTimeAsync(180_000);
      bridge.tell('event:assistant-stream-progress', undefined);
    }
    await vi.advanceTimersByTimeAsync(239_999);
    expect(call.message).toBe('pending');
    await vi.advanceTimersByTimeAsync(1);
    expect(call.message).toBe('IPC call to assistant:chat timed out after 240s');
    expect(bridge.listenersOf('event:assistant-stream-progress')).toBe(0);
  });

  it('takes progress of a project plan for the operation that it names only', async () => {
    const own = wait('project:generate', { operationId: 'a' });
    const unnamed = wait('project:generate', {});
    await vi.advanceTimersByTimeAsync(179_000);
    // Only 'a' restarts a timer, that of `own`, at 179 s. The empty id must not match the call
    // without an id, whose own id also reads as empty. One second later `unnamed` reaches its 180
    // s, while `own` has 179 s left.
    for (const operationId of ['b', '', 'a']) {
      bridge.tell('event:project-generation-progress', {
        operationId,
        stage: 'planning',
        message: '',
      });
    }
    await vi.advanceTimersByTimeAsync(1_000);
    expect([own.message, unnamed.message]).toEqual([
      'pending',
      'IPC call to project:generate timed out after 180s',
    ]);
  });

  it('tells events by their payload until it is stopped', () => {
    const heard: unknown[] = [];
    const stop = client.on('event:theme-os-sync', (mode) => heard.push(mode));
    bridge.tell('event:theme-os-sync', 'light');
    stop();
    bridge.tell('event:theme-os-sync', 'dark');
    expect(heard).toEqual(['light']);
    expect(client.isBrowserMode).toBe(false);
  });

  it('refuses every command in a page without a main process', async () => {
    bridge.remove();
    // `isBrowserMode` is set once, when the client is constructed, so a new client is needed to
    // see that the bridge is gone.
    TestBed.resetTestingModule();
    client = TestBed.inject(IpcClient);
    expect(client.isBrowserMode).toBe(true);
    await expect(client.invoke('app:info')).rejects.toThrow('IPC call to app:info failed.');
  });
});
