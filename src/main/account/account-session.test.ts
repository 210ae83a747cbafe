/*
 * Runs whole sign-ins against a local cloud server, with a fake desktop and a temporary data
 * folder. The fake's `openAddress` plays the browser: it notes the address in `pages` and passes
 * it to `browse`, which a test replaces to act differently. `start` loads the modules afresh while
 * the folder, the server and the fake stay, which is how a restart is played. A sign-in counts
 * only after `signIn` and then `enter`, so tests that leave out `enter` store no account.
 */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';

import { startCloudServer } from '../../../tests/peers/cloud/cloud-server';
import { json } from '../../../tests/peers/cloud/area';
import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';

const folder = useTemporaryDataFolder();
const cloud = await startCloudServer();
// Set before `start` first loads the modules under test, so that they find the local server.
vi.stubEnv('ORVANE_API_BASE_URL', cloud.address);
const fake = createFakeDesktop();
installDesktop(fake);

/** The addresses that the browser was sent to. */
let pages: URL[];
/** What the user does there. */
let browse: (page: URL) => Promise<Response | undefined>;

/**
 * `fetch` follows the redirect to the callback listener, so the response is the page on which the
 * user ends up.
 */
const as = (email: string) => async (page: URL) => {
  page.searchParams.set('email', email);
  return fetch(page);
};

/** The application as a new process finds it. */
async function start() {
  // Drops the loaded modules, so the imports below build new singletons without a remembered
  // account. Modules imported at the top of the file keep their old instances.
  vi.resetModules();
  const { installDesktop: install } = await import('../../desktop/desktop');
  // The reloaded desktop module knows no desktop yet. It needs one before `restore`, which unseals
  // the account through the fake's `secureStorage`.
  install(fake);
  const { accountIdentity } = await import('../core/account');
  const { accountSession } = await import('./account-session');
  accountSession.restore();
  return { accountIdentity, accountSession };
}

beforeEach(() => {
  pages = [];
  browse = as('ada.lovelace@example.org');
  fake.system.openAddress = async (address) => {
    pages.push(new URL(address));
    // Not awaited, since opening a browser does not wait for the user. A failed expectation inside
    // `browse` is swallowed too, and shows only in a sign-in that does not end as expected.
    void browse(new URL(address)).catch(() => {});
  };
});
afterEach(() => (cloud.intercept = undefined));
afterAll(() => {
  cloud.stop();
  installDesktop(undefined);
  vi.unstubAllEnvs();
});

test('who signs in stays signed in over restarts, sealed, until the sign-out', async () => {
  const avatarUrl = `${cloud.address}/avatars/ada`;
  cloud.accounts.add('ada.lovelace@example.org', { avatarUrl });
  const first = await start();
  expect(first.accountSession.status().signedIn).toBe(false);
  expect(await first.accountSession.signIn()).toEqual({ outcome: 'ready' });
  // The user has not said yet that Orvane may restart.
  expect(first.accountIdentity.current()).toBeUndefined();
  // `enter` writes the file and sets the identity. The picture is a data URL by now, because the
  // sign-in has already fetched it from `avatarUrl`.
  expect(first.accountSession.enter()).toEqual({
    signedIn: true,
    email: 'ada.lovelace@example.org',
    displayName: 'Ada Lovelace',
    avatarUrl: expect.stringMatching(/^data:image\/svg\+xml;base64,/),
    problem: null,
  });

  const file = join(folder, 'config/account');
  expect(readFileSync(file, 'utf8')).not.toMatch(/lovelace|cred-/i);
  // The mask keeps the bits of group and others: 0o600 leaves 0, while 0o644 would leave 0o044.
  // Windows has no such bits.
  if (process.platform !== 'win32') expect(statSync(file).mode & 0o077).toBe(0);

  const second = await start();
  const { credential } = second.accountIdentity.current() ?? {};
  expect(credential).toEqual(first.accountIdentity.current()?.credential);
  // `signOut` logs this rejection and goes on, so an unreachable relay cannot keep anybody signed
  // in.
  const farewell = vi.fn(async () => {
    expect(second.accountIdentity.current()).toBeDefined();
    throw new Error('The relay is down.');
  });
  second.accountSession.beforeSignOut(farewell);
  expect(await second.accountSession.signOut()).toMatchObject({ signedIn: false, email: null });
  expect(farewell).toHaveBeenCalledOnce();
  expect(existsSync(file)).toBe(false);
  expect((await start()).accountIdentity.current()).toBeUndefined();
});

