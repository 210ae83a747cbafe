/*
 * Runs the work on backups and holds what the page shows of it: the list, the running work, the
 * last failure and the last exported file. Creating, restoring, exporting and importing all go
 * through the same guard with the same busy signal, which is why one blocks the others. Each ends
 * in a message for the page status, and those that change stored data also refresh what this
 * window shows.
 */
import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  BackupExportResult,
  BackupManifest,
  BackupTarget,
  ImportStrategy,
} from '#shared/records/backup';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { AccessibilityService } from '../../../services/accessibility';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LoadedValue } from '../../../services/loaded-value';
import { SettingsStore } from '../../../services/settings-store';
import { ThemeService } from '../../../services/theme/theme';
import { ToastService } from '../../../services/toast';
import { PageStatus } from '../page-status';
import { importOutcome } from './import-outcome';
import { RESTORES, type RestoreChoice } from './restores';

/** What runs now: the id of a backup stands for its restore. */
type Work = '' | 'create' | 'import' | `export-${BackupTarget}` | BackupManifest['id'];

/** The restore points, and what is done with them. One thing at a time, on every tab of the page. */
@Injectable()
export class Backups {
  private readonly ipc = inject(IpcClient);
  private readonly confirms = inject(ConfirmService);
  private readonly status = inject(PageStatus);
  private readonly settings = inject(SettingsStore);
  private readonly themes = inject(ThemeService);
  private readonly accessibility = inject(AccessibilityService);
  private readonly toasts = inject(ToastService);

  private readonly known = new LoadedValue<readonly BackupManifest[]>([]);
  /** Newest first. */
  readonly list = this.known.value;
  readonly loading = this.known.loading;
  readonly loaded = this.known.loaded;
  /** Why the list, the last backup or the last restore failed. */
  readonly error = signal('');
  /**
   * An empty string means idle. Any other value names the running work, so a view can tell which
   * button or backup it belongs to.
   */
  readonly busy = signal<Work>('');
  /** The file that was written last. */
  readonly exported = signal<BackupExportResult | null>(null);

  /**
   * Handles its own failure and does not reject. Callers can await it after their work without a
   * failed reading being taken for a failure of that work.
   */
  async load(): Promise<void> {
    this.error.set('');
    try {
      await this.known.load(() => this.ipc.invoke(IPC.backup.list));
    } catch (error) {
      this.error.set(failureText(error, 'The restore points could not be read.'));
    }
  }

  create(): Promise<void> {
    const tell = (error: unknown) => this.fail(error, 'The backup could not be created.');
    return this.toasts.once([this.busy, 'create'], tell, async () => {
      this.error.set('');
      await this.ipc.invoke(IPC.backup.create);
      // Comes after the request so that the list holds the new backup when the message appears. If
      // only this reading fails, the backup still counts as created and error tells about the
      // list.
      await this.load();
      this.status.tell('Backup created.');
    });
  }

  async restore(backupId: string, type: RestoreChoice): Promise<void> {
    const { title, message, confirmText, done } = RESTORES[type];
    // Asks before the busy state is claimed, so an open dialog does not block other work. A no
    // ends here without any message.
    if (!(await this.confirms.confirm({ title, message, confirmText, danger: true, icon: 'undo' })))
      return;
    const tell = (error: unknown) =>
      this.fail(error, 'The backup could not be staged for restore.');
    await this.toasts.once([this.busy, backupId], tell, async () => {
      this.error.set('');
      await this.ipc.invoke(IPC.backup.restore, { backupId, type });
      // Restored settings are shown at once. The other choices leave the window as it is, and the
      // done text of the choice says what is still to do.
      if (type === 'settings') await this.showSettings();
      this.status.tell(done);
    });
  }

  /**
   * A failure goes to the page status only, not to error, which is kept for the list, backups and
   * restores.
   */
  export(target: BackupTarget): Promise<void> {
    const tell = (error: unknown) =>
      this.status.tell(failureText(error, `Could not export ${target}.`), 'error');
    return this.toasts.once([this.busy, `export-${target}`], tell, async () => {
      // Cleared first, so that a failed export does not leave the file of an earlier one on
      // display as if it were the result.
      this.exported.set(null);
      const file = await this.ipc.invoke(IPC.backup.exportSelected, { target });
      this.exported.set(file);
      this.status.tell(file.summary || `Exported ${target} successfully.`);
    });
  }

  async import(strategy: ImportStrategy): Promise<void> {
    // Checked before the file dialog, so that nobody picks a file in vain. The guard further down
    // is still needed, because other work can start while the dialog is open.
    if (this.busy()) return;
    // Without a dialog, there is no file.
    const choice = await this.ipc.invoke(IPC.backup.selectArchive).catch(() => null);
    const filePath = choice?.filePath;
    // Covers a closed dialog as well as one that failed to open: both end quietly, without a
    // message.
    if (!filePath) return;
    const tell = (error: unknown) =>
      this.status.tell(failureText(error, 'Could not import backup archive.'), 'error');
    await this.toasts.once([this.busy, 'import'], tell, async () => {
      const result = await this.ipc.invoke(IPC.backup.importArchive, { filePath, strategy });
      this.status.tell(...importOutcome(result, strategy));
      // An import can bring settings as well as change the list, so both are read again. This
      // happens inside the guarded work, and a failed reading of either does not turn the import
      // into a failure.
      await Promise.all([this.showSettings(), this.load()]);
    });
  }

  /**
   * Puts the same text in two places: error stays beside the list until the next load, backup or
   * restore clears it, while the status shows it as a message of the page.
   */
  private fail(error: unknown, fallback: string): void {
    this.error.set(failureText(error, fallback));
    this.status.tell(this.error(), 'error');
  }

  /** Nothing else tells this window that its settings are others now. */
  private async showSettings(): Promise<void> {
    // The page shows what the store says of a failure.
    await this.settings.load().catch(() => undefined);
    const stored = this.settings.settings();
    // Without settings in the store there is nothing to apply, and the window keeps its present
    // look.
    if (!stored) return;
    this.themes.applyLocal(stored.theme, stored.themeMode);
    this.themes.applyFont(stored.font, stored.fontSize);
    this.accessibility.apply(stored.accessibility);
  }
}
