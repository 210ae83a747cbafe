import type { LogEntry } from '#shared/log-entry';

import { terminal } from './terminal';

const CAPACITY = 5000;

/** The newest entries of the log, for the screens that follow it. */
export class LogRingBuffer {
  readonly #entries: LogEntry[] = [];
  readonly #listeners = new Set<(entry: LogEntry) => void>();
  /** Where the oldest entry lies once the buffer is full. */
  #oldest = 0;

  push(entry: LogEntry): void {
    if (this.#entries.length < CAPACITY) {
      this.#entries.push(entry);
    } else {
      this.#entries[this.#oldest] = entry;
      this.#oldest = (this.#oldest + 1) % CAPACITY;
    }
    for (const listener of this.#listeners) {
      try {
        listener(entry);
      } catch (error) {
        terminal.warn('[logger] A listener of the log failed:', error);
      }
    }
  }

  /** A copy, oldest first. */
  all(): LogEntry[] {
    return [...this.#entries.slice(this.#oldest), ...this.#entries.slice(0, this.#oldest)];
  }

  /** Calls the listener with every later entry, so it must do little. Returns its removal. */
  onAppend(listener: (entry: LogEntry) => void): () => void {
    const own = (entry: LogEntry) => listener(entry);
    this.#listeners.add(own);
    return () => void this.#listeners.delete(own);
  }
}

export const logBuffer = new LogRingBuffer();
