/*
 * Runs ensureDemoDatabase against a small worker program that is written into a temporary folder,
 * to see what it answers when making the file fails.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeAll, expect, test } from 'vitest';

import { installDesktop } from '../../../../desktop/desktop';
import { createFakeDesktop } from '../../../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../../../core/data-folder.fixture';
import { ensureDemoDatabase } from './demo-database';

const folder = useTemporaryDataFolder();

/** Stands in for the thread: it makes a file once, and fails from then on. */
const PROGRAM = `
  const { existsSync, writeFileSync } = require('node:fs');
  const { parentPort } = require('node:worker_threads');
  parentPort.on('message', ({ id, input: { file } }) => {
    if (file.includes('full') || existsSync(file)) {
      parentPort.postMessage({ id, failure: { message: 'The disk is full.' } });
      return;
    }
    writeFileSync(file, '');
    parentPort.postMessage({ id, result: { stamp: 'today' } });
  });`;

beforeAll(() => {
  const desktop = createFakeDesktop();
  desktop.app.folder = folder;
  installDesktop(desktop);
  // The file name has to be that of the thread which ensureDemoDatabase starts, 'demo-data'.
  mkdirSync(join(folder, 'dist/app/workers'), { recursive: true });
  writeFileSync(join(folder, 'dist/app/workers/demo-data.js'), PROGRAM);
});

test('a failure leaves the previous file, or nothing', async () => {
  const file = join(folder, 'orvane-analytics-demo.db');
  // The calls run in turn. The second finds the file there, so the program reports a failure, and
  // the path still comes back because the first file was kept.
  expect(await Promise.all([ensureDemoDatabase(folder), ensureDemoDatabase(folder)])).toEqual([
    file,
    file,
  ]);
  // The word 'full' in the path makes the program fail before it writes, so there is no earlier
  // file to fall back on.
  expect(await ensureDemoDatabase(join(folder, 'full'))).toBeNull();
});
