import { Service, signal, untracked, type WritableSignal } from '@angular/core';

import type { PageLink } from '#shared/notification-channels';

import { failureText } from './failure-text';

export type ToastLevel = 'success' | 'error' | 'warning' | 'info';

export interface Toast {
  readonly id: number;
  readonly title: string;
  readonly body: string;
  readonly level: ToastLevel;
  readonly link?: PageLink;
}

/** How the user hears of a failure: the title of a notice with the reason, or a place of its own. */
export type FailureNotice = string | ((error: unknown) => unknown);

const MOST_TOASTS = 5;

/**
 * Short notices in the corner of the window. Each goes by itself: what went wrong or leads somewhere
 * after 9 s, others after 5 s.
 */
@Service()
export class ToastService {
  private readonly shown = signal<readonly Toast[]>([]);
  private readonly timers = new Map<number, ReturnType<typeof setTimeout>>();
  private lastId = 0;

  /** Oldest first. */
  readonly toasts = this.shown.asReadonly();

  show(title: string, body = '', level: ToastLevel = 'info', link?: PageLink): void {
    const toast = { id: ++this.lastId, title, body, level, ...(link && { link }) };
    const { id } = toast;
    this.shown.update((toasts) => [...toasts, toast].slice(-MOST_TOASTS));
    const time = level === 'error' || link ? 9000 : 5000;
    this.timers.set(
      id,
      setTimeout(() => this.dismiss(id), time),
    );
  }

  success(title: string, body?: string): void {
    this.show(title, body, 'success');
  }

  error(title: string, body?: string): void {
    this.show(title, body, 'error');
  }

  warning(title: string, body?: string): void {
    this.show(title, body, 'warning');
  }

  info(title: string, body?: string): void {
    this.show(title, body, 'info');
  }

  /** For what another window may have changed or deleted: the list then shows what is left. */
  andRefresh(title: string, refresh: () => unknown): FailureNotice {
    return (error) => {
      this.tellWhy(title, error);
      void refresh();
    };
  }

  /** Does what the user asked for. When it fails, says why and answers `undefined`; never rejects. */
  async orTell<Result>(
    notice: FailureNotice,
    work: () => Result,
  ): Promise<Awaited<Result> | undefined> {
    try {
      return await work();
    } catch (error) {
      if (typeof notice === 'string') this.tellWhy(notice, error);
      else await notice(error);
      return undefined;
    }
  }

  /**
   * As `orTell`, with the flag up meanwhile. Does nothing while it is up already. A flag that also says
   * what is under way comes with that.
   */
  async once<Result, Value>(
    busy: WritableSignal<boolean> | readonly [flag: WritableSignal<Value>, up: Value],
    notice: FailureNotice,
    work: () => Result,
  ): Promise<Awaited<Result> | undefined> {
    return typeof busy === 'function'
      ? this.withFlag(busy, true, notice, work)
      : this.withFlag(...busy, notice, work);
  }

  private async withFlag<Result, Value>(
    flag: WritableSignal<Value>,
    up: Value,
    notice: FailureNotice,
    work: () => Result,
  ): Promise<Awaited<Result> | undefined> {
    const down = untracked(flag);
    if (down) return undefined;
    flag.set(up);
    try {
      return await this.orTell(notice, work);
    } finally {
      flag.set(down);
    }
  }

  private tellWhy(title: string, error: unknown): void {
    this.error(title, failureText(error, 'Try again.'));
  }

  dismiss(id: number): void {
    this.shown.update((toasts) => toasts.filter((toast) => toast.id !== id));
    clearTimeout(this.timers.get(id));
    this.timers.delete(id);
  }
}
