/*
 * Runs saveExport with a fake desktop, whose save dialog the test answers, and reads the written
 * file back from a temporary folder.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, it } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { saveExport } from './save-export';

const folder = useTemporaryDataFolder();
const fake = createFakeDesktop();

beforeAll(() => installDesktop(fake));
afterAll(() => installDesktop(undefined));

it('saves an export where the user wants it, and nothing without an answer', async () => {
  const path = join(folder, 'week.csv');
  expect(await saveExport('../week.csv', 'name\r\n')).toBeNull();
  // The dialog answers only when it is offered the bare name, so a path also proves that the
  // leading ../ was dropped.
  fake.dialogs.answerSave = ({ proposedPath }) => (proposedPath === 'week.csv' ? path : undefined);
  expect(await saveExport('../week.csv', 'name\r\n')).toEqual({ path });
  expect(readFileSync(path, 'utf8')).toBe('name\r\n');
});
