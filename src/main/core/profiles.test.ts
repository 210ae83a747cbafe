/*
 * Checks which profile counts as current, which one stays open, and where the data of each lies.
 * The profile service keeps the first profile it opened in a module variable, so each test loads
 * the modules afresh through `start` and signs in through the account module that the service
 * itself reads.
 */
import { join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { useTemporaryDataFolder } from './data-folder.fixture';

const folder = useTemporaryDataFolder();

/** The modules as a new process finds them. */
async function start() {
  // Both imports come after the reset and share one registry, so a sign-in here is what
  // `profileService` sees.
  const { accountIdentity } = await import('./account');
  const { profileService } = await import('./profiles');
  const signIn = (email: string) => accountIdentity.set({ email, displayName: 'Ada' });
  return { accountIdentity, profileService, signIn };
}

// Without this, the profile opened in one test would still be open in the next.
beforeEach(() => vi.resetModules());

test('the open profile stays the same, whoever signs in or out', async () => {
  const { accountIdentity, profileService, signIn } = await start();
  signIn('ada@example.org');
  // This first call fixes the open profile; the sign-out below changes only `current()`.
  const ada = profileService.active();
  expect(ada).toEqual({
    id: expect.stringMatching(/^u_[0-9a-f]{16}$/),
    email: 'ada@example.org',
    isGuest: false,
  });
  expect(profileService.hasDivergedFromSession()).toBe(false);

  accountIdentity.set(undefined);
  expect(profileService.active()).toBe(ada);
  expect(profileService.current()).toEqual({ id: 'guest', email: null, isGuest: true });
  expect(profileService.hasDivergedFromSession()).toBe(true);
});

test('an account is one profile however its address is written, and none without an address', async () => {
  const { profileService, signIn } = await start();
  signIn('ada@example.org');
  const { id } = profileService.current();
  // The address is trimmed and lower-cased for the digest only: the id stays equal, while `email`
  // keeps its spaces and capitals.
  signIn(' Ada@Example.org ');
  expect(profileService.current()).toMatchObject({ id, email: ' Ada@Example.org ' });
  signIn('');
  expect(profileService.current().id).toBe('guest');
});

test('an account has its own folders inside those of the guest', async () => {
  const { profileService } = await start();
  const account = { id: 'u_1', email: 'ada@example.org', isGuest: false };
  const { databaseFile, vectorIndexDir, workspacesDir, backupsDir } = profileService;
  const places = [databaseFile, vectorIndexDir, workspacesDir, backupsDir];
  expect(places.map((place) => place())).toEqual(
    ['data/orvane.db', 'data/vector-index', 'workspaces', 'backups'].map((at) => join(folder, at)),
  );
  expect(places.map((place) => place(account))).toEqual(
    [
      'data/profiles/u_1/orvane.db',
      'data/vector-index/profiles/u_1',
      'workspaces/profiles/u_1',
      'backups/profiles/u_1',
    ].map((at) => join(folder, at)),
  );
});
