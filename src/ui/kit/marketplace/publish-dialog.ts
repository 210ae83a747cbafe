/*
 * Lets the user send a resource to the marketplace and decides by a lookup whether it goes as a
 * new item or as a new version. The constructor starts the lookup and the loading of categories;
 * until the lookup has answered, publishing stays shut. The fields live in one form signal, from
 * which the computed values tell what is missing. Publishing then takes one of two sending
 * methods, reports the outcome in a toast and closes the dialog only on success.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { MarketplaceCategory, MarketplaceItemType } from '#shared/records/marketplace';

import { removedKeys } from '#shared/redaction/typed-keys';

import { AccountSessionService } from '../../services/account-session';
import { failureText } from '../../services/failure-text';
import { ToastService } from '../../services/toast';
import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { SelectComponent } from '../select/select';
import { MarketplaceService } from './marketplace';

/** A resource of this machine that is to go to the marketplace. */
export interface PublishDialogData {
  readonly type: Exclude<MarketplaceItemType, 'CONNECTOR'>;
  readonly name: string;
  readonly description: string;
  /** The resource and all that it needs, as the marketplace keeps it. */
  readonly payloadJson: string;
  readonly resourceId: string;
}

/**
 * Where the form starts, and what is offered when the last published version can't be read.
 */
const FIRST_VERSION = '1.0.1';

/**
 * Offers a resource to the marketplace: as a new item, or as the next version of the item that it
 * became before. Closes with whether it was sent.
 */
