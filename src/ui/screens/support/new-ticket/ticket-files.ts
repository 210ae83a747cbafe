import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import {
  MAX_TICKET_ATTACHMENTS,
  MAX_TICKET_ATTACHMENT_BYTES,
  type TicketAttachment,
} from '#shared/records/support-ticket';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { tooManyFiles } from '../ticket-words';

/** The files that go with a new ticket. The main process keeps them, and says which it can't take. */
@Injectable()
export class TicketFiles {
  private readonly ipc = inject(IpcClient);
  private readonly kept = signal<readonly TicketAttachment[]>([]);
  private readonly refused = signal<readonly string[]>([]);
  private readonly underWay = signal(0);

  readonly files = this.kept.asReadonly();
  /** Why files of the last time were left out, a sentence each. */
  readonly warnings = this.refused.asReadonly();
  /** A ticket that is sent now would go without them. */
  readonly attaching = computed(() => this.underWay() > 0);
  readonly isFull = computed(() => this.files().length >= MAX_TICKET_ATTACHMENTS);
  readonly paths = computed(() => this.files().map(({ path }) => path));

  /** What the ticket begins with. */
  begin(files: readonly TicketAttachment[]): void {
    this.kept.set(files);
  }

  async pick(): Promise<void> {
    if (this.isFull() || this.attaching()) return;
    await this.work(async () => {
      const existing = this.sizes();
      const answer = await this.ipc.invoke(IPC.support.pickAttachments, { existing });
      this.kept.update((files) => [...files, ...answer.files]);
      this.refused.set(answer.rejected);
    }).catch((error: unknown) => {
      this.refused.set([failureText(error, 'The files could not be attached.')]);
    });
  }

  /** Takes what was pasted or dropped, one file after the other. */
  async add(files: readonly File[]): Promise<void> {
    const warnings: string[] = [];
    await this.work(async () => {
      for (const file of files) {
        try {
          await this.addOne(file);
        } catch (error) {
          warnings.push(failureText(error, `${file.name} could not be attached.`));
        }
      }
    });
    this.refused.set(warnings);
  }

  remove(path: string): void {
    this.kept.update((files) => files.filter((file) => file.path !== path));
    this.refused.set([]);
  }

  private async addOne(file: File): Promise<void> {
    const name = file.name || `pasted-${new Date().toISOString().replace(/[:.]/g, '-')}.png`;
    if (this.isFull()) throw new Error(tooManyFiles(name));
    // Before it is read: it could be larger than the memory.
    if (file.size > MAX_TICKET_ATTACHMENT_BYTES) throw new Error(`${name} is larger than 25 MB.`);
    const dataBase64 = await readBase64(file);
    const stored = await this.ipc.invoke(IPC.support.attachCapture, {
      name,
      ...(file.type && { mimeType: file.type }),
      dataBase64,
      existing: this.sizes(),
    });
    this.kept.update((all) => [...all, stored]);
  }

  private readonly sizes = () => this.files().map(({ name, size }) => ({ name, size }));

  private async work(task: () => Promise<void>): Promise<void> {
    this.underWay.update((count) => count + 1);
    try {
      await task();
    } finally {
      this.underWay.update((count) => count - 1);
    }
  }
}

const readBase64 = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''));
    reader.onerror = () => reject(new Error(`${file.name || 'That file'} could not be read.`));
    reader.readAsDataURL(file);
  });
