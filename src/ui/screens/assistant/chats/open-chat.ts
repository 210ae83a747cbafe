import { Service, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { AssistantMessage } from '#shared/records/assistant';

import { IpcClient } from '../../../services/ipc-client';
import { LoadedValue } from '../../../services/loaded-value';
import { ToastService } from '../../../services/toast';
import { ChatContext } from '../context/chat-context';
import type { ContextMenuSelection } from '../parts/context-menu/context-menu';
import { ChatTurns } from '../turns/chat-turns';
import { exchangesOf } from '../turns/exchanges';
import { ChatList } from './chat-list';

type Messages = readonly AssistantMessage[];

/** The name of a chat until something is asked in it. */
const NEW_CHAT = 'New Chat';

/** The chat that the page shows. It stays open when the user goes to another page. */
@Service()
export class OpenChat {
  private readonly ipc = inject(IpcClient);
  private readonly list = inject(ChatList);
  private readonly turns = inject(ChatTurns);
  private readonly context = inject(ChatContext);
  private readonly toasts = inject(ToastService);

  private readonly openId = signal<string | null>(null);
  /** Each chat that is opened has its own: a late answer is for one that nobody sees. */
  private readonly stored = signal(new LoadedValue<Messages>([]));

  private starting: Promise<void> | undefined;
  /** The chat that was left before anything was asked in it. */
  private unusedId: string | null = null;
  private readonly begun = signal(false);
  /** Nobody knows before what the page shows first. */
  readonly hasBegun = this.begun.asReadonly();

  /** Null for a chat that begins with the next message. */
  readonly id = this.openId.asReadonly();
  readonly title = computed(() => this.list.find(this.id())?.title ?? '');
  readonly loading = computed(() => this.stored().loading());
  readonly turn = computed(() => this.turns.of(this.id()));
  readonly exchanges = computed(() =>
    exchangesOf({
      messages: this.stored().value(),
      turn: this.turn(),
      asked: this.turns.asked(),
    }),
  );
  readonly isEmpty = computed(
    () => this.hasBegun() && !this.loading() && this.exchanges().length === 0,
  );

  constructor() {
    this.ipc.on(IPC_EVENTS.assistantMessageStored, (message) => {
      if (message.sessionId === this.id()) {
        this.stored().change((messages) => withMessage(messages, message));
      }
    });
    this.ipc.on(IPC_EVENTS.assistantSessionDeleted, ({ id }) => {
      this.turns.forget(id);
      // What is being typed must not go to another chat.
      if (this.id() === id) this.leave();
    });
  }

  /** Opens the first chat of the list, once: from then on the user decides. */
  async begin(): Promise<void> {
    const [first] = this.list.chats();
    if (this.hasBegun()) return;
    if (first && this.id() === null) await this.open(first.id);
    this.begun.set(true);
  }

  /** Never fails: the user is told. */
  async open(id: string): Promise<void> {
    const messages = this.show(id);
    try {
      await messages.load(() => this.ipc.invoke(IPC.assistant.sessionMessages, { sessionId: id }));
      await this.context.ready;
      if (this.stored() === messages) this.restoreContext(id);
    } catch {
      if (this.stored() !== messages) return;
      this.toasts.error(
        'Chat Not Opened',
        'Could not load this conversation. It is still saved — try opening it again.',
      );
    }
  }

  /** What was typed stays. Never fails: the user is told. */
  startNew(): Promise<void> {
    // Two clicks begin one chat.
    this.starting ??= this.showNew().finally(() => (this.starting = undefined));
    return this.starting;
  }

  private async showNew(): Promise<void> {
    // One that nobody has written in is new.
    if (this.id() !== null && !this.isEmpty()) {
      const before = this.stored();
      try {
        const id = (await this.takeUnused()) ?? (await this.createNew());
        if (this.stored() !== before) return;
        this.show(id);
      } catch {
        if (this.stored() !== before) return;
        this.toasts.error(
          'New Chat Not Started',
          'Could not start a new conversation. You are still in the current one.',
        );
        return;
      }
    }
    this.setContext(null);
  }

  private async createNew(): Promise<string> {
    const projectPath = this.context.projectPath();
    return (await this.list.create({ title: NEW_CHAT, projectPath })).id;
  }

  /** Looking around leaves no row of empty chats behind. */
  private async takeUnused(): Promise<string | undefined> {
    const chat = this.list.find(this.unusedId);
    if (chat?.title !== NEW_CHAT || chat.isPinned) return undefined;
    await this.list.change({ id: chat.id, projectPath: this.context.projectPath() });
    await this.list.refresh();
    return this.list.find(chat.id)?.id;
  }

  /** Leaves the chat. The next message begins another. */
  leave(): void {
    this.show(null);
  }

  /** The id of the open chat, which is stored now, if it was not. */
  async ensureStored(): Promise<string> {
    const open = this.id();
    if (open !== null) return open;
    const before = this.stored();
    const selection = this.context.selection();
    const { id } = await this.list.create({
      title: NEW_CHAT,
      projectPath: this.context.projectPath(),
      ...storedContext(selection),
    });
    if (this.stored() === before) this.show(id);
    return id;
  }

  /** The chat remembers what it is about. Other knowledge begins a chat of its own. */
  setContext(selection: ContextMenuSelection | null): void {
    const isOther = selection?.itemId !== this.context.selection()?.itemId;
    this.context.select(selection);
    if (selection?.categoryId === 'rag' && isOther && !this.isEmpty()) this.leave();
    const id = this.id();
    // It can be chosen again: nobody waits for this.
    if (id) this.list.change({ id, ...storedContext(selection) }).catch(() => undefined);
  }

  /** The chat remembers the folder, too. */
  setFolder(projectPath: string | null): void {
    this.context.projectPath.set(projectPath);
    const id = this.id();
    if (id) this.list.change({ id, projectPath }).catch(() => undefined);
  }

  private show(id: string | null): LoadedValue<Messages> {
    const left = this.id();
    if (left !== null && left !== id && this.isEmpty()) this.unusedId = left;
    const messages = new LoadedValue<Messages>([]);
    this.openId.set(id);
    this.stored.set(messages);
    this.context.appPrefill.set(null);
    return messages;
  }

  private restoreContext(id: string): void {
    const chat = this.list.find(id);
    if (!chat) return;
    if (chat.projectPath) this.context.projectPath.set(chat.projectPath);
    const categoryId = chat.contextKind ?? (chat.knowledgeDocumentId ? 'rag' : null);
    const itemId = chat.contextId ?? chat.knowledgeDocumentId;
    const selection = categoryId && itemId ? { categoryId, itemId } : null;
    const isKnown = selection !== null && this.context.knows(selection);
    this.context.select(isKnown ? selection : null);
    const hasRun = this.exchanges().length > 0;
    this.context.appHasRun.set(hasRun);
    this.context.appCollapsed.set(hasRun);
  }
}

const KINDS = { rag: 'rag', workflow: 'workflow', app: 'app' } as const;

const isKind = (id: string): id is keyof typeof KINDS => Object.hasOwn(KINDS, id);

function storedContext(selection: ContextMenuSelection | null) {
  return selection && isKind(selection.categoryId)
    ? { contextKind: KINDS[selection.categoryId], contextId: selection.itemId }
    : { contextKind: null, contextId: null };
}

function withMessage(messages: Messages, message: AssistantMessage): Messages {
  return messages.some(({ id }) => id === message.id)
    ? messages.map((each) => (each.id === message.id ? message : each))
    : [...messages, message];
}
