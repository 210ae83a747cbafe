import { Dialog, type DialogRef } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';

import { type ShellDialogName, shellDialogs } from './slots';

/** Opens the dialogs of the window's frame, at most one of each kind at a time. */
@Service()
export class ShellDialogs {
  private readonly dialog = inject(Dialog);
  private readonly open = new Map<ShellDialogName, DialogRef>();

  has(name: ShellDialogName): boolean {
    return shellDialogs[name].load !== undefined;
  }

  /** Calls `closed` when the dialog that this call opened has closed. */
  async show(name: ShellDialogName, closed?: () => void): Promise<void> {
    const { label, load } = shellDialogs[name];
    if (!load || this.open.has(name)) return;
    const component = await load();
    // Another call may have opened it while its code was loading.
    if (this.open.has(name)) return;
    const dialog = this.dialog.open(component, { ariaLabel: label });
    this.open.set(name, dialog);
    dialog.closed.subscribe(() => {
      this.open.delete(name);
      closed?.();
    });
  }
}
