import { Service, inject } from '@angular/core';

import { IPC } from '#shared/channels';

import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';

const LONGEST_NAME = 200;

/** Gives the user the data of a widget as a file for spreadsheets, and says where it lies. */
@Service()
export class DataDownload {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);

  /** `part` says how many records it holds when there are more. */
  async save(name: string, csv: string, part?: string): Promise<void> {
    const file = { name: name.slice(0, LONGEST_NAME), extension: 'csv', content: csv } as const;
    await this.toasts.orTell('Could not save the data', async () => {
      const saved = await this.ipc.invoke(IPC.dashboards.saveFile, file);
      if (!saved) return;
      if (part) this.toasts.warning(`Downloaded the first ${part} records`, saved.path);
      else this.toasts.success('Data downloaded', saved.path);
    });
  }
}
