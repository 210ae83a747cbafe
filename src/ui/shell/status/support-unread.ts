import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';

import { IpcClient } from '../../services/ipc-client';

/** How many support tickets changed since the user last looked at them. */
@Service()
export class SupportUnreadService {
  private readonly ipc = inject(IpcClient);
  private readonly count = signal(0);

  readonly unread = this.count.asReadonly();

  constructor() {
    this.ipc.on(IPC_EVENTS.supportUnread, (news) => this.apply(news));
    void this.refresh();
  }

  /** Never fails: a number that can't be read counts as 0. */
  async refresh(): Promise<void> {
    this.apply(await this.ipc.invoke(IPC.support.unreadCount).catch(() => undefined));
  }

  async markSeen(): Promise<void> {
    try {
      await this.ipc.invoke(IPC.support.markSeen);
    } finally {
      this.count.set(0);
    }
  }

  private apply(news: unknown): void {
    const { unread } = Object(news);
    this.count.set(typeof unread === 'number' ? unread : 0);
  }
}
