/*
 * Keeps the state of the last log export and runs the actions offered on its result card. An
 * export replaces the previous file; an action then previews it, shows its folder or copies its
 * path. One action runs at a time, and its outcome is written back only while the same file is
 * still on show.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject, signal } from '@angular/core';

import type { ExportedFile } from '#shared/records/exported-file';

import type { ExportAction } from '../../kit/export/export-result-card';
import { copyToClipboard } from '../../kit/small/clipboard';
import { failureText } from '../../services/failure-text';
import { ToastService } from '../../services/toast';
import type { ExportPreview } from './export-preview-dialog';
import { LogStore } from './log-store';

/** The file that the page exported last, and what the user does with it. */
@Injectable()
export class LogExports {
  private readonly store = inject(LogStore);
  private readonly toasts = inject(ToastService);
  private readonly dialog = inject(Dialog);

  readonly exporting = signal(false);
  readonly exported = signal<ExportedFile | undefined>(undefined);
  readonly exportAction = signal<ExportAction | undefined>(undefined);
  readonly exportActionError = signal('');

  async export(): Promise<void> {
    await this.toasts.once(this.exporting, 'Logs Not Exported', async () => {
      // Clears the old result before the new export starts, so a failure doesn't leave an earlier
      // file on show as if it were the new one.
      this.dismissExport();
      this.exported.set(await this.store.export());
    });
  }

  dismissExport(): void {
    this.exported.set(undefined);
    this.exportAction.set(undefined);
    this.exportActionError.set('');
  }

  async onExportAction(action: ExportAction): Promise<void> {
    const file = this.exported();
    // `exportAction` doubles as the lock: as long as it holds an action, further clicks are
    // ignored.
    if (!file || this.exportAction()) return;
    this.exportAction.set(action);
    this.exportActionError.set('');
    // What fails for a card that is gone concerns nobody any more.
    const isShown = () => this.exported() === file;
    try {
      await this.run(action, file);
    } catch (error) {
      const fallback = 'That file could not be opened. It may have been moved or deleted.';
      if (isShown()) this.exportActionError.set(failureText(error, fallback));
    } finally {
      // If the user dismissed the card and exported again, the signal may belong to an action on
      // the new file. Clearing it here would release that lock too early.
      if (isShown()) this.exportAction.set(undefined);
    }
  }

  private async run(action: ExportAction, file: ExportedFile): Promise<void> {
    if (action === 'preview') await this.openExportPreview(file);
    else if (action === 'reveal') await this.store.openExport(file.path, 'reveal');
    else if (!(await copyToClipboard(file.path))) {
      // Thrown so that a failed copy takes the same way to the card's error text as a failed call
      // to the store.
      throw new Error('The clipboard is not available.');
    }
  }

  /**
   * Is done once the dialog is open, not when it is closed, so the card accepts other actions
   * while the preview is up.
   */
  private async openExportPreview({ fileName, path }: ExportedFile): Promise<void> {
    const { ExportPreviewDialogComponent } = await import('./export-preview-dialog');
    const data: ExportPreview = {
      fileName,
      path,
      load: () => this.store.readExport(path),
      reveal: () => this.store.openExport(path, 'reveal'),
      openExternally: () => this.store.openExport(path, 'open'),
    };
    this.dialog.open(ExportPreviewDialogComponent, {
      ariaLabel: `Preview of ${fileName}`,
      disableClose: false,
      data,
    });
  }
}
