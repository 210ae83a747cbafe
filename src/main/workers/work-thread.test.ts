/*
 * Runs `WorkThread` against a small real program that doubles numbers, hangs or exits on request.
 * One instance serves all tests, and ending its thread after each makes the next test start a
 * fresh one.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeAll, expect, test } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { WorkThread } from './work-thread';

const folder = useTemporaryDataFolder();

interface Calls {
  double: { input: number; result: number };
  /**
   * Neither this call nor `exit` ever sends a reply, hence `never`.
   */
  hang: { input: undefined; result: never };
  exit: { input: undefined; result: never };
}

// The path of the program is worked out at the first call, not in the constructor, so it is enough
// that the desktop and the file are there before the first test.
beforeAll(() => {
  const desktop = createFakeDesktop();
  desktop.app.folder = folder;
  installDesktop(desktop);
  mkdirSync(join(folder, 'dist/app/workers'), { recursive: true });
  const program = `
    const { parentPort } = require('node:worker_threads');
    parentPort.on('message', ({ id, name, input }) => {
      if (name === 'hang') for (;;);
      if (name === 'exit') process.exit();
      parentPort.postMessage({ id, result: input * 2 });
    });`;
  writeFileSync(join(folder, 'dist/app/workers/test.js'), program);
});

const thread = new WorkThread<Calls>('test');
afterEach(() => thread.end());

test('a call that hangs ends the thread, and the next one has another', async () => {
  expect(await Promise.all([thread.call('double', 1), thread.call('double', 2)])).toEqual([2, 4]);
  const stuck = thread.call('hang', undefined, { timeoutMs: 1000 });
  // Sits behind the endless loop and is never read. It fails with the error of the stuck call,
  // long before its own 30 seconds are up.
  const behind = thread.call('double', 3);
  await expect(stuck).rejects.toThrow('This took longer than a second and was stopped.');
  await expect(behind).rejects.toThrow('was stopped');
  expect(await thread.call('double', 4)).toBe(8);
});

test('calls fail with a thread that ends by itself', async () => {
  // The thread leaves without an error, so it is the exit event that fails the call.
  await expect(thread.call('exit', undefined)).rejects.toThrow('The work broke off. Try again.');
  expect(await thread.call('double', 5)).toBe(10);
});
