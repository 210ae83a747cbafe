/*
 * Launches on a fake desktop with a file blocking the data folder, and checks that the error names
 * that path and the application ends with code 1.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, expect, it, vi } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { terminal } from '../core/terminal';
import { launch } from './launch';

const folder = useTemporaryDataFolder();
const fake = createFakeDesktop();
installDesktop(fake);
// A failed launch sets `process.exitCode` to 1. Left standing, it would make the test process
// itself end as a failure.
afterAll(() => {
  installDesktop(undefined);
  process.exitCode = undefined;
});

it('says why it cannot start, and ends as a failure', async () => {
  const report = vi.spyOn(terminal, 'error').mockImplementation(() => {});
  writeFileSync(join(folder, 'data'), 'A file in the way.');
  await launch();
  expect(report).toHaveBeenCalledWith(
    'Fatal initialization error:',
    expect.stringContaining(join(folder, 'data')),
  );
  await vi.waitFor(() => expect(fake.app.ended).toBe(1));
});
