import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ExportedFile } from '#shared/records/exported-file';

import type { ExportAction } from '../../kit/export/export-result-card';
import { copyToClipboard } from '../../kit/small/clipboard';
import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { ToastService } from '../../services/toast';

/** Writes the support bundle and acts on it, one action at a time. */
@Injectable()
export class SupportBundle {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly state = {
    exporting: signal(false),
    exportError: signal(''),
    exportedBundle: signal<ExportedFile | undefined>(undefined),
    bundleAction: signal<ExportAction | undefined>(undefined),
    bundleActionError: signal(''),
  };

  readonly exporting = this.state.exporting.asReadonly();
  readonly exportError = this.state.exportError.asReadonly();
  readonly exportedBundle = this.state.exportedBundle.asReadonly();
  /** The action on the bundle that is under way. */
  readonly bundleAction = this.state.bundleAction.asReadonly();
  readonly bundleActionError = this.state.bundleActionError.asReadonly();

  async export(): Promise<void> {
    if (this.exporting()) return;
    this.state.exporting.set(true);
    this.dismiss();
    this.state.exportError.set('');
    try {
      this.state.exportedBundle.set(await this.ipc.invoke(IPC.logs.exportSupportBundle));
    } catch (error) {
      const message = failureText(error, 'Could not create the diagnostic report.');
      this.state.exportError.set(message);
      this.toasts.error('Support bundle failed', message);
    } finally {
      this.state.exporting.set(false);
    }
  }

  async act(action: ExportAction): Promise<void> {
    const bundle = this.exportedBundle();
    if (!bundle || this.bundleAction()) return;
    this.state.bundleAction.set(action);
    this.state.bundleActionError.set('');
    const failure = await this.run(action, bundle.path);
    // Another bundle may stand there by now.
    if (this.exportedBundle() !== bundle) return;
    this.state.bundleActionError.set(failure);
    this.state.bundleAction.set(undefined);
  }

  /** Forgets the bundle. Its file stays. */
  dismiss(): void {
    this.state.exportedBundle.set(undefined);
    this.state.bundleAction.set(undefined);
    this.state.bundleActionError.set('');
  }

  /** Answers what went wrong, or an empty text. */
  private async run(action: ExportAction, path: string): Promise<string> {
    if (action === 'copy') {
      return (await copyToClipboard(path)) ? '' : 'The clipboard is not available.';
    }
    try {
      await this.ipc.invoke(IPC.logs.openExport, { path, mode: 'reveal' });
      return '';
    } catch (error) {
      return failureText(error, 'That file could not be opened.');
    }
  }
}
