/*
 * Checks on a fake desktop that a crash of the splash page ends the wait for it and closes its
 * window.
 */
import { afterAll, expect, it } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { createSplashWindow, splashShown } from './splash-window';

useTemporaryDataFolder();
const fake = createFakeDesktop();
installDesktop(fake);
afterAll(() => installDesktop(undefined));

it('holds up no start when its page crashes', async () => {
  createSplashWindow();
  const [splash] = fake.windows.created;
  // Taken after the window is created, which sets the promise, and before the crash, so the wait
  // is already running.
  const shown = splashShown();
  splash?.play.crashed({ reason: 'crashed' });
  await shown;
  expect(splash?.closed).toBe(true);
});
