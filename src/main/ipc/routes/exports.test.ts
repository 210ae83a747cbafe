/*
 * Checks saving an export from the IPC command to the file on disk, with a fake desktop answering
 * the save dialog. All handlers are registered once, after the fake is installed.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, it } from 'vitest';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { registerIpcHandlers } from '../routes';

const root = useTemporaryDatabase();
const fake = createFakeDesktop();

beforeAll(() => {
  installDesktop(fake);
  registerIpcHandlers();
});
afterAll(() => installDesktop(undefined));

it('saves an export where the user wants it, and nothing without an answer', async () => {
  const path = join(root, 'week.csv');
  const save = () =>
    fake.play.command('exports:save', { fileName: '../week.csv', text: 'name\r\n' });
  // No dialog answer is set yet, which counts as the user cancelling: the call succeeds with null.
  expect(await save()).toEqual({ ok: true, data: null });
  // Answers only when the proposed name is week.csv, so the next check also proves that the
  // leading ../ was dropped.
  fake.dialogs.answerSave = ({ proposedPath }) => (proposedPath === 'week.csv' ? path : undefined);
  expect(await save()).toEqual({ ok: true, data: { path } });
  expect(readFileSync(path, 'utf8')).toBe('name\r\n');
});
