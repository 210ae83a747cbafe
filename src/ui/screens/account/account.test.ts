/*
 * Tests the account page as a whole against a fake bridge: who is signed in, the organization,
 * Auto Sync and clearing data. A test sets answers by channel, opens the page, presses controls by
 * their names and then checks the payloads sent, the toasts and the text. Answers that the page
 * reads on loading must be set before it is opened. Answering a channel again replaces its earlier
 * answer, which some tests use to change the state midway.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import type { SyncStatus } from '#shared/channels/sync';
import type { OrganizationContext } from '#shared/records/organization';

import { findControl, shownToasts } from '../../services/window.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import AccountComponent from './account';

const ADA = {
  signedIn: true,
  email: 'ada@example.org',
  displayName: 'Ada Lovelace',
  avatarUrl: null,
  problem: null,
};
const SYNCED: SyncStatus = {
  state: 'synced',
  enabled: true,
  lastSyncedAt: null,
  lastError: null,
  pending: [],
  conflicts: [],
};

let bridge: ReturnType<typeof installFakeBridge>;
beforeEach(() => {
  // A new bridge for each test, so answers and recorded payloads do not carry over. The two
  // answers are defaults that a test may replace before it opens the page.
  bridge = installFakeBridge();
  bridge.answer('session:status', () => ADA);
  bridge.answer('sync:status', () => SYNCED);
  TestBed.configureTestingModule({ providers: [windowProviders, provideRouter([])] });
});
afterEach(() => bridge.remove());

/**
 * Gives pending promises and the rendering that follows them 20 ms of real time to finish.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 20));

async function open() {
  const fixture = TestBed.createComponent(AccountComponent);
  const page: HTMLElement = fixture.nativeElement;
  // Collapses whitespace, so expectations do not depend on line breaks in the templates.
  const text = () => page.textContent.replace(/\s+/g, ' ');
  // Waits until the session has arrived. This works only for someone who is signed in: for a
  // guest, "Not signed in" would stay and the wait would time out, so the guest state is reached
  // through an event after opening.
  await vi.waitFor(() => expect(text()).not.toMatch(/Checking…|Not signed in/));
  await settle();
  return { page, text };
}

async function press(name: string) {
  findControl(name).click();
  await settle();
}

it('follows who is signed in', async () => {
  const { text } = await open();
  expect(text()).toContain('ada@example.org');
  expect(text()).toContain('Not synced yet');
  // Pushed from outside, without any action on the page, which must drop the account and its sync
  // offer by itself.
  bridge.tell('event:session-changed', {
    ...ADA,
    signedIn: false,
    email: null,
    displayName: null,
  });
  await settle();
  expect(text()).toMatch(/Local User ?Not signed in/);
  expect(text()).toContain('Sign in to Orvane to use Auto Sync.');
  expect(text()).toContain('for this guest profile.');
});

// Each row gives the facts, a text that must appear and one that must not. An active status goes
// unmentioned, an unfamiliar one such as FROZEN is shown as it is and read-only, and without an
// organization its web address is absent.
it.each([
  [{ role: 'OWNER', organizationStatus: 'ACTIVE' }, 'signed in as the owner', 'Status:'],
  [{ role: 'GUEST', organizationStatus: 'FROZEN' }, 'Status: FROZEN — read-only', 'the owner'],
  [{ inOrganization: false }, 'ada@example.org', 'Web address'],
])('says what the organization %j means', async (facts, shown, hidden) => {
  // The facts of the row are spread last, so inOrganization: false wins over the default.
  bridge.answer('session:organization', (): Partial<OrganizationContext> => ({
    inOrganization: true,
    organizationName: 'Engines',
    stale: false,
    ...facts,
  }));
  const { text } = await open();
  expect(text()).toContain(shown);
  expect(text()).not.toContain(hidden);
});

describe('Auto Sync', () => {
  it('replaces a copy only after a yes, and tells what then failed', async () => {
    bridge.answer('sync:status', () => ({ ...SYNCED, state: 'conflict', conflicts: ['apps'] }));
    const { text } = await open();
    await press('Keep this device: Apps');
    await press('Cancel');
    // Choosing a side only asks for confirmation; after Cancel nothing may have been sent.
    expect(bridge.payloadsOf('sync:resolveConflict')).toEqual([]);

    bridge.answer('sync:resolveConflict', () => {
      throw new Error('Orvane could not be reached.');
    });
    await press('Use synced copy: Apps');
    await press('Confirm');
    expect(bridge.payloadsOf('sync:resolveConflict')).toEqual([
      { collection: 'apps', keep: 'remote' },
    ]);
    expect(shownToasts()).toEqual(['Could not resolve the conflict: Orvane could not be reached.']);
    // The failed order leaves the conflict standing, so the user can decide again.
    expect(text()).toContain('Needs your decision');
  });

  it('takes one order at a time, and shows what holds', async () => {
    // Does nothing until the channel is called; then it becomes the function that completes the
    // pending answer.
    let finish = () => {};
    bridge.answer(
      'sync:setEnabled',
      () =>
        new Promise((resolve) => {
          finish = () => resolve({ ...SYNCED, state: 'off', enabled: false });
        }),
    );
    const { text } = await open();
    // The first press starts an order that stays unanswered. The second press and "Sync now" fall
    // into that time, so only one payload is sent, and the text keeps the old status until the
    // answer comes.
    await press('Auto Sync');
    await press('Auto Sync');
    await press('Sync now');
    expect(bridge.payloadsOf('sync:setEnabled')).toEqual([{ enabled: false }]);
    expect(bridge.payloadsOf('sync:syncNow')).toEqual([]);
    expect(text()).toContain('Up to date');
    finish();
    await vi.waitFor(() => expect(findControl('Auto Sync')).toHaveProperty('checked', false));
  });

  it('tells of data from another device, not of what was cleared here', async () => {
    await open();
    // The isLocal flag marks a change that began on this device, for which no toast may appear;
    // the same event without it gives one.
    bridge.tell('event:sync-applied', { collection: 'apps', rows: 3, isLocal: true });
    expect(shownToasts()).toEqual([]);
    bridge.tell('event:sync-applied', { collection: 'apps', rows: 3 });
    expect(shownToasts()).toEqual(['Profile updated: Data from another device has been restored.']);
  });
});

describe('clearing data', () => {
  const dialog = () => document.querySelector('qx-clear-data-dialog');

  // Brings the dialog to its confirmation step with two categories chosen: 1,200 tasks and 1 app
  // make the 1,201 items expected below.
  async function review() {
    bridge.answer('userData:summary', () => ({ tasks: 1200, apps: 1 }));
    await open();
    await press('Choose data to clear');
    const rows = [...(dialog()?.querySelectorAll<HTMLElement>('.categories label') ?? [])];
    for (const name of ['Tasks', 'Apps']) {
      rows.find(({ textContent }) => textContent.trim().startsWith(name))?.click();
    }
    await settle();
    expect(dialog()?.textContent).toContain('2 selected · 1,201 items');
    await press('Review 2 selected');
  }

  async function type(word: string) {
    const field = findControl('Type DELETE to confirm');
    // Setting the value from code fires no event, so the input event is dispatched by hand for the
    // page to notice the new text.
    if (field instanceof HTMLInputElement) field.value = word;
    field.dispatchEvent(new Event('input'));
    await settle();
  }

  it('deletes what was chosen, once the word stands there', async () => {
    bridge.answer('userData:clear', () => ({
      cleared: ['apps', 'tasks'],
      removedRows: { apps: 1, tasks: 1200 },
      failures: [],
    }));
    await review();
    // One letter short, so nothing may be sent. The later ' Delete ' passes, which shows that case
    // and surrounding spaces are ignored.
    await type('delet');
    await press('Delete permanently');
    expect(bridge.payloadsOf('userData:clear')).toEqual([]);
    await type(' Delete ');
    await press('Delete permanently');
    expect(bridge.payloadsOf('userData:clear')).toEqual([{ categories: ['tasks', 'apps'] }]);
    // The toast counts what the answer reports as removed, 1 + 1,200 rows, and not what was
    // selected.
    expect(shownToasts()).toEqual(['Orvane data cleared: 1,201 items removed from 2 categories.']);
    expect(dialog()).toBeNull();
  });

  it('stays open with what is left, and can be tried again', async () => {
    bridge.answer('userData:clear', () => ({
      cleared: ['tasks'],
      removedRows: {},
      failures: ['Apps was not fully cleared (app_definitions).'],
    }));
    await review();
    await type('DELETE');
    // Set before the press, because the dialog asks for the counts again after clearing. With 0
    // tasks and 1 app left, it then shows "1 item in total."
    bridge.answer('userData:summary', () => ({ tasks: 0, apps: 1 }));
    await press('Delete permanently');
    expect(dialog()?.textContent).toContain('Apps was not fully cleared (app_definitions).');
    expect(dialog()?.textContent).toContain('1 item in total.');
    await press('Delete permanently');
    // The second press goes through without typing the word again.
    expect(bridge.payloadsOf('userData:clear')).toHaveLength(2);
  });
});
