/*
 * Holds the edited notification destinations between loading and saving, and is shared by the
 * cards that edit them. Loading sets the drafts and the known state to the same object, and each
 * edit replaces the drafts with a new one. Saving checks the drafts, reads the settings again,
 * merges in what was added meanwhile, and writes the lists whole. It is not provided in the root
 * injector, so a component or test must provide it.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { failureText } from '../../../services/failure-text';
import { SettingsStore } from '../../../services/settings-store';
import { ToastService } from '../../../services/toast';
import {
  type ChannelDrafts,
  type EmailDraft,
  NO_CHANNELS,
  type WebhookDraft,
  draftsOf,
  newEmail,
  newWebhook,
  updateOf,
  withAddedElsewhere,
} from './channel-drafts';
import { checkChannels } from './check-channels';

/** The destinations as the user edits them. Nothing is stored before `save`. */
@Injectable()
export class ChannelEditing {
  private readonly store = inject(SettingsStore);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);

  readonly loading = signal(true);
  readonly saving = signal(false);
  readonly loadError = signal('');
  readonly drafts = signal(NO_CHANNELS);
  /** The last save was refused: what is missing is marked. */
  readonly isRefused = signal(false);
  /** As they were stored when the editing began. */
  private readonly known = signal(NO_CHANNELS);
  /**
   * Compares identity, not content: a letter that is typed and then deleted still counts as a
   * change, because each edit makes a new object.
   */
  readonly isChanged = computed(() => this.drafts() !== this.known());

  async load(): Promise<void> {
    this.loading.set(true);
    this.loadError.set('');
    try {
      await this.store.load();
      this.show(this.stored());
    } catch (error) {
      // The message does more than inform: while it is set, `canSave` refuses, and the drafts keep
      // what they held before. The next `load` clears it.
      this.loadError.set(failureText(error, 'Could not load the notification channels.'));
      this.toasts.error('Notification channels unavailable', this.loadError());
    } finally {
      this.loading.set(false);
    }
  }

  /** An empty list deletes all that is stored: without a successful load there is nothing to save. */
  canSave(): boolean {
    return !this.loading() && !this.saving() && !this.loadError();
  }

  async save(): Promise<void> {
    if (!this.canSave()) return;
    const failure = checkChannels(this.drafts());
    // Set on every attempt that gets this far, so drafts that pass also clear the marks of an
    // earlier refusal.
    this.isRefused.set(failure !== undefined);
    if (failure) {
      this.toasts.error('Channel not saved', failure);
      return;
    }
    await this.toasts.once(this.saving, 'Channels not saved', async () => {
      // The lists are written whole, so the merge needs the present state. If A was known, A was
      // edited, and the settings now hold A and B, then the edited A and B are sent; without this
      // step B would be lost.
      await this.store.load();
      const drafts = withAddedElsewhere(this.drafts(), this.known(), this.stored());
      await this.store.update(updateOf(drafts));
      // Starts afresh from the stored state: typed secrets are blanked again and `isChanged` turns
      // false.
      this.show(this.stored());
      this.toasts.success(
        'Notification channels saved',
        'They are now available in every Notify workflow step.',
      );
    });
  }

  addEmail(): void {
    this.drafts.update((drafts) => ({ ...drafts, emails: [...drafts.emails, newEmail()] }));
  }

  addWebhook(): void {
    this.drafts.update((drafts) => ({ ...drafts, webhooks: [...drafts.webhooks, newWebhook()] }));
  }

  changeEmail(id: string, changes: Partial<EmailDraft>): void {
    this.drafts.update((drafts) => ({ ...drafts, emails: changed(drafts.emails, id, changes) }));
  }

  changeWebhook(id: string, changes: Partial<WebhookDraft>): void {
    this.drafts.update((drafts) => ({
      ...drafts,
      webhooks: changed(drafts.webhooks, id, changes),
    }));
  }

  async remove({ id, name }: EmailDraft | WebhookDraft): Promise<void> {
    const agreed = await this.confirmations.confirm({
      title: 'Remove notification destination?',
      message: `Remove "${name}"? Workflows selecting it must be updated before their next run.`,
      confirmText: 'Remove',
      danger: true,
    });
    if (!agreed) return;
    // The destination may be of either kind, so both lists are filtered by its id. It stays in
    // `known`, which keeps `withAddedElsewhere` from taking it for a new one and bringing it back
    // on saving.
    this.drafts.update(({ emails, webhooks }) => ({
      emails: emails.filter((email) => email.id !== id),
      webhooks: webhooks.filter((webhook) => webhook.id !== id),
    }));
  }

  private stored(): ChannelDrafts {
    const settings = this.store.settings();
    return settings ? draftsOf(settings) : NO_CHANNELS;
  }

  private show(stored: ChannelDrafts): void {
    // Both signals must get the same object, or `isChanged` would be true right after loading.
    this.known.set(stored);
    this.drafts.set(stored);
  }
}

function changed<Item extends { readonly id: string }>(
  items: readonly Item[],
  id: string,
  changes: Partial<Item>,
): readonly Item[] {
  // Items other than the match keep their identity. An unknown id changes no item, yet still
  // yields a new array.
  return items.map((item) => (item.id === id ? { ...item, ...changes } : item));
}
