/*
 * Collects a new support ticket and sends it through the store. The fields are signals that can be
 * prefilled from the dialog data, and TicketFiles, provided here so that each dialog has its own,
 * holds the attachments. After a successful send the dialog closes; after a failure it shows the
 * reason and keeps what was written.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import {
  type TicketAttachment,
  type TicketCategory,
  ticketReference,
} from '#shared/records/support-ticket';

import { FileIntakeDirective } from '../../../kit/composer/attachments/file-intake';
import { FileIconComponent } from '../../../kit/icon/file-icon';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { SupportStore } from '../support-store';
import { TICKET_KINDS, fileSizeText } from '../ticket-words';
import { TicketFiles } from './ticket-files';

/** What a ticket begins with. */
export interface NewTicketData {
  readonly category?: TicketCategory;
  readonly title?: string;
  readonly attachments?: readonly TicketAttachment[];
}

const BUG_TEXTS = {
  title: 'e.g. Exporting a dashboard does nothing',
  label: 'What happened?',
  description: 'What you did, what you expected, and what happened instead.',
};
const WISH_TEXTS = {
  title: 'e.g. Let me schedule a dashboard export',
  label: 'What would you like?',
  description: 'What you are trying to achieve, and why the current behaviour gets in the way.',
};

/** Writes a new support ticket. */
@Component({
  selector: 'qx-new-support-ticket-dialog',
  imports: [FileIconComponent, FileIntakeDirective, IconButtonComponent, IconComponent],
  providers: [TicketFiles],
  host: { class: 'qx-dialog' },
  templateUrl: './new-ticket-dialog.html',
  styleUrl: './new-ticket-dialog.css',
})
export class NewTicketDialogComponent {
  private readonly dialog = inject(DialogRef);
  private readonly store = inject(SupportStore);
  private readonly toasts = inject(ToastService);
  /**
   * Null when the dialog is opened without data, so each reader below has its own fallback.
   */
  private readonly data = inject<NewTicketData | null>(DIALOG_DATA, { optional: true });
  protected readonly attachments = inject(TicketFiles);

  protected readonly kinds = TICKET_KINDS;
  protected readonly sizeText = fileSizeText;
  protected readonly category = signal<TicketCategory>(this.data?.category ?? 'BUG');
  protected readonly title = signal(this.data?.title ?? '');
  protected readonly description = signal('');
  protected readonly includeDiagnostics = signal(true);
  protected readonly submitting = signal(false);
  protected readonly error = signal('');

  protected readonly texts = computed(() => (this.category() === 'BUG' ? BUG_TEXTS : WISH_TEXTS));
  /**
   * Texts of blanks alone count as empty. Files still being attached block sending too, because
   * their paths are not in the list yet.
   */
  protected readonly canSubmit = computed(
    () =>
      !this.submitting() &&
      !this.attachments.attaching() &&
      this.title().trim() !== '' &&
      this.description().trim() !== '',
  );

  constructor() {
    this.attachments.begin(this.data?.attachments ?? []);
  }

  /** Not while the ticket is on its way: it would be sent, and the user think it was not. */
  protected cancel(): void {
    if (!this.submitting()) this.dialog.close();
  }

  protected async submit(): Promise<void> {
    // The submitting flag is set before the first await, so a second click finds canSubmit false
    // and no second ticket goes out.
    if (!this.canSubmit()) return;
    this.submitting.set(true);
    this.error.set('');
    try {
      // The store also reloads its list here, but load turns its own failures into the store's
      // error signal. A rejection that arrives here therefore comes from creating the ticket, and
      // trying again makes no duplicate of one already confirmed.
      const ticket = await this.store.create({
        title: this.title().trim(),
        category: this.category(),
        description: this.description().trim(),
        includeDiagnostics: this.includeDiagnostics(),
        attachmentPaths: this.attachments.paths(),
      });
      this.toasts.success(
        `Ticket ${ticketReference(ticket.id)} raised`,
        'We reply here — you will see the status change.',
      );
      // Closed directly, since cancel does nothing while submitting is still true; the flag is
      // reset in the finally block.
      this.dialog.close();
    } catch (error) {
      this.error.set(failureText(error, 'The ticket could not be sent. Try again.'));
    } finally {
      this.submitting.set(false);
    }
  }
}
