import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';

import { ConfirmService } from '../../../kit/confirm/confirm';
import type { ConfirmOptions } from '../../../kit/confirm/confirm-dialog';
import { IdeDialogComponent, type Popup } from './ide-dialog';

/** What the panels of a workspace ask for, and what they report. */
@Service()
export class WorkspaceQuestions {
  private readonly dialogs = inject(Dialog);
  private readonly confirmation = inject(ConfirmService);

  confirm(options: ConfirmOptions): Promise<boolean> {
    return this.confirmation.confirm(options);
  }

  /** The text that was given, without blanks around it; nothing when there is none. */
  async prompt(options: Omit<Popup, 'type'>): Promise<string | undefined> {
    return (await this.open({ ...options, type: 'prompt' }))?.trim() || undefined;
  }

  async alert(title: string, message: string): Promise<void> {
    await this.open({ title, message, type: 'alert', confirmText: 'OK' });
  }

  private open(data: Popup): Promise<string | undefined> {
    const dialog = this.dialogs.open<string>(IdeDialogComponent, {
      data,
      ariaLabel: data.title,
      disableClose: false,
      autoFocus: '[cdkFocusInitial]',
    });
    return firstValueFrom(dialog.closed, { defaultValue: undefined });
  }
}
