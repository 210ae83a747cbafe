/*
 * Runs the pool against real child processes, with the fixture as the program of the "pdf" worker.
 * The fixture gives its process id as `pages` and with its progress, which shows which process did
 * the work. Each test has a new pool, and the next one begins only when no tracked process is
 * left. Fake timers replace just the functions that a test needs, since the processes themselves
 * run in real time.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { processSystem } from '#node/processes/process-system';
import { familyOf, readProcessTable } from '#node/processes/process-table';
import { trackedProcessTrees } from '#node/processes/process-trees';
import { WORKER_OPS } from '#shared/worker-calls/operations';

import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { logBuffer } from '../core/log-buffer';
import { WorkerPool } from './worker-pool';
import { useWorkerPrograms } from './worker-programs.fixture';

const folder = useTemporaryDataFolder();
const { extract, render } = WORKER_OPS.pdf;
/**
 * Named after what the fixture does with them: throw an error, exit with code 7, and loop forever.
 */
const { extractDocx: fail, extractXlsx: exit, extractPptx: hang } = WORKER_OPS.document;
/**
 * The first returns the reasons of the calls that were cancelled in that process, the second
 * starts a shell that ignores TERM.
 */
const { extractDocxFromBase64: cancelledCalls, extractXlsxFromBase64: startStubborn } =
  WORKER_OPS.document;

const file = (filePath = '') => ({ filePath });
/**
 * The fixture sends one sign of life per page, 100 ms apart, and then falls silent.
 */
const pages = (maxPages: number) => ({ dataBase64: '', maxPages });

let pool: WorkerPool;

useWorkerPrograms(folder, { pdf: join(import.meta.dirname, 'test-worker.fixture.ts') });
beforeAll(() => {
  // A program that never gets ready.
  writeFileSync(join(folder, 'dist/app/workers/git.js'), 'setInterval(() => {}, 1000);');
});

beforeEach(() => void (pool = new WorkerPool()));
afterEach(async () => {
  // Also covers a test that failed with its fake timers on: the processes are ended, and their end
  // awaited, on the real clock.
  vi.useRealTimers();
  pool.disposeAll();
  await expect.poll(trackedProcessTrees).toEqual([]);
});

/**
 * The tests do not empty the buffer, so the counts add up from one test to the next: 0 after the
 * first, 1 after the second.
 */
const logged = (message: string) =>
  logBuffer.all().filter((entry) => entry.message === message).length;
const RETRY = 'Worker "pdf" crashed during call — retrying once on a fresh worker process';

test('the first call starts a worker, and all calls share it', async () => {
  expect(pool.health()).toEqual({});
  const calls = ['one', 'two'].map((name) => pool.call('pdf', extract, file(name)));
  const [one, two] = await Promise.all(calls);
  expect([one?.text, two?.text]).toEqual(['one', 'two']);
  expect(one?.pages).toBe(two?.pages);
  expect(trackedProcessTrees()).toMatchObject([{ label: 'worker:pdf', group: false }]);
  expect(pool.health()).toEqual({ pdf: { healthy: true, running: true } });

  // This and the next two calls fail without a crash, so none of them may be tried again.
  await expect(pool.call('pdf', fail, file())).rejects.toThrow('This is no document.');
  // @ts-expect-error This worker does not know the operation, and the compiler says so.
  await expect(pool.call('pdf', WORKER_OPS.git.status, {})).rejects.toThrow(
    'Unknown worker operation: git:status',
  );
  // A function cannot be cloned into a message, so this fails on sending.
  const unclonable = { ...file(), open() {} };
  await expect(pool.call('pdf', extract, unclonable)).rejects.toThrow('could not be cloned');
  expect(logged(RETRY)).toBe(0);
});

test('a call whose worker is killed gets its result from a new one', async () => {
  const pids: number[] = [];
  const onProgress = (_message: string, pid = 0) => {
    // `push` returns the new length, so only the first process is killed. The second attempt
    // reports its id as well and is left to finish.
    if (pids.push(pid) === 1) process.kill(pid, 'SIGKILL');
  };
  const answer = await pool.call('pdf', extract, file('report'), { onProgress });
  expect(pids).toHaveLength(2);
  expect(answer).toMatchObject({ pages: pids[1], text: 'report' });
  expect(logged(RETRY)).toBe(1);
});

test('a call may take as long as it shows signs of life', async () => {
  // Started beforehand, so that the start plays no part in the short time limits below.
  await pool.handle('pdf').ensureReady();
  await expect(pool.call('pdf', render, pages(0), { timeoutMs: 500 })).rejects.toThrow(
    'Worker pdf call "pdf:render" timed out after 500ms',
  );
  const heard: string[] = [];
  const onProgress = (message: string) => void heard.push(message);
  // Seven signs take about 700 ms, more than the limit of 500. The call gets through all of them
  // only because each one starts the limit anew.
  await expect(pool.call('pdf', render, pages(7), { timeoutMs: 500, onProgress })).rejects.toThrow(
    'Worker pdf call timed out after 500ms without progress',
  );
  expect(heard).toHaveLength(7);

  const caller = new AbortController();
  const call = pool.call('pdf', render, pages(0), { signal: caller.signal });
  setTimeout(() => caller.abort(), 50);
  await expect(call).rejects.toThrow('Worker call cancelled');
  // The signal has already fired, so this call never reaches the worker.
  await expect(pool.call('pdf', render, pages(0), { signal: caller.signal })).rejects.toThrow(
    'Worker call aborted before start',
  );
  // The worker was told of each call that nobody waits for.
  const { text } = await pool.call('pdf', cancelledCalls, { dataBase64: '' });
  // Two calls that timed out and one that was cancelled. The list lives in the memory of the
  // process, so this also shows that the same one survived all three.
  expect(text.split(', ')).toEqual(Array(3).fill('Worker call cancelled'));
});

