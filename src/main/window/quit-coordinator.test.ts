/*
 * Drives the quit coordinator with fake timers and with dependencies that note their calls in
 * order, so a test can compare the whole course of a quit. That course runs from the question on
 * the screen, or the system's dialog in its place, to the steps of the shut-down. Advancing the
 * clock by 0 ms lets settled promises take effect without reaching the next deadline.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { buildQuitPrompt, type QuitAnswer } from '#shared/quit-prompt';

import { QuitCoordinator, type QuitCoordinatorDeps } from './quit-coordinator';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const quit: QuitAnswer = { quit: true, dontAskAgain: false };
const cancel: QuitAnswer = { quit: false, dontAskAgain: false };

/** A coordinator whose screen answers nothing by itself, and everything that it was made to do. */
function start(changes: Partial<QuitCoordinatorDeps> = {}) {
  // The system's dialog stays open until a test settles this promise.
  const native = Promise.withResolvers<QuitAnswer>();
  const did: string[] = [];
  const note = (what: string) => () => void did.push(what);
  let ids = 0;
  const coordinator = new QuitCoordinator({
    shouldConfirm: () => true,
    buildPrompt: (id) =>
      buildQuitPrompt(id, {
        agentRuns: 0,
        agentChats: 0,
        projectBuilds: 0,
        previews: 0,
        terminals: 0,
      }),
    // A push returns the new length, which is above 0, so the question counts as delivered.
    sendPromptToRenderer: ({ id }) => did.push(`ask ${id}`) > 0,
    dismissRendererPrompt: (id) => void did.push(`withdraw ${id}`),
    showNativePrompt: ({ id }) => (did.push(`system asks ${id}`), native.promise),
    rememberDontAsk: note('never ask again'),
    hideWindows: note('hide'),
    runGracefulShutdown: async () => void did.push('graceful'),
    runImmediateShutdown: note('immediate'),
    killChildProcesses: note('kill children'),
    exit: note('exit'),
    hardKill: note('hard kill'),
    // Ids count up from '1', so a test can name the question it answers.
    newId: () => `${++ids}`,
    ...changes,
  });
  return { coordinator, did, native };
}

/**
 * The order is part of the check: child processes are killed only after the graceful stop has
 * ended.
 */
const shutDown = ['hide', 'graceful', 'kill children', 'exit'];

/** A quit or close event, and whether it was refused. */
const event = () => {
  const given = { refused: false, refuse: () => void (given.refused = true) };
  return given;
};

