import { signal } from '@angular/core';

import type { VibeMessage } from '#shared/records/chat-coding';

import type { VibeChatMessage, VibePrompt } from '../vibe-chat';
import { parseRunLog } from './run-log';

type Messages = readonly VibeChatMessage[];

/** Work that has just been asked for did not begin a moment later. */
const HEAD_START = 1000;

/** Of a run that has not told anything yet. */
export const WORKING = 'Working…';

/** What the chat shows: prompts, and after each what the agent did. */
export class Conversation {
  readonly messages = signal<Messages>([]);
  private lastId = 0;

  addPrompt({ text, attachments, recordId }: VibePrompt): VibeChatMessage {
    const files = attachments.length > 0 && { attachments };
    return this.add({ role: 'user', text, recordId, ...files });
  }

  /** The agent begins: its work is told in this message. */
  addRun(): VibeChatMessage {
    return this.add({
      role: 'assistant',
      text: WORKING,
      status: 'running',
      collapsed: false,
      startedAt: Date.now() - HEAD_START,
    });
  }

  runningRun(): VibeChatMessage | undefined {
    return this.messages().findLast(({ status }) => status === 'running');
  }

  change(id: number, change: Partial<VibeChatMessage>): void {
    this.messages.update((messages) =>
      messages.map((message) => (message.id === id ? { ...message, ...change } : message)),
    );
  }

  remove(...ids: number[]): void {
    this.messages.update((messages) => messages.filter(({ id }) => !ids.includes(id)));
  }

  /** Closes what is at work. News of an end that nobody saw beginning comes after the last prompt. */
  endRun(end: Pick<VibeChatMessage, 'text' | 'status' | 'events'>): void {
    const last = this.messages().at(-1);
    const run = this.runningRun() ?? (last?.role === 'assistant' ? last : this.addRun());
    this.change(run.id, { ...end, collapsed: true });
  }

  /** Shows the stored chat, and after it what is at work: that is not stored yet. */
  showHistory(records: readonly VibeMessage[]): void {
    const shown = this.messages();
    const start = shown.findIndex(({ status }) => status === 'running');
    const current = start === -1 ? [] : shown.slice(Math.max(0, start - 1));
    const isStored = ({ role, recordId, status }: VibeChatMessage) =>
      role === 'user' ? records.some(({ id }) => id === recordId) : status !== 'running';
    this.messages.set([
      ...records.map((record) => this.fromRecord(record)),
      ...current.filter((message) => !isStored(message)),
    ]);
  }

  /** A run that was asked for elsewhere gets its prompt, from the stored chat. */
  showPromptOf(run: VibeChatMessage, record: VibeMessage): void {
    const messages = this.messages();
    if (messages.some(({ recordId }) => recordId === record.id)) return;
    const place = messages.findIndex(({ id }) => id === run.id);
    if (place !== -1) this.messages.set(messages.toSpliced(place, 0, this.fromRecord(record)));
  }

  private add(message: Omit<VibeChatMessage, 'id'>): VibeChatMessage {
    const added = { id: ++this.lastId, ...message };
    this.messages.update((messages) => [...messages, added]);
    return added;
  }

  private fromRecord({ id: recordId, role, content }: VibeMessage): VibeChatMessage {
    const message = { id: ++this.lastId, role, text: content };
    if (role === 'user') return { ...message, recordId, status: 'done' };
    const events = parseRunLog(content);
    const status = events.at(-1)?.kind === 'error' ? 'error' : 'done';
    return { ...message, events, status, collapsed: true };
  }
}