test('a sign-in that cannot be read now is kept, and the user hears of it', async () => {
  const { accountSession } = await start();
  await accountSession.signIn();
  accountSession.enter();
  // The spies sit on the fake that all starts share, so they still hold after the modules are
  // reloaded.
  const decrypt = vi.spyOn(fake.secureStorage, 'decrypt').mockImplementation(() => {
    throw new Error('The keyring is locked.');
  });
  const available = vi.spyOn(fake.secureStorage, 'available').mockReturnValue(false);
  const locked = await start();
  expect(locked.accountSession.status()).toMatchObject({
    signedIn: false,
    problem: 'The keyring is locked.',
  });
  decrypt.mockRestore();
  available.mockRestore();
  // Nobody signs in anew here: the file written before the lock is read again, which shows that
  // the failed start did not remove it.
  const unlocked = await start();
  expect(unlocked.accountSession.status().signedIn).toBe(true);
  await unlocked.accountSession.signOut();
});

test('who was signed out by the cloud service hears of it, and signs in again', async () => {
  const { accountIdentity, accountSession } = await start();
  await accountSession.signIn();
  accountSession.enter();
  const { credential } = accountIdentity.current()!;
  // A refusal counts only for the credential in use, so a late answer about an earlier one leaves
  // the account alone.
  accountIdentity.refuse({ ...credential!, code: 'an earlier one' });
  expect(accountSession.status().problem).toBeNull();
  accountIdentity.refuse(credential!);
  // A refused account stays signed in, and only `problem` tells of the refusal.
  expect(accountSession.status()).toMatchObject({
    signedIn: true,
    problem: expect.stringContaining('Sign in again'),
  });
  await accountSession.signIn();
  expect(accountSession.enter().problem).toBeNull();
  await accountSession.signOut();
});

test('an answer to another sign-in changes nothing, and the right one still counts', async () => {
  const { accountSession } = await start();
  browse = async (page) => {
    const back = new URL(page.searchParams.get('redirect_uri') ?? '');
    // Neither state matches, so each callback gets a 400 without using up the attempt. That is why
    // the right one below still succeeds.
    for (const state of ['', 'somebody-elses']) {
      back.search = new URLSearchParams({ code: 'stolen', state }).toString();
      expect((await fetch(back)).status).toBe(400);
    }
    return as('ada@example.org')(page);
  };
  expect(await accountSession.signIn()).toEqual({ outcome: 'ready' });
  expect(accountSession.ready()?.email).toBe('ada@example.org');
});

test('a user who cancels can start again at once', async () => {
  const { accountSession } = await start();
  // This browser never comes back, so the attempt stays open until it is cancelled.
  browse = async () => undefined;
  const given = accountSession.signIn();
  // The page is opened some time after `signIn` is called, and `reopenVerification` does nothing
  // before there is one.
  await expect.poll(() => pages.length).toBe(1);
  expect(await accountSession.signIn()).toEqual({ outcome: 'busy' });
  await accountSession.reopenVerification();
  // The same address carries the same state, so reopening continues the attempt and does not begin
  // another.
  expect(pages[1]?.href).toBe(pages[0]?.href);
  accountSession.cancelSignIn();
  expect(await given).toEqual({ outcome: 'cancelled' });
  // What the browser brings now comes too late.
  await expect(as('ada@example.org')(pages[0] as URL)).rejects.toThrow('fetch failed');
  expect(() => accountSession.enter()).toThrow('This sign-in is over. Start it again.');

  // The cancelled attempt has cleared itself, so this one is not answered with 'busy'.
  browse = as('ada@example.org');
  expect(await accountSession.signIn()).toEqual({ outcome: 'ready' });
});

// Each row holds the end of the title, the reply to the code exchange and the message expected.
// The row without a reply lets the user refuse in the browser, so no code is exchanged.
test.each([
  ['refused by the user', undefined, 'The sign-in was refused in the browser.'],
  [
    'refused by the service',
    json({ success: false, message: 'Your plan has no room for this computer.' }, 403),
    'Your plan has no room for this computer.',
  ],
  [
    'without an account',
    json({ success: true, data: { credentialCode: 'C1', email: ' ' } }),
    'The Orvane account service did not say who signed in. Try again later.',
  ],
  [
    'answered by something else',
    { status: 502, body: '<html>' },
    'The Orvane account service refused the sign-in (502). Try again later.',
  ],
])('a sign-in %s says so in Orvane and in the browser', async (_case, reply, message) => {
  const { accountSession } = await start();
  // Only the exchange is replaced. For other requests `undefined` lets the server answer as usual,
  // so the browser still gets its code.
  cloud.intercept = ({ name }) => (name === 'POST /api/v1/desktop/token' ? reply : undefined);
  // Nobody awaits `browse`, so this promise carries the text of the final page out to the test.
  const { promise: shown, resolve: show } = Promise.withResolvers<string>();
  browse = async (page) => {
    if (!reply) page.searchParams.set('refuse', '1');
    const response = await as('ada@example.org')(page);
    show(await response.text());
    return response;
  };
  await expect(accountSession.signIn()).rejects.toThrow(message);
  // The callback handler rejects the sign-in and also throws, so both places give the same reason.
  expect(await shown).toContain(message);
});
