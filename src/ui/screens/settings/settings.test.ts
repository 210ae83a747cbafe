/*
 * Runs the settings page inside the real router and the providers of the window, with only the
 * bridge behind it faked. The variable `stored` plays the settings on disk: the fake answers read
 * and replace it, so a test can change it behind the page's back or check what arrived. `open`
 * puts the page into the document and returns helpers that act like a user and then wait for the
 * page to settle. The tests compare the payloads sent over the bridge with what the page shows.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { SETTING_FIELDS } from '#shared/settings/app-settings';

import { SETTING_ENTRIES } from '../../kit/command-center/setting-entries';
import { simulatedSettings } from '../../services/browser-simulation/settings';
import {
  SETTING_NAMES,
  UNUSED_SETTINGS,
  settingNamed,
} from '../../services/settings/setting-table';
import { ThemeService } from '../../services/theme/theme';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
// These are loaded on demand, which takes its time on a busy machine.
import './settings';
import './step-defaults/step-defaults-dialog';

/**
 * One pool and no workers, so a worker registered here can only go to 'p1'.
 */
const fleet = {
  canManage: true,
  pools: [{ id: 'p1', name: 'Local execution', maxConcurrency: 3, enabled: true }],
  workers: [],
  activeLeases: [],
  recentLeases: [],
  queuedWithoutCapacity: 0,
  leaseDurationSeconds: 45,
};

