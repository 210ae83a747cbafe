import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';

import { ConfirmDialogComponent, type ConfirmOptions } from './confirm-dialog';

/** Asks before something that can't be taken back or needs a second thought. */
@Service()
export class ConfirmService {
  private readonly dialog = inject(Dialog);
  private readonly asked = new Set<string>();

  /**
   * Resolves with whether the user confirmed; Escape and a click outside mean no. Enter does what the
   * user just asked for, losses too: that is the likely answer. Never fails.
   */
  async confirm(options: ConfirmOptions): Promise<boolean> {
    // Both clicks of a double click ask when something has to be loaded first.
    const content = JSON.stringify(options);
    if (this.asked.has(content)) return false;
    this.asked.add(content);
    const question = this.dialog.open<boolean>(ConfirmDialogComponent, {
      data: options,
      ariaLabel: options.title,
      disableClose: false,
      autoFocus: '[cdkFocusInitial]',
    });
    const answer = await firstValueFrom(question.closed, { defaultValue: false });
    this.asked.delete(content);
    return answer === true;
  }
}
