import { Dialog, type DialogRef } from '@angular/cdk/dialog';
import { DestroyRef, Service, inject } from '@angular/core';

import { type ShellDialogName, shellDialogs } from './slots';

/**
 * Opens the dialogs of the window's frame, at most one of each kind at a time. Those that help the
 * user take each other's place, so that nobody finds one of them below the screen they went to.
 */
@Service()
export class ShellDialogs {
  private readonly dialog = inject(Dialog);
  private readonly window = inject(DestroyRef);
  private readonly open = new Map<ShellDialogName, DialogRef>();
  /** The one that the user asked for last, which may still be loading. */
  private lastHelp: ShellDialogName | undefined;

  /** Whether a dialog waits for the user's answer, in the frame or on a screen. */
  isAsking(): boolean {
    const help = this.openHelp();
    return this.dialog.openDialogs.some((dialog) => !help.includes(dialog));
  }

  /** Calls `closed` when the dialog has closed, or when another one was asked for before it opened. */
  async show(name: ShellDialogName, closed?: () => void): Promise<void> {
    const { label, load, asks } = shellDialogs[name];
    if (this.open.has(name)) return;
    if (!asks) this.lastHelp = name;
    const component = await load();
    // Another call may have opened it while its code was loading, or the window has gone.
    if (this.open.has(name) || this.window.destroyed) return;
    if (!asks) {
      if (this.lastHelp !== name) {
        closed?.();
        return;
      }
      for (const other of this.openHelp()) other.close();
    }
    const dialog = this.dialog.open(component, { ariaLabel: label });
    this.open.set(name, dialog);
    dialog.closed.subscribe(() => {
      this.open.delete(name);
      closed?.();
    });
  }

  private openHelp(): DialogRef[] {
    return [...this.open].filter(([name]) => !shellDialogs[name].asks).map(([, dialog]) => dialog);
  }
}
