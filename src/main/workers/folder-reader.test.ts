/*
 * Checks that a folder's thread is reused while it is in demand and replaced after it was idle.
 * The worker program answers with its own thread id, so equal answers mean the same thread.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, onTestFinished, test, vi } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { folderReader } from './folder-reader';

const folder = useTemporaryDataFolder();

test('a folder can be read again after its thread was idle, and has ended', async () => {
  const desktop = createFakeDesktop();
  desktop.app.folder = folder;
  installDesktop(desktop);
  mkdirSync(join(folder, 'dist/app/workers'), { recursive: true });
  const answerWithThread = `
    const { parentPort, threadId } = require('node:worker_threads');
    parentPort.on('message', ({ id }) => parentPort.postMessage({ id, result: threadId }));`;
  writeFileSync(join(folder, 'dist/app/workers/scan.js'), answerWithThread);
  // Faked before the first read, because the reader sets its idle timer when it is created.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => {
    // Fires the idle timer of the last reader while it is still a fake one, which ends its thread.
    vi.runAllTimers();
    vi.useRealTimers();
  });

  const read = () => folderReader('/shop').call('list', { folder: '/shop' });
  const first = await read();
  expect(await read()).toBe(first);
  vi.advanceTimersByTime(5 * 60_000);
  const later = await read();
  // Without this, an undefined answer would pass the next check.
  expect(later).toEqual(expect.any(Number));
  expect(later).not.toBe(first);
});
