/*
 * Shows one ticket with its conversation and lets the user reply, rate the support and open
 * attachments. The ticket itself is handed in when the dialog opens; the messages and an earlier
 * rating are loaded through SupportStore. Reply and rating both go through work, which shares one
 * busy signal and one error text. Each success is noted in a flag, and the dialog closes with that
 * flag so that the opener knows whether to reload.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import {
  type SupportMessage,
  type SupportTicket,
  TICKET_CATEGORY_LABELS,
  TICKET_STATUS_LABELS,
  ticketReference,
} from '#shared/records/support-ticket';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { MomentPipe } from '../../../kit/time/moment';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { StarRatingComponent } from '../rating/star-rating';
import { SupportStore } from '../support-store';
import { acceptsReplies, attachmentName, isFinished, isPicture, statusTone } from '../ticket-words';

const WORDS = ['Poor', 'Not great', 'Okay', 'Good', 'Excellent'] as const;

/** One ticket: what was said, the answer to it, and how the support was. Closes with whether it changed. */
@Component({
  selector: 'qx-support-ticket-dialog',
  imports: [IconButtonComponent, IconComponent, MomentPipe, StarRatingComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './ticket-dialog.html',
  styleUrl: './ticket-dialog.css',
})
export class TicketDialogComponent {
  private readonly dialog = inject<DialogRef<boolean>>(DialogRef);
  private readonly store = inject(SupportStore);
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  protected readonly ticket = inject<{ readonly ticket: SupportTicket }>(DIALOG_DATA).ticket;
  /**
   * Set only after the store has accepted a reply or a rating, and returned by close.
   */
  private changed = false;

  protected readonly reference = ticketReference(this.ticket.id);
  /**
   * This and the fields below are worked out once from the ticket handed in. Sending a reply does
   * not change them while the dialog is open.
   */
  protected readonly status = TICKET_STATUS_LABELS[this.ticket.status] ?? this.ticket.status;
  protected readonly tone = statusTone(this.ticket.status);
  protected readonly category =
    TICKET_CATEGORY_LABELS[this.ticket.category] ?? this.ticket.category;
  /**
   * Also decides whether load asks for an earlier rating.
   */
  protected readonly rateable = isFinished(this.ticket);
  protected readonly replyOpen = acceptsReplies(this.ticket);
  /**
   * A ticket may come without a list of screenshots, which gives no attachments.
   */
  protected readonly attachments = (this.ticket.screenshots ?? []).map((url) => ({
    url,
    name: attachmentName(url),
    icon: isPicture(url) ? ('image' as const) : ('file' as const),
  }));
  protected readonly words = WORDS;

  protected readonly messages = signal<readonly SupportMessage[]>([]);
  protected readonly loading = signal(true);
  /**
   * Names what is being sent, or null when idle. While it is set, no other reply or rating starts
   * and close does nothing.
   */
  protected readonly working = signal<'reply' | 'rating' | null>(null);
  protected readonly error = signal('');
  protected readonly draft = signal('');
  /**
   * 0 means that no star is chosen yet; rate refuses to send it.
   */
  protected readonly score = signal(0);
  protected readonly comment = signal('');
  /** What the user wrote to an earlier rating. */
  protected readonly said = signal('');
  /** A rating is given once. */
  protected readonly rated = signal(false);
  protected readonly canReply = computed(() => !this.working() && this.draft().trim() !== '');

  constructor() {
    // Not awaited, as a constructor cannot wait; load handles its own failures.
    void this.load();
  }

  /** What is on its way could still fail, and nobody would see it. */
  protected close(): void {
    if (!this.working()) this.dialog.close(this.changed);
  }

  protected async reply(): Promise<void> {
    // Checked here too, so a call that does not come from the button cannot send an empty draft or
    // a second reply.
    if (!this.canReply()) return;
    await this.work('reply', async () => {
      // Everything below waits for the store's answer. If sending fails, the draft stays in the
      // field and the conversation is unchanged.
      const message = await this.store.reply(this.ticket.id, this.draft().trim());
      this.messages.update((messages) => [...messages, message]);
      this.draft.set('');
      this.changed = true;
    });
  }

  protected async rate(): Promise<void> {
    if (this.working() || this.score() === 0) return;
    await this.work('rating', async () => {
      // A comment of nothing but spaces is sent as null.
      await this.store.rate(this.ticket.id, this.score(), this.comment().trim() || null);
      this.rated.set(true);
      this.changed = true;
      this.toasts.success(
        'Thanks for the feedback',
        'It goes straight to the people who worked on this.',
      );
    });
  }

  protected async open(url: string): Promise<void> {
    try {
      // Opening goes through the app's IPC channel, with the ticket's id next to the address. A
      // failure appears in the same error text that sending uses.
      await this.ipc.invoke(IPC.support.openAttachment, { ticketId: this.ticket.id, url });
    } catch (error) {
      this.error.set(failureText(error, 'The file could not be opened.'));
    }
  }

  private async load(): Promise<void> {
    try {
      // The messages are shown before the rating is asked for, so they stay visible if that second
      // request fails.
      this.messages.set(await this.store.messages(this.ticket.id));
      const rating = this.rateable ? await this.store.rating(this.ticket.id) : null;
      // Without an earlier score the stars stay at 0 and the rating stays open. The finally block
      // still ends the loading state.
      if (!rating?.score) return;
      this.score.set(rating.score);
      this.said.set(rating.comment ?? '');
      this.rated.set(true);
    } catch (error) {
      this.error.set(failureText(error, 'The conversation could not be loaded.'));
    } finally {
      this.loading.set(false);
    }
  }

  private async work(kind: 'reply' | 'rating', task: () => Promise<void>): Promise<void> {
    const tell = (error: unknown) =>
      this.error.set(failureText(error, 'That could not be sent. Try again.'));
    // The busy signal goes along with the kind of work, so the reply and the rating share one
    // lock. The old error is cleared as the task begins.
    await this.toasts.once([this.working, kind], tell, async () => {
      this.error.set('');
      await task();
    });
  }
}
