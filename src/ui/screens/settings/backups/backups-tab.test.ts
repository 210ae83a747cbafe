/*
 * Tests the backups tab together with the real Backups service and a fake bridge, from a click to
 * the request and back to the text on the page. A small helper opens the tab and presses buttons
 * by their label, in the page or in the whole document for menus and dialogs. The last table
 * checks the wording of import results on its own, without a page.
 */
import { TestBed } from '@angular/core/testing';

import { DEFAULT_APPEARANCE } from '#shared/appearance';
import type { BackupImportResult, BackupManifest } from '#shared/records/backup';

import { momentText } from '../../../kit/time/moment-text';
import { ThemeService } from '../../../services/theme/theme';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { PageStatus } from '../page-status';
import { Backups } from './backups';
import { BackupsTabComponent } from './backups-tab';
import { importOutcome } from './import-outcome';

let bridge: ReturnType<typeof installFakeBridge>;
/**
 * What the bridge lists as existing backups. It is read on each request, so a test can replace it
 * before opening the tab or before a reload.
 */
let stored: BackupManifest[];
beforeEach(() => {
  bridge = installFakeBridge();
  // The helper is a constant declared further down. That works because this callback runs only
  // after the whole module has been evaluated.
  stored = [backup('backup-1')];
  bridge.answer('backup:list', () => stored);
  bridge.accept('backup:restore');
  TestBed.configureTestingModule({ providers: [windowProviders, Backups, PageStatus] });
});
afterEach(() => bridge.remove());

/**
 * The size is chosen to come out even: 1,536,000 / 1024 is 1,500, the number that the first test
 * expects in the row.
 */
const backup = (id: string): BackupManifest => ({
  manifestVersion: '1.0',
  id,
  createdAt: '2027-01-01T03:00:00.000Z',
  contents: ['database', 'workflows', 'settings', 'logs'],
  sizeBytes: 1_536_000,
  path: `/backups/${id}`,
});

const settle = () => new Promise((resolve) => setTimeout(resolve, 20));

async function open() {
  const fixture = TestBed.createComponent(BackupsTabComponent);
  await settle();
  const page: HTMLElement = fixture.nativeElement;
  return {
    page,
    status: () => TestBed.inject(PageStatus).message(),
    // Matches the whole trimmed text or the aria-label, so "Restore" does not hit "Restore a
    // part". A missing button throws with its label instead of letting a later expectation fail
    // for an unclear reason.
    async press(label: string, within: ParentNode = page) {
      const buttons = [...within.querySelectorAll('button')];
      const button = buttons.find(
        (each) => each.textContent.trim() === label || each.ariaLabel === label,
      );
      if (!button) throw new Error(`There is no button "${label}".`);
      button.click();
      await settle();
    },
  };
}

it('makes the first restore point, and does nothing else meanwhile', async () => {
  stored = [];
  const { page, press, status } = await open();
  let finish = () => {};
  // Keeps the creation pending until the test calls finish, which gives a moment in which the tab
  // is busy.
  bridge.answer('backup:create', () => new Promise<void>((resolve) => (finish = resolve)));
  await press('Create the first one');
  expect(page.textContent).toContain('Creating backup…');
  // Pressed while the backup is still being made. No export request may go out, as only one piece
  // of work runs at a time.
  await press('Export Workflows');
  expect(bridge.payloadsOf('backup:exportSelected')).toEqual([]);

  // Must be set before finish, because the list is read again as soon as the creation has ended.
  stored = [backup('backup-new')];
  finish();
  await settle();
  const created = momentText('2027-01-01T03:00:00.000Z', 'exact');
  expect(page.querySelector('li strong')?.textContent).toBe(created);
  expect(page.querySelector('li')?.textContent).toMatch(
    /1,500 KB - database, workflows, settings, logs - backup-new/,
  );
  expect(status()).toEqual({ text: 'Backup created.', tone: 'success' });
});

