import { DestroyRef, Injectable, inject, signal } from '@angular/core';

import { failureText } from '../../services/failure-text';

const SUCCESS_SHOWS_MS = 6000;

/** The one line in which the settings page tells what came of the user's last action. */
@Injectable()
export class PageStatus {
  private readonly state = signal<{ text: string; tone: 'success' | 'error' } | null>(null);
  private timer: ReturnType<typeof setTimeout> | undefined;

  readonly message = this.state.asReadonly();

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  /** A failure stays until the next message, or until the user closes it. */
  tell(text: string, tone: 'success' | 'error' = 'success'): void {
    clearTimeout(this.timer);
    this.state.set({ text, tone });
    if (tone === 'success') this.timer = setTimeout(() => this.clear(), SUCCESS_SHOWS_MS);
  }

  /** Tells how the work ended, and answers whether it went well. */
  async follow(work: Promise<unknown>, texts: { done: string; failed: string }): Promise<boolean> {
    try {
      await work;
      this.tell(texts.done);
      return true;
    } catch (error) {
      this.tell(failureText(error, texts.failed), 'error');
      return false;
    }
  }

  clear(): void {
    this.state.set(null);
  }
}
