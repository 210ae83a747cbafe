/*
 * Runs UpdateStore against a fake bridge on which the test plays the main process: it sets what a
 * command answers, sends events, and counts the commands that arrived. The store's signals then
 * tell which of the banner, the ready dialog and the required screen would show. The bridge has to
 * be installed before the store is injected, since the store listens and checks while it is
 * constructed. The last table tests describeUpdateState alone, without a store.
 */
import { TestBed } from '@angular/core/testing';

import type { UpdateState } from '#shared/records/update-state';

import { ToastService } from './toast';
import { describeUpdateState } from './update-description';
import { UpdateStore } from './update-store';
import { installFakeBridge } from './window-bridge.fixture';

const release = {
  version: '2.4.0',
  currentVersion: '2.3.0',
  notes: ['Faster.'],
  downloadUrl: null,
  releaseNotesUrl: null,
};
const available: UpdateState = { status: 'available', required: false, ...release };
const blocked: UpdateState = { status: 'blocked', minimumSupportedVersion: '', ...release };
const ready: UpdateState = { status: 'ready', version: '2.4.0', notes: [] };
const downloading: UpdateState = { status: 'downloading', progress: 37.6, ...release };

describe('UpdateStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;

  beforeEach(() => void (bridge = installFakeBridge()));
  afterEach(() => bridge.remove());

  /** A store whose first check has answered. */
  async function start(state: UpdateState = { status: 'idle' }): Promise<UpdateStore> {
    // Set before the injection, because the constructor already checks. The check() below joins
    // that pending check, so the page sends one command and not two.
    bridge.answer('update:check', () => state);
    const store = TestBed.inject(UpdateStore);
    await store.check();
    return store;
  }

  it('shows a closed banner again when the update moves on', async () => {
    const store = await start(available);
    expect(bridge.payloadsOf('update:check')).toHaveLength(1);
    expect(store.bannerVisible()).toBe(true);
    store.dismissBanner();
    expect(store.bannerVisible()).toBe(false);
    // The closed banner was remembered as "available:2.4.0". The same version now gives
    // "downloading:2.4.0", which no longer matches.
    bridge.tell('event:update-changed', downloading);
    expect(store.bannerVisible()).toBe(true);
    bridge.tell('event:update-changed', ready);
    store.dismissReadyDialog();
    expect(store.readyDialogVisible()).toBe(false);
    // The key "ready:2.4.0" is the same both times. The dialog returns because applyState forgets
    // the closed one when the state enters ready from another status.
    bridge.tell('event:update-changed', downloading);
    bridge.tell('event:update-changed', ready);
    expect(store.readyDialogVisible()).toBe(true);
  });

  it('asks for a required version until the requirement is lifted', async () => {
    const store = await start(blocked);
    // None of these states says anything about a requirement, so the one from blocked stays, and
    // it hides the banner and dialog that downloading and ready would otherwise show.
    for (const state of [downloading, ready, { status: 'checking' }] satisfies UpdateState[]) {
      store.applyState(state);
      expect([store.requiredVersion(), store.requiredNotes()]).toEqual(['2.4.0', ['Faster.']]);
      expect(store.bannerVisible() || store.readyDialogVisible()).toBe(false);
    }
    store.applyState(available);
    expect(store.requiredVisible()).toBe(false);
  });

  it('believes an event rather than an answer that was on its way', async () => {
    const store = await start();
    // Holds the resolver once the command has reached the bridge. Calling it earlier would do
    // nothing and leave the check pending, hence the wait below.
    let answer = (_state: UpdateState): void => undefined;
    bridge.answer('update:check', () => new Promise((resolve) => (answer = resolve)));
    const check = store.check();
    expect(store.check()).toBe(check);
    await vi.waitFor(() => expect(bridge.payloadsOf('update:check')).toHaveLength(2));
    // The event raises the store's count, so the later answer is no longer fresh: the check drops
    // "available" and returns the state it finds.
    bridge.tell('event:update-changed', ready);
    answer(available);
    expect(await check).toEqual(ready);
    expect(store.checking()).toBe(false);
  });

  it.each(['', "Cannot read properties of undefined (reading 'code')"])(
    'has its own words for a check that fails with "%s"',
    async (message) => {
      const store = await start();
      // Rejects at the bridge itself, where answer() would turn the error into a refusal.
      bridge.reply('update:check', () => Promise.reject(new Error(message)));
      expect(await store.check()).toEqual({
        status: 'error',
        message: 'Could not check for updates.',
      });
    },
  );

  it('downloads and installs only what is there', async () => {
    const store = await start();
    await store.download();
    await store.install();
    expect(bridge.payloadsOf('update:download')).toEqual([]);
    expect(bridge.payloadsOf('update:install')).toEqual([]);

    // The requirement outlives the error, so download() checks again, gets blocked, and only then
    // sends its command. Both calls share one pending promise.
    store.applyState(blocked);
    store.applyState({ status: 'error', message: 'Offline.' });
    bridge.answer('update:check', () => blocked);
    bridge.answer('update:download', () => {
      throw new Error('No space.');
    });
    await Promise.all([store.download(), store.download()]);
    expect(bridge.payloadsOf('update:download')).toHaveLength(1);
    expect(store.operationError()).toBe('No space.');
    expect(store.state()).toEqual({ status: 'error', message: 'No space.' });
    const { toasts } = TestBed.inject(ToastService);
    // No toast, as the screen for the required version tells the failure itself.
    expect(toasts()).toEqual([]);

    store.applyState(available);
    // An error that comes as an answer, not as a throw. With the requirement lifted, a toast has
    // to tell it.
    bridge.answer('update:download', () => ({ status: 'error', message: 'Not trusted.' }));
    await store.download();
    expect(toasts()).toMatchObject([{ title: 'Update did not complete', body: 'Not trusted.' }]);
  });

  // Notes come first, then the running version when there are none; 37.6 is shown rounded to 38.
  it.each([
    [available, 'Faster.'],
    [{ ...available, notes: [] }, 'You are on 2.3.0. Download it when convenient.'],
    [downloading, '38% downloaded.'],
  ])('describes %o', (state, detail) => {
    expect(describeUpdateState(state).detail).toBe(detail);
  });
});
