import { Service, inject } from '@angular/core';

import { IPC } from '#shared/channels';

import { IpcClient } from './ipc-client';
import { ToastService } from './toast';

/** Gives the user what a screen has made, as a file, and says where it lies. */
@Service()
export class FileExports {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);

  async save(fileName: string, text: string): Promise<void> {
    if (this.ipc.isBrowserMode) return download(fileName, text);
    await this.toasts.orTell('Export not saved', async () => {
      const saved = await this.ipc.invoke(IPC.exports.save, { fileName, text });
      if (saved) this.toasts.success('Export saved', saved.path);
    });
  }
}

/** A page in a browser has no other way. */
function download(fileName: string, text: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([text]));
  link.download = fileName;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