test('a worker that hangs is ended once its call is given up, and a new one takes the others', async () => {
  await pool.handle('pdf').ensureReady();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const hanging = pool.call('pdf', hang, file(), { timeoutMs: 500 });
  const other = pool.call('pdf', extract, file('report'));
  // `setImmediate` is not faked. It gives both calls a turn to set their timers before the clock
  // moves.
  await new Promise(setImmediate);
  vi.advanceTimersByTime(1000);
  await expect(hanging).rejects.toThrow('timed out after 500ms');
  // Time for the hanging worker to be ended. The other call was stuck behind the loop and is
  // answered by the next process.
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  expect(await other).toMatchObject({ text: 'report' });
});

test('a cancelled call is over when the processes that it started are gone', async () => {
  const caller = new AbortController();
  let pid = 0;
  const onProgress = (_message: string, started = 0) => {
    pid = started;
    // Waits until the shell has reported its id, so that there is a stubborn process to end.
    setTimeout(() => caller.abort(), 100);
  };
  const { signal } = caller;
  const call = pool.call('pdf', startStubborn, { dataBase64: '' }, { signal, onProgress });
  await expect(call).rejects.toThrow('Worker call cancelled');
  // Read once, without polling: the processes must be gone by the time the call fails.
  expect(familyOf([pid], readProcessTable(await processSystem.list()))).toEqual([]);
});

test('a worker that keeps crashing is held back for five minutes', async () => {
  // Only the date is faked. It stands still, so all crashes fall into one window and the wait is
  // exactly 300 seconds.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Each such call crashes two processes, its first attempt and the retry, so two calls make four
  // crashes.
  const crash = () => pool.call('pdf', exit, file());
  await expect(crash()).rejects.toMatchObject({
    message: 'Worker pdf exited with code 7',
    isWorkerCrash: true,
  });
  await expect(crash()).rejects.toThrow('exited');
  // The fifth crash: the second attempt is refused already.
  const held = /^Worker "pdf" is in crash-loop cooldown — retry in 300s$/;
  await expect(crash()).rejects.toThrow(held);
  expect(trackedProcessTrees()).toEqual([]);
  expect(pool.health()).toEqual({ pdf: { healthy: false, running: false } });

  // 500 ms are left, which is rounded up to 1s. After the other 500 the wait is 0 and a start is
  // allowed again.
  vi.advanceTimersByTime(299_500);
  await expect(pool.call('pdf', extract, file())).rejects.toThrow('retry in 1s');
  vi.advanceTimersByTime(500);
  await pool.call('pdf', extract, file());
});

test('a call that kills its worker takes no other call with it for good', async () => {
  // With the process ready, all three calls share it when it exits.
  await pool.handle('pdf').ensureReady();
  const calls = ['one', 'two'].map((name) => pool.call('pdf', extract, file(name)));
  await expect(pool.call('pdf', exit, file())).rejects.toThrow('Worker pdf exited with code 7');
  expect((await Promise.all(calls)).map(({ text }) => text)).toEqual(['one', 'two']);
  // Polled, because processes may still be ending after the answers are in.
  await expect.poll(trackedProcessTrees).toEqual([]);
});

test('a worker that was told to end has not crashed', async () => {
  await pool.handle('pdf').ensureReady();
  const call = pool.call('pdf', render, pages(0));
  await new Promise(setImmediate);
  pool.restartAll();
  // The calls fail with the reason of the shutdown rather than a crash, so nothing is tried again.
  await expect(call).rejects.toThrow('Worker pool shutting down');
  expect(pool.health()).toEqual({});
});

test('a worker does not outlive the main process', async () => {
  const worker = fork(join(folder, 'dist/app/workers/pdf.js'));
  // Waits for the first message of the worker, so that it is listening when the request comes.
  await once(worker, 'message');
  worker.send({ id: '1', type: render, payload: pages(0) });
  // Closes the channel, as the end of the main process would, while a call is under way.
  worker.disconnect();
  // Code 0 and no signal: it left by itself, though the call had a minute to go.
  expect(await once(worker, 'exit')).toEqual([0, null]);
});

test('a worker that does not get ready is given up after 30 seconds', async () => {
  // Faked before the call, so that the limit for getting ready runs on the fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const call = pool.call('git', WORKER_OPS.git.status, { workspaceDir: '' });
  vi.advanceTimersByTime(30_000);
  await expect(call).rejects.toThrow('Worker "git" ready timeout');
  await expect.poll(trackedProcessTrees).toEqual([]);
});
