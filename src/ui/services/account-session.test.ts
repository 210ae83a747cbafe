/*
 * Walks the account session through signing in, signing out, refusal and failure, as the user
 * would meet them. A fake bridge answers the session channels and records their payloads, while a
 * stubbed confirmation notes each question and replies with the current value of agrees. Tests
 * change those answers midway to steer the next step, so the order of their statements matters.
 */
import { TestBed } from '@angular/core/testing';

import type { AccountStatus } from '#shared/channels/session';

import { ConfirmService } from '../kit/confirm/confirm';
import { AccountSessionService, initialsOf } from './account-session';
import { ToastService } from './toast';
import { installFakeBridge } from './window-bridge.fixture';

const GUEST: AccountStatus = {
  signedIn: false,
  email: null,
  displayName: null,
  avatarUrl: null,
  problem: null,
};
const ADA: AccountStatus = {
  ...GUEST,
  signedIn: true,
  email: 'ada@example.org',
  displayName: 'Ada King Lovelace',
};
const TEAM = { inOrganization: true, organizationName: 'Team' };

describe('AccountSessionService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let asked: string[];
  let agrees: boolean;

  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('session:status', () => GUEST);
    bridge.answer('session:organization', () => TEAM);
    bridge.answer('session:signIn', () => ({ outcome: 'ready' }));
    // The title is just the name of the profile to switch to, which lets a test read from asked
    // where the question would lead.
    bridge.answer('session:switchQuestion', (payload) => ({ title: Object(payload).to }));
    bridge.answer('session:enter', () => ADA);
    bridge.answer('session:signOut', () => GUEST);
    bridge.accept('session:cancelSignIn');
    [asked, agrees] = [[], true];
    // push returns the new length, which is above 0, so the question is recorded and the result is
    // whatever agrees holds at that moment.
    const confirm = async ({ title }: { title: string }) => asked.push(title) > 0 && agrees;
    TestBed.configureTestingModule({
      providers: [{ provide: ConfirmService, useValue: { confirm } }],
    });
  });
  afterEach(() => bridge.remove());

  // Waits until the service has resolved its first status, so answers for that status must be set
  // before this call.
  const open = async () => {
    const account = TestBed.inject(AccountSessionService);
    await vi.waitFor(() => expect(account.resolving()).toBe(false));
    return account;
  };
  const toasts = () => TestBed.inject(ToastService).toasts();

  it('signs in and out after a question, and shows an organization only meanwhile', async () => {
    const account = await open();
    expect(account.organization()).toBeNull();
    const signedIn = account.signIn();
    expect(account.signingIn()).toBe(true);
    // A second sign-in during the first answers false at once and adds no question, as the single
    // entry in asked shows.
    expect(await account.signIn()).toBe(false);
    expect(await signedIn).toBe(true);
    expect(asked).toEqual(['account']);
    expect(account.isAuthenticated()).toBe(true);
    expect(account.initials()).toBe('AL');
    expect(account.organization()).toEqual(TEAM);

    agrees = false;
    await account.signOut();
    // The refused question leaves the session untouched: no sign-out is sent.
    expect(bridge.payloadsOf('session:signOut')).toEqual([]);
    agrees = true;
    await account.signOut();
    expect(account.isAuthenticated()).toBe(false);
    expect(account.organization()).toBeNull();
  });

  it('forgets a sign-in that the user does not want to restart for', async () => {
    const account = await open();
    agrees = false;
    expect(await account.signIn()).toBe(false);
    expect(bridge.payloadsOf('session:enter')).toEqual([]);
    // The browser part had already succeeded, so declining the restart has to cancel it. No toast
    // appears, since this was the user's own choice.
    expect(bridge.payloadsOf('session:cancelSignIn')).toHaveLength(1);
    expect(toasts()).toEqual([]);
  });

  it('tells why nobody is signed in, but not that the restart closed the window', async () => {
    const account = await open();
    bridge.answer('session:signIn', () => {
      throw new Error('The sign-in was refused in the browser.');
    });
    expect(await account.signIn()).toBe(false);
    expect(toasts()).toMatchObject([{ body: 'The sign-in was refused in the browser.' }]);

    bridge.answer('session:signIn', () => ({ outcome: 'ready' }));
    bridge.answer('session:enter', () => {
      // The switching event arrives before the error, so the lost connection counts as a
      // successful sign-in. The one toast still there is from the refusal above.
      bridge.tell('event:profile-switching', { profile: 'account', email: 'ada@example.org' });
      throw new Error('The connection closed.');
    });
    expect(await account.signIn()).toBe(true);
    expect(toasts()).toHaveLength(1);
  });

  it('says that the guest is open because the account could not be', async () => {
    bridge.answer('session:status', () => ({ ...GUEST, problem: 'The keyring is locked.' }));
    const account = await open();
    await account.offerRestart();
    expect(asked).toEqual(['Your account could not be opened']);
    expect(bridge.payloadsOf('settings:restartApp')).toHaveLength(1);
  });

  it.each([
    ['Ada King Lovelace', 'AL'],
    ['ada', 'A'],
    ['ada@example.org', 'AO'],
    ['👩‍🚀 Ada', '👩A'],
    ['', ''],
  ])('takes %j for %j', (name, initials) => expect(initialsOf(name)).toBe(initials));
});