it('stages a backup only after a yes, and tells why it could not', async () => {
  const { page, press, status } = await open();
  await press('Restore');
  // The confirmation is outside the element of the tab, so its buttons are looked up in the
  // document.
  await press('Cancel', document);
  expect(bridge.payloadsOf('backup:restore')).toEqual([]);

  await press('Restore');
  await press('Restore and restart later', document);
  expect(bridge.payloadsOf('backup:restore')).toEqual([{ backupId: 'backup-1', type: 'full' }]);
  expect(status()?.text).toBe('Restore staged. Restart Orvane to apply the database restore.');

  bridge.answer('backup:restore', () => {
    throw new Error('The database of this backup is damaged.');
  });
  await press('Restore');
  await press('Restore and restart later', document);
  expect(page.querySelector('[role=alert]')?.textContent).toContain('is damaged');
  expect(status()).toMatchObject({ tone: 'error' });
  // A failed restore shows its reason beside the list and must not take the list away.
  expect(page.querySelectorAll('li')).toHaveLength(1);
});

it('offers only what a backup holds', async () => {
  // With the database alone, only the full restore is left. The partial ones need contents that
  // this backup lacks.
  stored = [{ ...backup('replaced'), contents: ['database'] }];
  const { press } = await open();
  await press('Restore a part');
  const items = [...document.querySelectorAll('[role=menuitem]')];
  expect(items.map((item) => item.textContent.trim())).toEqual(['Restore everything…']);
});

it('shows the settings that a restore or an import has brought', async () => {
  const { press } = await open();
  // It draws an icon, which takes a real browser.
  vi.spyOn(TestBed.inject(ThemeService), 'applyLocal').mockReturnValue();
  // Set after the tab is open, so the large font can only come from the settings being read again
  // after the restore. The import below uses another size, compact, so that it cannot pass on what
  // the restore left behind.
  bridge.answer('settings:get', () => ({ ...DEFAULT_APPEARANCE, fontSize: 'large' }));
  await press('Restore a part');
  await press('Restore only the settings…', document);
  await press('Restore settings', document);
  expect(bridge.payloadsOf('backup:restore')).toEqual([{ backupId: 'backup-1', type: 'settings' }]);
  expect(TestBed.inject(ThemeService).fontSize()).toBe('large');

  bridge.answer('settings:get', () => ({ ...DEFAULT_APPEARANCE, fontSize: 'compact' }));
  bridge.answer('backup:selectArchive', () => ({ filePath: '/a.json' }));
  // The import answers without conflicts or errors. The settings still have to be read again,
  // since the file may have brought some.
  bridge.answer('backup:importArchive', () => ({ importedCount: 3, conflicts: [], errors: [] }));
  await press('More exports and imports');
  await press('Import Bundle, Keep Both', document);
  expect(bridge.payloadsOf('backup:importArchive')).toEqual([
    { filePath: '/a.json', strategy: 'copy' },
  ]);
  expect(TestBed.inject(ThemeService).fontSize()).toBe('compact');
});

// Each row gives the changed part of a result, then the text and tone. Of four conflicts three are
// named and the last becomes "1 more". Errors decide the tone: the row with two problems is an
// error although success stays true in the base result.
it.each<[Partial<BackupImportResult>, string, 'success' | 'error']>([
  [{ importedCount: 3 }, 'Imported 3 items successfully.', 'success'],
  [
    { importedCount: 4, conflicts: ['A', 'B', 'C', 'D'] },
    'Imported 4 items successfully. Replaced "A", "B", "C" and 1 more. What was there is in their histories.',
    'success',
  ],
  [{}, 'Nothing was imported: this file has nothing that is new here.', 'success'],
  [
    { errors: ['Workflow "A": no steps', 'Workflow "B": no steps'] },
    'Imported 0 items. 2 problems, the first: Workflow "A": no steps',
    'error',
  ],
])('tells what came of the import %j', (result, text, tone) => {
  const none = { success: true, importedCount: 0, conflicts: [], errors: [] };
  expect(importOutcome({ ...none, ...result }, 'replace')).toEqual([text, tone]);
});
