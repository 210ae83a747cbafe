/*
 * Shows the entries read from an exported log, with a search over them and ways to reach the file
 * itself. The opener hands in the file's name and path along with functions to load and open it,
 * so the dialog doesn't know the log store. Loading starts on construction and fills the signals
 * from which the visible entries and the line about their scope are derived. Each action on the
 * file has its own signal for being busy or done.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import type { LogEntry } from '#shared/log-entry';
import type { LogExportContents } from '#shared/logs/log-query';
import { formatBytes } from '#shared/text/byte-size';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { copyToClipboard } from '../../kit/small/clipboard';
import { LoaderComponent } from '../../kit/small/loader';
import { SearchFieldComponent } from '../../kit/small/search-field';
import { failureText } from '../../services/failure-text';
import { ToastService } from '../../services/toast';
import { LogLineComponent } from './log-line';

/** An export, and what can be done with it. */
export interface ExportPreview {
  readonly fileName: string;
  readonly path: string;
  /**
   * The entries may be fewer than `total`: then they are the first ones of the file.
   */
  load(): Promise<LogExportContents>;
  reveal(): Promise<unknown>;
  openExternally(): Promise<unknown>;
}

/** How long the button shows that it has copied, in milliseconds. */
const CONFIRMATION = 1800;

/** Shows the beginning of an exported log, before the user gives the file to others. */
@Component({
  selector: 'qx-export-preview-dialog',
  imports: [
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
    LogLineComponent,
    SearchFieldComponent,
  ],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './export-preview-dialog.html',
  styleUrl: './export-preview-dialog.css',
})
export class ExportPreviewDialogComponent {
  protected readonly file = inject<ExportPreview>(DIALOG_DATA);
  private readonly dialog = inject(DialogRef);
  private readonly toasts = inject(ToastService);

  protected readonly entries = signal<readonly LogEntry[]>([]);
  protected readonly total = signal(0);
  protected readonly bytes = signal(0);
  protected readonly loading = signal(true);
  protected readonly error = signal('');
  protected readonly search = signal('');
  protected readonly copied = signal(false);
  protected readonly revealing = signal(false);
  protected readonly openingExternally = signal(false);

  /**
   * Searches only the entries that were read, not the whole file. Case and outer spaces don't
   * matter, and a term of nothing but spaces shows everything. An entry without a component can
   * match by its message alone.
   */
  protected readonly visible = computed(() => {
    const term = this.search().trim().toLowerCase();
    if (!term) return this.entries();
    return this.entries().filter(
      ({ message, component }) =>
        message.toLowerCase().includes(term) || component?.toLowerCase().includes(term),
    );
  });
  /**
   * With 500 entries read out of 12000 this gives "First 500 of 12,000 entries" and the size, with
   * separators as the locale has them. If all were read it gives just the count and the size, and
   * for a total of zero the size alone.
   */
  protected readonly scope = computed(() => {
    if (this.loading()) return 'Reading the exported file…';
    const total = this.total();
    const size = formatBytes(this.bytes());
    const read = this.entries().length;
    if (total === 0) return size;
    if (read < total) {
      return `First ${read.toLocaleString()} of ${total.toLocaleString()} entries · ${size}`;
    }
    return `${counted(total, 'entry')} · ${size}`;
  });

  constructor() {
    void this.load();
  }

  /**
   * Can be called again after a failure: it clears the old error first. Entries from an earlier
   * read stay until the new ones arrive.
   */
  protected async load(): Promise<void> {
    this.loading.set(true);
    this.error.set('');
    try {
      const { entries, total, bytes } = await this.file.load();
      this.entries.set(entries);
      this.total.set(total);
      this.bytes.set(bytes);
    } catch (error) {
      this.error.set(failureText(error, 'Could not read this export file.'));
    } finally {
      this.loading.set(false);
    }
  }

  protected async copyPath(): Promise<void> {
    // A refused clipboard comes back as false, so the check mark is shown only for a copy that
    // worked.
    if (!(await copyToClipboard(this.file.path))) {
      this.toasts.error('Path not copied', 'The clipboard is not available.');
      return;
    }
    this.copied.set(true);
    setTimeout(() => this.copied.set(false), CONFIRMATION);
  }

  protected async reveal(): Promise<void> {
    await this.toasts.once(this.revealing, 'Could not open the folder', () => this.file.reveal());
  }

  protected async openExternally(): Promise<void> {
    if (this.openingExternally()) return;
    this.openingExternally.set(true);
    try {
      // Failure is expected on a computer with no app for such files. It is therefore caught here
      // and told as a warning that names two other ways to see the contents.
      await this.file.openExternally();
    } catch (error) {
      const advice =
        'You are already looking at its contents here, and "Show in folder" will take you to it.';
      // The fallback is empty, so the reason may be missing altogether. The `trim` then removes
      // the space that would be left before the advice.
      const reason = failureText(error, '');
      this.toasts.warning('No app is registered for this file type', `${reason} ${advice}`.trim());
    } finally {
      this.openingExternally.set(false);
    }
  }

  protected close(): void {
    this.dialog.close();
  }
}