describe('the settings page', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Replaced on an update and not changed in place. The answers read the variable when they are
  // called, so a test can assign to it at any time.
  let stored: ReturnType<typeof simulatedSettings>;

  beforeEach(() => {
    localStorage.clear();
    // Filled in only where the DOM of the test has no such method.
    Element.prototype.scrollIntoView ??= () => undefined;
    bridge = installFakeBridge();
    stored = simulatedSettings();
    bridge.answer('settings:get', () => stored);
    // The assignment is also the answer: the page gets the merged settings back, and the next
    // 'settings:get' returns them too.
    bridge.answer('settings:update', (change) => (stored = { ...stored, ...Object(change) }));
    bridge.answer('workerFleet:status', () => fleet);
    for (const list of [
      'audit:list',
      'backup:list',
      'policy:decisions',
      'workflow:list',
      'workflow:runStats',
    ] as const) {
      bridge.answer(list, () => []);
    }
    // The icon of the window is never drawn.
    vi.stubGlobal(
      'Image',
      class {
        decode = () => new Promise(() => undefined);
      },
    );
    TestBed.configureTestingModule({ providers: windowProviders });
  });
  // The bridge and the stubbed Image are global, so they would reach into the next test.
  afterEach(() => {
    bridge.remove();
    vi.unstubAllGlobals();
  });

  async function open(address: string) {
    const harness = await RouterTestingHarness.create(address);
    const page = harness.fixture.nativeElement as HTMLElement;
    // An element outside the document cannot take the focus, and one test looks at
    // document.activeElement.
    document.body.append(page);
    const settle = async () => {
      // The timer lets answers that are already on their way arrive, before Angular is asked
      // whether it is done.
      await new Promise((resolve) => setTimeout(resolve, 20));
      await harness.fixture.whenStable();
    };
    await settle();
    // Looks in the page anew at each call, so it finds rows of a tab opened later and gives null
    // for those not drawn.
    const row = (name: string) => page.querySelector<HTMLElement>(`[data-setting="${name}"]`);
    const button = (text: string) =>
      [...page.querySelectorAll('button')].find(({ textContent }) => textContent.includes(text));
    return {
      page,
      row,
      button,
      settle,
      input: (name: string) => row(name)!.querySelector('input')!,
      tab: () => page.querySelector('[role=tab][aria-selected=true]')?.textContent.trim(),
      status: () => page.querySelector('[data-tone]')?.textContent.trim(),
      async click(element: HTMLElement | null | undefined) {
        element!.click();
        await settle();
      },
      async type(name: string, text: string) {
        const input = row(name)!.querySelector('input')!;
        // Setting a value from code fires no event, so the page learns of it only through the one
        // sent below.
        input.value = text;
        input.dispatchEvent(new Event('input', { bubbles: true }));
        await settle();
      },
    };
  }

  // The last case shows that names of tabs are compared with their case: 'Backups' is unknown and
  // falls back to General.
  it.each([
    ['/settings', 'General'],
    ['/settings?tab=backups', 'Backups'],
    ['/settings?tab=Backups', 'General'],
  ])('opens %s on %s', async (address, tab) => {
    expect((await open(address)).tab()).toBe(tab);
  });

  it('leads to what other screens have taken over', async () => {
    await open('/settings?tab=notifications');
    const router = TestBed.inject(Router);
    await vi.waitFor(() => expect(router.url).toBe('/workflows/notification-channels'));
  });

  it('stores only what was changed, whatever else has changed meanwhile', async () => {
    const { row, click, type, button, input } = await open('/settings');
    // The light switch of the sidebar, and the same settings in another window.
    await TestBed.inject(ThemeService).setMode('light');
    // Changes the disk only; the page still holds the old value. Were it to send all its settings,
    // it would turn telemetry on again.
    stored = { ...stored, telemetryEnabled: false };
    // Choosing a font saves at once. The payload holds the font alone, although the mode was
    // changed just before.
    await click([...row('font')!.querySelectorAll('button')][6]);
    expect(bridge.payloadsOf('settings:update').at(-1)).toEqual({ font: 'raleway' });
    expect(document.body.className).toContain('-light');

    await type('logRetentionDays', '12');
    // A box saves at once too, and takes along what was typed in the same tab. So the number of
    // days goes with it.
    await click(input('confirmBeforeQuit'));
    const both = { logRetentionDays: 12, confirmBeforeQuit: false };
    expect(bridge.payloadsOf('settings:update').at(-1)).toEqual(both);
    await click(button('Save General'));
    // The save before has taken its changes out of the form, so nothing is left to send.
    expect(bridge.payloadsOf('settings:update').at(-1)).toEqual({});
    expect(stored).toMatchObject({ ...both, telemetryEnabled: false, themeMode: 'light' });
  });

  it('shows the real state of a box after a refusal, and keeps what was typed', async () => {
    const { input, click, type, status } = await open('/settings');
    // Takes the place of the answer given in beforeEach, so from here on each update fails.
    bridge.answer('settings:update', () => {
      throw new Error('The disk is full.');
    });
    await type('logRetentionDays', '');
    // The empty number is refused by the form before anything is sent, so the message is about the
    // field and not about the disk.
    await click(input('confirmBeforeQuit'));
    expect(status()).toBe('Log Retention (days): Enter a number of 0 or more.');
    await type('logRetentionDays', '12');
    await click(input('confirmBeforeQuit'));
    expect(status()).toContain('The disk is full.');
    // The click is undone, since a box shows what is stored, while the typed text stays for
    // another try.
    expect(input('confirmBeforeQuit').checked).toBe(true);
    expect(input('logRetentionDays').value).toBe('12');
  });

  it('asks before it loses what was typed', async () => {
    const { type, click, button, settle } = await open('/settings');
    await type('logRetentionDays', '12');
    const router = TestBed.inject(Router);
    // Not awaited, because the navigation hangs until the question is answered.
    const leave = () => void router.navigateByUrl('/support');
    leave();
    // Searched in the whole document, as a dialog may be drawn outside the page.
    const dialog = () => document.querySelector('[role=alertdialog], [role=dialog]');
    await vi.waitFor(() => expect(dialog()?.textContent).toContain('Discard unsaved changes?'));
    const cancel = [...dialog()!.querySelectorAll('button')].find(({ textContent }) =>
      textContent.includes('Cancel'),
    );
    await click(cancel);
    expect(router.url).toBe('/settings');
    // With the change stored, the second attempt to leave must go through without a question.
    await click(button('Save General'));
    leave();
    await vi.waitFor(() => expect(router.url).toBe('/support'));
    await settle();
  });

  it('asks nothing when everything is back at its old value', async () => {
    const { input, click, settle } = await open('/settings?tab=accessibility');
    // Two clicks bring back the old value. The form compares values with the stored ones, so
    // having been touched does not count as a change.
    await click(input('accessibility.contrast'));
    await click(input('accessibility.contrast'));
    const router = TestBed.inject(Router);
    void router.navigateByUrl('/support');
    await vi.waitFor(() => expect(router.url).toBe('/support'));
    await settle();
  });

  it('applies accessibility when it is saved, not before', async () => {
    const { input, click, button, status } = await open('/settings?tab=accessibility');
    await click(input('accessibility.contrast'));
    // Unlike the boxes under General, this one waits for the save button.
    expect(bridge.payloadsOf('settings:update')).toEqual([]);
    await click(button('Save Accessibility'));
    expect(stored.accessibility.contrast).toBe('high');
    expect(document.body.className).toContain('qx-a11y-high-contrast');
    expect(status()).toBe('Accessibility preferences saved and applied.');
  });

  it('moves the workspaces with the next start, unless the folder is refused', async () => {
    const root = { current: '/a', default: '/a', isDefault: true, platform: 'linux' };
    bridge.answer('settings:workspaceRootInfo', () => root);
    bridge.answer('settings:pickWorkspaceRoot', () => ({ path: '/usr', error: 'Not there.' }));
    // Echoes the folder it is given, so the path shown at the end is the one that was picked.
    bridge.answer('settings:setWorkspaceRoot', (folder) => folder);
    const { row, button, click, page } = await open('/settings?tab=security');
    // The root is already the default, so there is nothing to go back to.
    expect(button('Use default')).toBeUndefined();
    await click(button('Change…'));
    expect(row('workspaceRoot')?.textContent).toContain('Not there.');
    // A folder that comes back with an error is shown with its reason and never set.
    expect(bridge.payloadsOf('settings:setWorkspaceRoot')).toEqual([]);
    bridge.answer('settings:pickWorkspaceRoot', () => ({ path: '/b', error: null }));
    await click(button('Change…'));
    expect(page.textContent).toMatch(/will be made in\s+\/b\s+when Orvane has restarted/);
  });

  it('keeps what is typed about a worker while the fleet changes', async () => {
    const { page, settle, button, click } = await open('/settings?tab=workers');
    const name = page.querySelector<HTMLInputElement>('#worker-name')!;
    name.value = 'Night shift';
    name.dispatchEvent(new Event('input'));
    bridge.tell('event:worker-fleet-updated', { at: '' });
    // Leaves time for the page to read the fleet again after the event.
    await new Promise((resolve) => setTimeout(resolve, 300));
    await settle();
    // One reading from opening the page and one from the event. Without the second, the name would
    // prove nothing by staying.
    expect(bridge.payloadsOf('workerFleet:status')).toHaveLength(2);
    expect(name.value).toBe('Night shift');
    bridge.answer('workerFleet:worker-upsert', () => fleet);
    await click(button('Register worker'));
    expect(bridge.payloadsOf('workerFleet:worker-upsert')).toEqual([
      expect.objectContaining({ name: 'Night shift', poolId: 'p1', capabilities: ['general'] }),
    ]);
    // Only a worker that was registered empties the field.
    expect(name.value).toBe('');
  });

  it('has a place for every setting', () => {
    // Nested names are cut at the first dot, so 'accessibility.contrast' counts for
    // 'accessibility'. A new field fails here until it has a row or is listed as unused.
    const known = new Set<string>([
      ...SETTING_NAMES.map((name) => name.replace(/\..*/, '')),
      ...UNUSED_SETTINGS,
    ]);
    expect(Object.keys(SETTING_FIELDS).filter((name) => !known.has(name))).toEqual([]);
  });

  it('leads from the search to every setting on the page, also when it is open', async () => {
    const { row, settle } = await open('/settings');
    const onPage = SETTING_ENTRIES.filter(({ path }) => path.startsWith('/settings'));
    // Collects the paths, so a failure names all entries that lead nowhere and not just the first.
    const missing = [];
    for (const { id, path } of onPage) {
      await TestBed.inject(Router).navigateByUrl(path);
      await settle();
      // The id without its prefix is the name of the row. The focus has to be inside that row, not
      // merely on the page.
      if (!row(id.replace('setting:', ''))?.contains(document.activeElement)) missing.push(path);
    }
    expect(missing).toEqual([]);
  });

  it('opens what many workflows share over them', async () => {
    const { settle } = await open('/settings?tab=toolchains');
    const dialog = () => document.querySelector('cdk-dialog-container');
    // Two steps come first: the redirect to the workflows, then the import of the dialog.
    await vi.waitFor(() => expect(dialog()).not.toBeNull(), 5000);
    await settle();
    // Counted from the table, so a setting added to this place needs no change here.
    const names = SETTING_NAMES.filter((name) => settingNamed(name).at === 'agenticCoding');
    expect(dialog()!.querySelectorAll('[data-setting]')).toHaveLength(names.length);
  });
});
