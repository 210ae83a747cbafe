/*
 * Holds the state of the one template being edited and carries it between the address, the draft
 * and the store. A route change resets that state and opens a new draft or a stored record; edits
 * pass a check of the lock; saving and deleting go through the store and then move the address
 * along. Opening and saving take time, so both note the visit of the editing session first and
 * compare it afterwards, which keeps a late answer away from a template opened meanwhile.
 */
import { Injectable, type OnDestroy, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import type { AppTemplateDefinition } from '#shared/records/app';
import type { MarketplaceSourceLock } from '#shared/records/marketplace';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { MarketplaceService } from '../../../../kit/marketplace/marketplace';
import { AppStore } from '../../../../services/app-store';
import { type Change, RecordEditing } from '../../../../services/editing/record-editing';
import { storeEdits } from '../../../../services/editing/store-edits';
import { failureText } from '../../../../services/failure-text';
import { ToastService } from '../../../../services/toast';
import { type TemplateFormat, formatExampleContent } from './formats';
import { type TemplateDraft, draftOf, inputOf, newDraft, validateDraft } from './template-draft';

const NOT_FOUND = 'It may have been deleted. Your other templates are not affected.';
const LOCKED =
  'This template was installed from the Marketplace with editing disabled by its publisher. Duplicate it to make changes.';

export type DesignMode = 'visual' | 'ai' | 'advanced';

/** The template that the page edits: opens, stores and deletes it. */
@Injectable()
export class OpenTemplate implements OnDestroy {
  private readonly store = inject(AppStore);
  private readonly marketplace = inject(MarketplaceService);
  private readonly router = inject(Router);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);

  readonly editing = new RecordEditing<TemplateDraft>();
  readonly draft = this.editing.value;
  /** The stored template that is edited. Empty while a new one was never saved. */
  readonly id = signal('');
  /** Why the template of this address is not here. */
  readonly failure = signal('');
  /**
   * Null until the marketplace has answered and also after a failed query; both count as not
   * locked.
   */
  readonly sourceLock = signal<MarketplaceSourceLock | null>(null);
  readonly locked = computed(() => this.sourceLock()?.locked === true);
  readonly mode = signal<DesignMode>('visual');

  readonly saving = signal(false);
  /** A copy belongs to the user, whoever published its source. */
  readonly copy = () => this.store.duplicateTemplate(this.id());
  /**
   * Set by `remove`, so that unsaved edits of a deleted template no longer make the page dirty
   * when it navigates away.
   */
  private readonly isDeleted = signal(false);
  readonly dirty = computed(() => !this.isDeleted() && this.editing.dirty());
  /** As it was stored when this page last heard of it. */
  private stored: TemplateDraft | undefined;

  ngOnDestroy(): void {
    this.editing.close();
  }

  /** An address without an id is that of a new template, which may belong to a collection already. */
  async followRouteChange(id = '', collection?: string): Promise<void> {
    // This template is open already, and reopening it would lose unsaved edits. Without a draft,
    // as after a failed load, the same id is tried again.
    if (this.draft() && id === this.id()) return;
    // Everything that belongs to the previous template is cleared before the next one loads, so
    // neither its lock nor its stored state carries over.
    this.editing.close();
    this.id.set(id);
    this.failure.set('');
    this.sourceLock.set(null);
    this.isDeleted.set(false);
    this.stored = undefined;
    // Runs beside the opening and may fail unnoticed: the template can be edited without the
    // forms.
    this.store.loadForms().catch(() => undefined);
    if (id) return this.openStored(id);
    this.editing.open(newDraft(collection));
    // Their collections are offered.
    this.store.loadTemplates().catch(() => undefined);
  }

  edit(change: Change<TemplateDraft>): void {
    // A change to a locked template is dropped silently here, while `save` tells the user about
    // the lock.
    if (!this.locked()) this.editing.edit(change);
  }

  setContent(content: string): void {
    // Changes the draft in place; `void` keeps the assigned string from becoming the result of the
    // callback.
    this.edit((draft) => void (draft.template.content = content));
  }

  /** An example that nobody changed becomes that of the new format. */
  setFormat(format: TemplateFormat): void {
    this.edit(({ template }) => {
      // Has to be compared before `format` is overwritten, because the example belongs to the old
      // format. An untouched text example becomes the JSON one on a switch to json, but a single
      // changed character keeps the content.
      const isExample = template.content === formatExampleContent(template.format);
      if (isExample) template.content = formatExampleContent(format);
      template.format = format;
    });
  }

  async save(): Promise<void> {
    const draft = this.draft();
    // A second call during a running save does nothing, so a new template is not stored twice.
    if (!draft || this.saving()) return;
    if (this.locked()) return this.toasts.error(LOCKED);
    const fault = validateDraft(draft);
    if (fault) return this.toasts.error('Template Not Saved', fault);

    // The user can go on typing or open another template while the save runs. Id, moment and visit
    // are therefore taken before the first wait, and the steps below use these values.
    const id = this.id();
    const moment = this.editing.moment();
    const { visit } = this.editing;
    await this.toasts.once(this.saving, 'Template Not Saved', async () => {
      let storedId = id;
      const stored = await storeEdits<TemplateDraft>(this.editing, this.confirmations, {
        moment,
        known: this.stored,
        // Gives null for a template without an id and for one that the store no longer has.
        read: async () => {
          const record = id ? await this.find(id) : undefined;
          return record ? draftOf(record) : null;
        },
        write: async () => {
          const input = inputOf(draft, this.recordOf(id));
          // Without an id in the input the record returned by the store is the only source of the
          // new one, so it is kept for the address.
          const record = await this.store.upsertTemplate(id ? { ...input, id } : input);
          storedId = record.id;
          return draftOf(record);
        },
      });
      // Without a result there is nothing to announce, and id and address stay as they are.
      if (!stored) return;
      this.toasts.success('Template Saved', `"${stored.name}" has been saved successfully.`);
      // The user hears of the success in either case, but the id and stored state of a template
      // opened meanwhile must not be overwritten.
      if (visit !== this.editing.visit) return;
      this.stored = stored;
      // Comes before the navigation, so that `followRouteChange` finds the draft under the new id
      // and leaves it open. The address of the new template is replaced, so going back does not
      // lead to an empty draft.
      this.id.set(storedId);
      if (storedId !== id) await this.goTo(storedId, true);
    });
  }

  async remove(): Promise<void> {
    const id = this.id();
    if (!id) return;
    // The name as it stands in the draft, even if unsaved; a blank one is shown as `This
    // template`.
    const name = this.draft()?.name.trim();
    const shown = name ? `"${name}"` : 'This template';
    const agreed = await this.confirmations.confirm({
      title: 'Delete template?',
      message: `${shown} will be permanently deleted. This cannot be undone.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    await this.toasts.orTell('Template Not Deleted', async () => {
      await this.store.removeTemplate(id);
      // Comes after the removal, so that a failed one leaves the unsaved edits counted as dirty,
      // and before the navigation, which should find nothing unsaved.
      this.isDeleted.set(true);
      this.toasts.success('Template Deleted', `${shown} was removed.`);
      await this.router.navigateByUrl('/apps/templates');
    });
  }

  /** The stored template, as far as it is known here. */
  recordOf(id: string): AppTemplateDefinition | undefined {
    // Sees only what the store has loaded so far; `find` loads first.
    return this.store.templates().find((template) => template.id === id);
  }

  private async openStored(id: string): Promise<void> {
    const { visit } = this.editing;
    try {
      const record = await this.find(id);
      // Another template may have been opened during the load, and then neither this record nor
      // the message that it is missing belongs on the page.
      if (visit !== this.editing.visit) return;
      if (!record) return this.failure.set(NOT_FOUND);
      this.stored = draftOf(record);
      this.editing.open(this.stored);
      // Without an answer it can be edited. The main process refuses what it must.
      const lock = await this.marketplace.sourceLockInfo(id, 'TEMPLATE').catch(() => null);
      // The draft is open before the lock is known, so the user may have moved on by now; the id
      // tells whether the answer still applies.
      if (this.id() === id) this.sourceLock.set(lock);
    } catch (error) {
      if (visit !== this.editing.visit) return;
      this.failure.set(failureText(error, 'The templates could not be loaded. Try again.'));
    }
  }

  private async find(id: string): Promise<AppTemplateDefinition | undefined> {
    await this.store.loadTemplates();
    return this.recordOf(id);
  }

  private async goTo(id: string, replaceUrl = false): Promise<void> {
    await this.router.navigate(['/apps/templates', id, 'edit'], { replaceUrl });
  }
}