it('asks in the screen and shuts down when the user agrees', async () => {
  const { coordinator, did } = start();
  const closing = event();
  coordinator.onMainWindowClose(closing);
  expect(closing.refused).toBe(true);
  coordinator.acknowledge('1');
  // The 1500 ms wait for the screen runs out in this minute, but an acknowledged question stays
  // with the screen and no system dialog opens.
  await vi.advanceTimersByTimeAsync(60_000);
  // An answer under an id that is not the open one changes nothing.
  coordinator.answer('another', quit);
  expect(coordinator.state).toBe('prompting');

  coordinator.answer('1', { quit: true, dontAskAgain: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(did).toEqual(['ask 1', 'never ask again', ...shutDown]);

  // The exit is only noted here, so the process lives on and the timer that was set after it fires
  // at 2000 ms.
  await vi.advanceTimersByTimeAsync(2000);
  expect(did.at(-1)).toBe('hard kill');
});

it('goes on when the user cancels, and asks again the next time', () => {
  const { coordinator, did } = start();
  coordinator.requestQuit();
  coordinator.answer('1', cancel);
  expect(coordinator.state).toBe('idle');
  // The cancelled question is no longer open, so a late yes to it must not quit.
  coordinator.answer('1', quit);
  expect(coordinator.state).toBe('idle');
  coordinator.requestQuit();
  expect(did).toEqual(['ask 1', 'ask 2']);
});

it('sends an open question again instead of opening a second one', () => {
  const { coordinator, did } = start();
  coordinator.onBeforeQuit(event());
  // The system's dialog is not up yet, so the same question goes to the screen again under its old
  // id.
  coordinator.onBeforeQuit(event());
  expect(did).toEqual(['ask 1', 'ask 1']);
});

it('lets the system ask when the screen stays silent, and takes the first answer', async () => {
  const { coordinator, did, native } = start();
  coordinator.requestQuit();
  // One millisecond short of the default wait of 1500 ms.
  await vi.advanceTimersByTimeAsync(1499);
  expect(did).toEqual(['ask 1']);
  await vi.advanceTimersByTimeAsync(1);
  expect(did).toEqual(['ask 1', 'system asks 1']);

  coordinator.answer('1', cancel);
  // The cancel has already closed the question, so this yes from the system's dialog finds nothing
  // to settle.
  native.resolve(quit);
  await vi.advanceTimersByTimeAsync(0);
  expect(coordinator.state).toBe('idle');
});

it.each([
  { what: 'there is no screen', changes: { sendPromptToRenderer: () => false } },
  {
    what: 'the screen fails',
    changes: {
      sendPromptToRenderer: () => {
        throw new Error('gone');
      },
    },
  },
])('asks with the system dialog at once when $what', async ({ changes }) => {
  const { coordinator, did, native } = start(changes);
  coordinator.requestQuit();
  native.resolve(quit);
  await vi.advanceTimersByTimeAsync(0);
  // An answer that did not come from the screen withdraws the screen's question, even if sending
  // it had failed.
  expect(did).toEqual(['system asks 1', 'withdraw 1', ...shutDown]);
});

it('quits without remembering anything when nobody can be asked', async () => {
  const { coordinator, did, native } = start({ sendPromptToRenderer: () => false });
  coordinator.requestQuit();
  // A dialog that fails counts as a yes with dontAskAgain false, so 'never ask again' is missing
  // from the list below.
  native.reject(new Error('no display'));
  await vi.advanceTimersByTimeAsync(0);
  expect(did).toEqual(['system asks 1', 'withdraw 1', ...shutDown]);
});

it('asks although the setting cannot be read, with a short text when the work cannot be told', () => {
  const fail = () => {
    throw new Error('database is closed');
  };
  const sendPromptToRenderer = vi.fn(() => true);
  // A setting that throws counts as a wish to be asked, and a prompt that cannot be built gives
  // way to a fixed text under the same id.
  const { coordinator } = start({ shouldConfirm: fail, buildPrompt: fail, sendPromptToRenderer });
  coordinator.requestQuit();
  expect(sendPromptToRenderer).toHaveBeenCalledWith(
    expect.objectContaining({ id: '1', message: 'Orvane will close.', activity: [] }),
  );
});

it('withdraws an open question for a quit that needs none, and keeps the first reason', async () => {
  const { coordinator, did } = start();
  coordinator.requestQuit();
  coordinator.allowQuitWithoutPrompt('relaunch');
  expect(coordinator.state).toBe('idle');
  coordinator.allowQuitWithoutPrompt('os-session-end');
  expect(coordinator.bypassReason).toBe('relaunch');

  const quitting = event();
  // A relaunch is not among the reasons left to the system, so the event is refused and the
  // coordinator runs its own shut-down without asking.
  coordinator.onBeforeQuit(quitting);
  await vi.advanceTimersByTimeAsync(0);
  expect(quitting.refused).toBe(true);
  expect(did).toEqual(['ask 1', 'withdraw 1', ...shutDown]);
});

it.each(['os-session-end', 'update-install'] as const)(
  'lets the system end the application with "%s"',
  (reason) => {
    const { coordinator, did } = start();
    coordinator.allowQuitWithoutPrompt(reason);
    const quitting = event();
    const closing = event();
    coordinator.onBeforeQuit(quitting);
    coordinator.onMainWindowClose(closing);
    // The first event has already moved the state to shutting down, so 'immediate' is noted once.
    coordinator.onBeforeQuit(quitting);
    expect([quitting.refused, closing.refused]).toEqual([false, false]);
    expect(did).toEqual(['immediate']);
  },
);

it('forces the exit when a service never stops, once', async () => {
  const stop = Promise.withResolvers<void>();
  const { coordinator, did } = start({
    shouldConfirm: () => false,
    runGracefulShutdown: () => stop.promise,
  });
  coordinator.requestQuit();
  // This second request meets a shut-down under way and returns, so 'hide' appears once.
  coordinator.requestQuit();
  await vi.advanceTimersByTimeAsync(3999);
  expect(did).toEqual(['hide']);
  await vi.advanceTimersByTimeAsync(1);
  // The stop comes after the 4000 ms deadline has forced the exit. It reaches the final steps
  // again, which run only once.
  stop.resolve();
  await vi.advanceTimersByTimeAsync(0);
  expect(did).toEqual(['hide', 'kill children', 'exit']);
});

it('goes through with the exit whatever fails on the way', async () => {
  const fail = () => {
    throw new Error('broken');
  };
  const { coordinator, did } = start({
    shouldConfirm: () => false,
    hideWindows: fail,
    // Being async turns the throw into a rejected promise, as a real service would fail.
    runGracefulShutdown: async () => fail(),
    killChildProcesses: fail,
  });
  coordinator.requestQuit();
  await vi.advanceTimersByTimeAsync(0);
  // Each step catches its own error, so the exit is still reached after three failures.
  expect(did).toEqual(['exit']);
});
