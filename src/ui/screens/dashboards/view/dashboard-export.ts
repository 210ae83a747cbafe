/*
 * Puts the page into its snapshot look, waits for the charts, measures the page and has the main
 * process write the file. One export runs at a time, guarded by the exporting signal, which the
 * menu also reads to disable its entries.
 */
import { DOCUMENT, Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';

/** How long charts take to draw themselves in their new size. */
const SETTLING_MS = 1200;

/** Saves the open dashboard as it looks, at its full height. */
@Injectable()
export class DashboardExport {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly document = inject(DOCUMENT);

  readonly exporting = signal(false);

  async exportAs(format: 'pdf' | 'png', name: string): Promise<void> {
    if (this.exporting()) return;
    this.exporting.set(true);
    const { activeElement, body, documentElement: page } = this.document;
    if (activeElement instanceof HTMLElement) activeElement.blur();
    body.classList.add('qx-snapshot');
    try {
      await new Promise((resolve) => setTimeout(resolve, SETTLING_MS));
      // Measured only after the wait, since the class may change the size of the page.
      const [width, height] = [page.scrollWidth, page.scrollHeight];
      const saved = await this.ipc.invoke(IPC.dashboards.export, { name, format, width, height });
      // An answer without a file is no error and shows no toast.
      if (saved) this.toasts.success('Dashboard exported', saved.path);
    } catch (error) {
      this.toasts.error('Could not export the dashboard', failureText(error, 'Try again.'));
    } finally {
      // Runs after a failure too; otherwise the page would keep its snapshot look and refuse
      // further exports.
      body.classList.remove('qx-snapshot');
      this.exporting.set(false);
    }
  }
}
