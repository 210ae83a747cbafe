import { Dialog } from '@angular/cdk/dialog';
import { Service, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';

import { IPC } from '#shared/channels';
import type { TicketAttachment } from '#shared/records/support-ticket';
import type { Attachment } from '#shared/records/attachment';

import { ConfirmService } from '../../kit/confirm/confirm';
import type { NewTicketData } from '../../screens/support/new-ticket/new-ticket-dialog';
import { AccountSessionService } from '../../services/account-session';
import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { ToastService } from '../../services/toast';
import { ScreenCaptureDialogComponent } from './screen-capture-dialog';
import { newTicketDialog } from './ticket-dialog';

/** Takes a picture of the screen, lets the user cut it, and begins a ticket with it. */
@Service()
export class BugReportService {
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject(Dialog);
  private readonly router = inject(Router);
  private readonly toasts = inject(ToastService);
  private readonly account = inject(AccountSessionService);
  private readonly confirm = inject(ConfirmService);
  private readonly busy = signal(false);

  /** From the click until the ticket is open. */
  readonly isBusy = this.busy.asReadonly();

  async report(): Promise<void> {
    if (this.busy()) return;
    this.busy.set(true);
    try {
      if (!(await this.maySendTickets())) return;
      const image = await this.captureScreen();
      if (!image) return;
      const stored = await this.persist(image);
      const data: NewTicketData = {
        category: 'BUG',
        title: `${this.currentScreenName()} — `,
        attachments: stored ? [stored] : [],
      };
      this.dialog.open(await newTicketDialog(), { data, ariaLabel: 'Report a bug' });
    } finally {
      this.busy.set(false);
    }
  }

  /** What the user wants to show: the whole screen, a part of it, or nothing. */
  async captureScreen(): Promise<Attachment | undefined> {
    let capture: Attachment;
    try {
      capture = await this.ipc.invoke(IPC.assistant.captureScreen);
    } catch (error) {
      this.toasts.show('Screen capture unavailable', failureText(error, ''), 'warning', {
        label: 'Report without a picture',
        path: '/support',
      });
      return undefined;
    }
    const choice = this.dialog.open<Attachment | null>(ScreenCaptureDialogComponent, {
      data: capture,
      ariaLabel: 'Choose screen region',
      hasBackdrop: false,
      disableClose: false,
      panelClass: 'qx-capture-pane',
    });
    return (await firstValueFrom(choice.closed, { defaultValue: undefined })) ?? undefined;
  }

  /** Hands the picture to the main process. Without it, the report goes on. */
  async persist({ name, mimeType, dataBase64 }: Attachment): Promise<TicketAttachment | undefined> {
    try {
      return await this.ipc.invoke(IPC.support.attachCapture, {
        name,
        mimeType: mimeType === 'image/jpeg' ? mimeType : 'image/png',
        dataBase64: dataBase64 ?? '',
      });
    } catch (error) {
      this.toasts.warning('Screenshot not attached', failureText(error, ''));
      return undefined;
    }
  }

  /** The title of the innermost screen that has one. */
  currentScreenName(): string {
    let name = 'Orvane';
    for (
      let route = this.router.routerState.snapshot.root.firstChild;
      route;
      route = route.firstChild
    ) {
      name = route.title?.trim() || name;
    }
    return name;
  }

  /** Tickets belong to an account. Whoever has to sign in first begins again after that. */
  private async maySendTickets(): Promise<boolean> {
    if (this.account.isAuthenticated() || this.account.resolving()) return true;
    const isWilling = await this.confirm.confirm({
      title: 'Sign in to report a bug',
      message:
        'Tickets are raised against your Orvane account so we can reply to you and you can follow the answer.',
      confirmText: 'Sign in',
      icon: 'user',
    });
    return isWilling && (await this.account.signIn()) && !this.account.isRestarting;
  }
}
