/*
 * Checks that saves run one by one, and that only the newest request decides what the store shows.
 */
import { TestBed } from '@angular/core/testing';

import { SettingsStore } from './settings-store';
import { installFakeBridge } from './window-bridge.fixture';

describe('SettingsStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: SettingsStore;

  beforeEach(() => {
    bridge = installFakeBridge();
    store = TestBed.inject(SettingsStore);
    bridge.answer('settings:get', () => ({ font: 'inter' }));
  });
  afterEach(() => bridge.remove());

  it('saves one change after the other, and loads only then', async () => {
    // Holds each save open until the test lets it go.
    const saves: (() => void)[] = [];
    bridge.answer('settings:update', (patch) => {
      return new Promise((resolve) => saves.push(() => resolve(patch)));
    });
    const first = store.update({ font: 'sora' });
    const second = store.update({ font: 'manrope' });
    const load = store.load();
    // A save is sent from a promise callback, so it arrives a moment after `update` has returned.
    await vi.waitFor(() => expect(saves).toHaveLength(1));
    saves[0]?.();
    await first;
    // The save worked, but two newer requests have begun since, so its answer is not shown.
    expect(store.settings()).toBeNull();
    await vi.waitFor(() => expect(saves).toHaveLength(2));
    expect(bridge.payloadsOf('settings:get')).toEqual([]);
    expect(store.loading()).toBe(true);
    saves[1]?.();
    await Promise.all([second, load]);
    expect(store.settings()).toEqual({ font: 'inter' });
    expect(store.loading()).toBe(false);
  });

  it('goes on after a save that failed, and says why the latest one did', async () => {
    bridge.answer('settings:update', (patch) => {
      if (Object(patch).fontSize) throw new Error('Too large.');
      return patch;
    });
    const good = store.update({ font: 'sora' });
    // As the newest request, this one sets the error, and the good save before it no longer shows
    // its settings.
    await expect(store.update({ fontSize: 'large' })).rejects.toThrow('Too large.');
    await good;
    expect([store.settings(), store.error()]).toEqual([null, 'Too large.']);
    // Still runs, because the queue swallows the failure of the save before it. Beginning it also
    // clears the old error.
    await store.update({ font: 'manrope' });
    expect([store.settings(), store.error()]).toEqual([{ font: 'manrope' }, '']);
  });
});
