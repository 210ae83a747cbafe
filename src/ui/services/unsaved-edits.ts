import { DestroyRef, Service, type Signal, effect, inject, signal } from '@angular/core';
import type { CanDeactivateFn } from '@angular/router';

import { IPC } from '#shared/channels';

import { ConfirmService } from '../kit/confirm/confirm';
import type { ConfirmOptions } from '../kit/confirm/confirm-dialog';
import { IpcClient } from './ipc-client';

/** A screen on which something can be edited and not yet be stored. */
export interface EditsHolder {
  /** What has such edits, as the user calls it. Nothing while all is stored. */
  readonly unsaved: Signal<string | undefined>;
  /** Whether the edits are still there at an address of the application. */
  readonly keepsAt?: (url: string) => boolean;
  /** What to ask on the way there, where the usual question does not fit. */
  readonly questionAt?: (url: string) => Partial<ConfirmOptions> | undefined;
}

/** Asks before edits are lost: when the user goes to another screen, and when Orvane quits. */
@Service()
export class UnsavedEdits {
  private readonly ipc = inject(IpcClient);
  private readonly confirmService = inject(ConfirmService);
  private readonly holder = signal<EditsHolder | undefined>(undefined);
  private question: Promise<boolean> | undefined;
  /** A page that was loaded anew has nothing of what the one before it said. */
  private told: string | undefined;

  constructor() {
    effect(() => this.tell(this.holder()?.unsaved() ?? ''));
  }

  /** Until the returned function is called. */
  hold(holder: EditsHolder): () => void {
    this.holder.set(holder);
    return () => this.holder.update((now) => (now === holder ? undefined : now));
  }

  /** For a dialog. After it, the screen behind it holds its own edits again. */
  holdInFront(holder: EditsHolder): () => void {
    const behind = this.holder();
    this.holder.set(holder);
    return () => this.holder.update((now) => (now === holder ? behind : now));
  }

  /** Whoever goes on while the question is open gets the same answer. */
  mayGoTo(url: string): boolean | Promise<boolean> {
    const holder = this.holder();
    const what = holder?.unsaved();
    if (what === undefined || holder?.keepsAt?.(url)) return true;
    this.question ??= this.confirmService
      .confirm({
        title: 'Discard unsaved changes?',
        message: `${what} has edits that have not been saved. Leaving will discard them.`,
        confirmText: 'Discard and leave',
        danger: true,
        ...holder?.questionAt?.(url),
      })
      .finally(() => (this.question = undefined));
    return this.question;
  }

  /** Only the main window is asked before a quit. Any other may not say this. */
  private tell(what: string): void {
    if (what === this.told) return;
    this.told = what;
    this.ipc.invoke(IPC.quit.holdEdits, { what }).catch(() => undefined);
  }
}

/** For the constructor of the screen. Its route has `askBeforeLoss` as a guard. */
export function holdEdits(holder: EditsHolder): void {
  inject(DestroyRef).onDestroy(inject(UnsavedEdits).hold(holder));
}

export const askBeforeLoss: CanDeactivateFn<unknown> = (_screen, _route, _now, next) =>
  inject(UnsavedEdits).mayGoTo(next.url);
