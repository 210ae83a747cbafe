import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type { AssistantSession } from '#shared/records/assistant';

import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';

const PAGE_SIZE = 10;
/** What one request can bring. */
const MOST_AT_ONCE = 100;

/** The stored chats, as far as this window has listed them: the pinned first, then the latest. */
@Service()
export class ChatList {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();
  private readonly list = signal<readonly AssistantSession[]>([]);
  private readonly more = signal(false);
  private readonly count = signal(0);
  private readonly isLoading = signal(false);
  private offset = 0;

  readonly chats = this.list.asReadonly();
  readonly hasMore = this.more.asReadonly();
  /** Of all chats, listed or not. */
  readonly total = this.count.asReadonly();
  readonly loading = this.isLoading.asReadonly();

  constructor() {
    // A chat that goes on moves to its new place, and its first question names it.
    this.ipc.on(IPC_EVENTS.assistantMessageStored, () => void this.refresh());
    this.ipc.on(IPC_EVENTS.assistantSessionDeleted, ({ id }) => {
      this.drop(id);
      void this.refresh();
    });
  }

  find(id: string | null): AssistantSession | undefined {
    return this.list().find((chat) => chat.id === id);
  }

  /** As many as are listed already, at least a page. Never fails: what is known stays. */
  async refresh(): Promise<void> {
    const limit = Math.min(MOST_AT_ONCE, Math.max(PAGE_SIZE, this.offset));
    await this.load(limit, 0, ({ sessions }) => {
      this.offset = sessions.length;
      return sessions;
    });
  }

  async loadMore(): Promise<void> {
    if (this.isLoading()) return;
    await this.load(PAGE_SIZE, this.offset, ({ sessions }) => {
      this.offset += sessions.length;
      const known = new Set(this.list().map(({ id }) => id));
      return [...this.list(), ...sessions.filter(({ id }) => !known.has(id))];
    });
  }

  async create(input: InputOf<'assistant:session:create'>): Promise<AssistantSession> {
    const chat = await this.ipc.invoke(IPC.assistant.sessionCreate, input);
    this.list.update((chats) => [chat, ...chats.filter(({ id }) => id !== chat.id)]);
    this.count.update((count) => count + 1);
    return chat;
  }

  /** The list keeps its order until it is loaded again. */
  async change(input: InputOf<'assistant:session:update'>): Promise<void> {
    const changed = await this.ipc.invoke(IPC.assistant.sessionUpdate, input);
    if (!changed) return;
    this.list.update((chats) => chats.map((chat) => (chat.id === changed.id ? changed : chat)));
  }

  async remove(id: string): Promise<void> {
    await this.ipc.invoke(IPC.assistant.sessionDelete, { id });
    this.drop(id);
  }

  private drop(id: string): void {
    if (!this.find(id)) return;
    this.list.update((chats) => chats.filter((chat) => chat.id !== id));
    this.offset = Math.max(0, this.offset - 1);
    this.count.update((count) => count - 1);
  }

  private async load(
    limit: number,
    offset: number,
    take: (page: AnswerOf<'assistant:sessions:list'>) => readonly AssistantSession[],
  ): Promise<void> {
    const isLatest = this.request.begin();
    this.isLoading.set(true);
    try {
      const page = await this.ipc.invoke(IPC.assistant.sessionsList, { limit, offset });
      if (!isLatest()) return;
      this.list.set(take(page));
      this.more.set(page.hasMore);
      this.count.set(page.total);
    } catch {
      // The next message loads them again.
    } finally {
      if (isLatest()) this.isLoading.set(false);
    }
  }
}