@Component({
  selector: 'app-publish-to-marketplace-dialog',
  imports: [IconButtonComponent, IconComponent, RouterLink, SelectComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './publish-dialog.html',
  styleUrl: './publish-dialog.css',
})
export class PublishToMarketplaceDialogComponent {
  private readonly data = inject<PublishDialogData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<boolean>>(DialogRef);
  private readonly marketplace = inject(MarketplaceService);
  private readonly toasts = inject(ToastService);
  private readonly account = inject(AccountSessionService);

  protected readonly kind = this.data.type.toLowerCase();
  /**
   * The payload does not change while the dialog is open, so the names are worked out once.
   */
  protected readonly keys = removedKeys(this.data.payloadJson).join(', ');
  protected readonly form = signal({
    name: this.data.name || '',
    description: this.data.description || '',
    categoryId: null as string | null,
    version: FIRST_VERSION,
    releaseNotes: '',
    allowFork: true,
    forceUpdate: false,
  });
  private readonly categories = signal<readonly MarketplaceCategory[]>([]);
  protected readonly categoryOptions = computed(() => [
    { value: null, label: 'Select a category...' },
    ...this.categories().map(({ id, name }) => ({ value: id, label: name })),
  ]);
  /** Said before anything is filled in for nothing. */
  protected readonly isGuest = computed(
    () => !this.account.resolving() && !this.account.isAuthenticated(),
  );
  protected readonly publishing = signal(false);
  /** Undefined until it is known whether there is one. */
  private readonly existingItemId = signal<string | null | undefined>(undefined);
  /**
   * Undefined and null both give false here, so an unfinished lookup looks like a new item.
   * Whatever sends must check isReady first.
   */
  protected readonly isRepublish = computed(() => !!this.existingItemId());
  /** Why it is not known. */
  protected readonly lookupFailure = signal('');
  private readonly isReady = computed(
    () => !this.publishing() && this.existingItemId() !== undefined,
  );
  /**
   * A new version carries neither name nor description, so only a new item needs them.
   */
  private readonly lacksText = computed(
    () => !this.isRepublish() && !(this.form().name && this.form().description),
  );
  protected readonly canPublish = computed(() => this.isReady() && !this.lacksText());

  constructor() {
    void this.load();
  }

  /**
   * Can be called again after a failure. Both parts catch their own errors, so one failing neither
   * rejects this nor hides the other's result.
   */
  protected async load(): Promise<void> {
    this.lookupFailure.set('');
    await Promise.all([this.loadCategories(), this.findPublication()]);
  }

  /**
   * Merges into the form, so callers pass only the fields that change.
   */
  protected set(changes: Partial<ReturnType<typeof this.form>>): void {
    this.form.update((form) => ({ ...form, ...changes }));
  }

  protected close(): void {
    this.dialog.close(false);
  }

  protected async publish(): Promise<void> {
    // Stops a second click while the first is being sent, and any click before the lookup has
    // answered. The checks after it say what is missing instead of staying silent.
    if (!this.isReady()) return;
    if (this.lacksText()) {
      this.toasts.error('Name and description are required.');
      return;
    }
    // Spaces alone don't count as a version, since they are trimmed away before sending.
    if (this.isRepublish() && !this.form().version.trim()) {
      this.toasts.error('Give this version a number, e.g. 1.0.1.');
      return;
    }
    this.publishing.set(true);
    try {
      // The toast waits for the marketplace's answer. If sending rejects, neither it nor the
      // closing is reached, and the form keeps what was typed.
      this.toasts.success(await (this.isRepublish() ? this.sendVersion() : this.sendItem()));
      this.dialog.close(true);
    } catch (error) {
      const what = this.isRepublish() ? 'the new version' : 'item';
      this.toasts.error(failureText(error, `Failed to publish ${what}.`));
    } finally {
      // Runs after a failure too, so that the user can try again.
      this.publishing.set(false);
    }
  }

  /**
   * Returns the sentence for the toast and leaves errors to publish, as sendVersion does.
   */
  private async sendItem(): Promise<string> {
    const { name, description, categoryId, allowFork } = this.form();
    const { type, resourceId, payloadJson: productContentJson } = this.data;
    await this.marketplace.submit({
      name,
      description,
      type,
      categoryId,
      price: 0,
      productContentJson,
      resourceId,
      allowFork,
    });
    return 'Item submitted successfully! It will be available after admin approval.';
  }

  private async sendVersion(): Promise<string> {
    const { version, releaseNotes, allowFork, forceUpdate } = this.form();
    const { type, resourceId, payloadJson: productContentJson } = this.data;
    // The toast names the version that the marketplace answers with, not the one in the form.
    const sent = await this.marketplace.republish({
      resourceId,
      type,
      version: version.trim(),
      releaseNotes: releaseNotes || undefined,
      productContentJson,
      allowFork,
      forceUpdate,
    });
    return `Version ${sent.version} submitted for admin review.`;
  }

  private async loadCategories(): Promise<void> {
    try {
      this.categories.set(await this.marketplace.getCategories());
    } catch {
      // Categories are optional: without them the choice stays at null and publishing goes on.
      this.toasts.error('Failed to load categories');
    }
  }

  /** A second item of the same resource could not be taken back: without an answer nothing is sent. */
  private async findPublication(): Promise<void> {
    const { resourceId, type } = this.data;
    try {
      const earlier = await this.marketplace.publicationInfo(resourceId, type);
      // Replaces the starting version with the one after the last published, 1.2.10 after 1.2.9.
      if (earlier) this.set({ version: nextPatchVersion(earlier.lastPublishedVersion) });
      // Null records that the lookup answered and found nothing, which opens the way for a new
      // item.
      this.existingItemId.set(earlier?.itemId ?? null);
    } catch (error) {
      // The item id is left alone here. After a failed first lookup it is still undefined, so
      // isReady stays false and nothing can be sent.
      this.lookupFailure.set(
        failureText(error, `Orvane could not find out whether this ${this.kind} was published.`),
      );
    }
  }
}

/**
 * Splits "1.2.9" into "1.2." and "9" and gives "1.2.10". The pattern is not tied to the end, so
 * "2.0.0-beta" gives "2.0.1"; "next" does not match and gives the first version.
 */
function nextPatchVersion(version: string): string {
  const [, start, patch] = /^(\d+\.\d+\.)(\d+)/.exec(version) ?? [];
  // The patch is still text here, so "0" counts as present and 2.0.0 leads to 2.0.1.
  return start && patch ? `${start}${Number(patch) + 1}` : FIRST_VERSION;
}
