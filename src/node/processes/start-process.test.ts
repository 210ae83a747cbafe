/*
 * Runs real shell commands through `startProcess` and checks the outcome that each promise
 * resolves to. The cases cover processes that end by themselves, that never start, and that are
 * stopped for each of the four reasons. Several also look at what is left: the registry's list, or
 * the state that `ps` reports for ids that the scripts printed.
 */
import { spawnSync } from 'node:child_process';

import { expect, test } from 'vitest';

import { boundedCapture } from './bounded-capture';
import { trackedProcessTrees } from './process-trees';
import { startProcess, type Command, type ProcessOptions } from './start-process';

const run = (command: Command, options?: Partial<ProcessOptions>) =>
  startProcess(command, { cwd: import.meta.dirname, label: 'test', ...options }).outcome;

/** Those of the processes that run. Some have ended, but nobody has asked for their exit code yet. */
const running = (pids: readonly number[]): string[] => {
  const { stdout } = spawnSync('ps', ['-o', 'stat=', '-p', pids.join()], { encoding: 'utf8' });
  return stdout.split('\n').filter((state) => state && !state.startsWith('Z'));
};

// The two failures to start take different paths: a missing program is reported by the child's
// `error` event, while the line of 3,000,000 characters makes `spawn` itself throw. `cat` ends at
// once because its input is ignored.
test.each<[name: string, command: Command, outcome: object]>([
  ['a command line', 'echo out; echo err >&2; exit 3', { output: 'out\nerr\n', exitCode: 3 }],
  ['a program', [process.execPath, '-p', '"a b"'], { output: 'a b\n', exitCode: 0 }],
  ['no input', 'cat', { output: '', exitCode: 0 }],
  ['a signal', 'kill -9 $$', { exitCode: null, error: undefined }],
  ['a missing program', ['no-such-program'], { exitCode: null, error: { code: 'ENOENT' } }],
  ['a line that is too long', `echo ${'x'.repeat(3e6)}`, { error: { code: 'E2BIG' } }],
])('%s has its outcome', async (_name, command, outcome) => {
  const { stopped, ...rest } = await run(command);
  expect(stopped).toBeUndefined();
  expect(rest).toMatchObject(outcome);
  expect(trackedProcessTrees()).toEqual([]);
});

test('a process is ended with all that it started, whatever group that went to', async () => {
  const pids: number[] = [];
  // Both the shell and its child ignore the request to end.
  const script = `trap '' TERM; setsid sleep 60 & echo $!; sleep 60 & echo $!; wait; wait`;
  // The request to end goes out after 300 ms, the kill up to 1000 ms later. `setsid` gives the
  // first sleep a group of its own, which a signal to the shell's group would miss.
  const started = startProcess(script, {
    cwd: '/',
    label: 'agent command',
    timeoutMs: 300,
    onOutput: (text) => pids.push(...text.trim().split('\n').map(Number)),
  });
  expect(trackedProcessTrees()).toMatchObject([
    { pid: started.pid, label: 'agent command', group: true },
  ]);
  expect(await started.outcome).toMatchObject({ stopped: 'timeout', exitCode: null });
  expect(pids).toHaveLength(2);
  // No polling is needed: the outcome of a stopped process waits until its tree has been ended.
  expect(running(pids)).toEqual([]);
});

test('the caller can end a process by its signal, by hand, and by a limit of its output', async () => {
  const aborted = AbortSignal.abort();
  expect(await run('echo never', { signal: aborted })).toMatchObject({
    output: '',
    stopped: 'cancelled',
  });
  const signal = AbortSignal.timeout(100);
  expect(await run('echo on; sleep 60', { signal })).toMatchObject({
    output: 'on\n',
    stopped: 'cancelled',
  });
  const started = startProcess('sleep 60', { cwd: '/', label: 'test' });
  started.stop();
  expect(await started.outcome).toMatchObject({ stopped: 'stopped' });

  // Keeps the first four and the last four characters, which is "y\ny\n" on both sides of the
  // note.
  const capture = boundedCapture(4, 4);
  const { output, stopped } = await run('yes', { maxOutput: 100_000, capture });
  expect(stopped).toBe('output');
  expect(output).toMatch(/^y\ny\n\n…\[\d+ characters not kept\]\n(y\n){2}$/);
});

test('what a command leaves in the background does not hold up its outcome', async () => {
  // The sleep holds the output open, so the outcome comes about 1000 ms after the shell's exit,
  // when the group is killed and the streams are closed.
  const { output, exitCode, stopped } = await run('sleep 60 & echo $!');
  expect({ exitCode, stopped }).toEqual({ exitCode: 0, stopped: undefined });
  // That kill is not waited for, hence the polling.
  await expect.poll(() => running([Number(output)])).toEqual([]);
});
