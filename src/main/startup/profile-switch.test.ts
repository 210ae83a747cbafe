/*
 * Boots the services against a fake desktop and a temporary data folder, then changes the
 * signed-in identity and checks what the windows are sent and whether the application relaunches.
 * Bootstrap has to run before any identity is set, because it registers the listener that leads to
 * the switch.
 */
import { afterAll, expect, it } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { accountIdentity } from '../core/account';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { closeDatabase } from '../database/client';
import { disposeIpcHandlers } from '../ipc/handle';
import { bootstrap } from './services';

useTemporaryDataFolder();
const fake = createFakeDesktop();
installDesktop(fake);
afterAll(() => {
  disposeIpcHandlers();
  closeDatabase();
  installDesktop(undefined);
});

it('starts again when somebody else signs in, and tells the windows why', () => {
  bootstrap();
  const window = fake.windows.create();
  // Nobody was signed in before either, so the profile stays the same and no restart may follow.
  accountIdentity.set(undefined);
  expect(fake.app).toMatchObject({ relaunched: false, ended: undefined });

  accountIdentity.set({ email: 'ada@example.org', displayName: 'Ada' });
  expect(window.sent).toContainEqual({
    channel: IPC_EVENTS.profileSwitching,
    message: expect.objectContaining({ payload: { profile: 'account', email: 'ada@example.org' } }),
  });
  expect(fake.app).toMatchObject({ relaunched: true, ended: 0 });
});
