import { signal } from '@angular/core';

import type { QueuePause, QueuedPrompt, VibePrompt } from '../vibe-chat';

/** Nobody oversees more of them, and their files stay in memory. */
export const MOST_QUEUED = 20;

/** The prompts that wait for the agent, the next one first. */
export class PromptQueue {
  readonly entries = signal<readonly QueuedPrompt[]>([]);
  /** Why they do not run by themselves. */
  readonly paused = signal<QueuePause | null>(null);
  /** How many prompts found no place. */
  readonly rejected = signal(0);
  private lastNumber = 0;

  /** False when there are too many already. */
  add(prompt: VibePrompt): boolean {
    if (this.entries().length >= MOST_QUEUED) {
      this.rejected.update((count) => count + 1);
      return false;
    }
    this.entries.update((entries) => [...entries, this.entryFor(prompt)]);
    return true;
  }

  /** Prompts from an earlier time wait until the user has seen them again. */
  restore(prompts: readonly VibePrompt[]): void {
    if (prompts.length === 0) return;
    const restored = prompts.map((prompt) => this.entryFor(prompt));
    this.entries.update((entries) => [...restored, ...entries]);
    this.paused.set('reopened');
  }

  /** For a prompt that was taken out too early. */
  putBack(prompt: VibePrompt): void {
    this.entries.update((entries) => [this.entryFor(prompt), ...entries]);
  }

  takeFirst(): QueuedPrompt | undefined {
    const [first, ...others] = this.entries();
    if (first) this.entries.set(others);
    return first;
  }

  moveFirst(id: string): void {
    this.entries.update((entries) => [
      ...entries.filter((entry) => entry.id === id),
      ...entries.filter((entry) => entry.id !== id),
    ]);
  }

  remove(id: string): void {
    this.entries.update((entries) => entries.filter((entry) => entry.id !== id));
  }

  change(id: string, { text, attachments }: Pick<VibePrompt, 'text' | 'attachments'>): void {
    this.entries.update((entries) =>
      entries.map((entry) => {
        if (entry.id !== id) return entry;
        // Another text is another prompt for the stored chat.
        const recordId = text === entry.text ? entry.recordId : undefined;
        return { ...entry, text, attachments, recordId };
      }),
    );
  }

  private entryFor(prompt: VibePrompt): QueuedPrompt {
    return { ...prompt, id: `q${++this.lastNumber}`, queuedAt: Date.now() };
  }
}
