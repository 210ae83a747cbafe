/*
 * Shows either the list of stored prompts or the form, depending on whether `draft` holds
 * something. The list is computed from the store's signals, the search text and the chosen
 * category, so a deletion or a change from another window appears without reloading. The opener's
 * data can put a draft in place during construction, which skips the list at first. Choosing a
 * prompt ends in `close`, which passes it to the opener.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, effect, inject, signal, viewChild } from '@angular/core';

import { ToastService } from '../../../services/toast';
import { ConfirmService } from '../../confirm/confirm';
import { IconComponent } from '../../icon/icon';
import { IconButtonComponent } from '../../icon/icon-button';
import { copyToClipboard } from '../../small/clipboard';
import { SearchFieldComponent } from '../../small/search-field';
import { type PromptDraft, PromptFormComponent } from './prompt-form';
import { DEFAULT_CATEGORY, type SavedPrompt } from './saved-prompt';
import { SavedPromptStore } from './saved-prompt-store';

/**
 * Stands for no category filter. It is put in front of the store's categories and is not one of
 * them.
 */
const ALL = 'All';

/** What the opener may hand over to begin with a new prompt. */
export interface PromptManagerData {
  readonly mode?: 'create';
  readonly initialTitle?: string;
  readonly initialContent?: string;
  readonly initialCategory?: string;
}

/** The library of saved prompts. Closes with the prompt that the user chose, or with null. */
@Component({
  selector: 'qx-prompt-manager-dialog',
  imports: [IconButtonComponent, IconComponent, PromptFormComponent, SearchFieldComponent],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './prompt-manager-dialog.html',
  styleUrl: './prompt-manager-dialog.css',
})
export class PromptManagerDialogComponent {
  private readonly store = inject(SavedPromptStore);
  private readonly toasts = inject(ToastService);
  private readonly confirmService = inject(ConfirmService);
  private readonly dialog = inject<DialogRef<SavedPrompt | null>>(DialogRef);
  private readonly data = inject<PromptManagerData | null>(DIALOG_DATA, { optional: true });

  /**
   * Not required, because the field is absent while the form shows; callers therefore use `?.`.
   */
  private readonly search = viewChild(SearchFieldComponent);
  protected readonly searchQuery = signal('');
  protected readonly selectedCategory = signal(ALL);
  /** In the form; without one the list shows. */
  protected readonly draft = signal<PromptDraft | null>(null);

  protected readonly categoriesWithAll = computed(() => [ALL, ...this.store.categories()]);
  /**
   * An empty query is part of any text, so then only the category decides. ' coding ' is trimmed
   * and finds two built-in prompts by their category. Tags are not searched.
   */
  protected readonly filteredPrompts = computed(() => {
    const query = this.searchQuery().trim().toLowerCase();
    const category = this.selectedCategory();
    return this.store
      .prompts()
      .filter(
        (prompt) =>
          (category === ALL || category === prompt.category) &&
          [prompt.title, prompt.content, prompt.category].some((text) =>
            text.toLowerCase().includes(query),
          ),
      );
  });
  protected readonly isFiltered = computed(
    () => this.searchQuery() !== '' || this.selectedCategory() !== ALL,
  );

  constructor() {
    const { mode, initialTitle, initialContent, initialCategory } = this.data ?? {};
    // Content alone is enough to open the form, while a title or category alone needs the mode
    // 'create'. What the opener left undefined falls back to the defaults of `openCreate`.
    if (mode === 'create' || initialContent) {
      this.openCreate(initialContent, initialTitle, initialCategory);
    }
    // Whenever the list shows, the keys search it.
    effect(() => this.search()?.focus());
  }

  protected openCreate(content = '', title = '', category = DEFAULT_CATEGORY): void {
    // The draft carries no id, which makes the store add a prompt instead of changing one.
    this.draft.set({ content, title, category });
  }

  protected clearFilters(): void {
    this.search()?.clear();
    this.selectedCategory.set(ALL);
  }

  protected async copyPrompt({ title, content }: SavedPrompt): Promise<void> {
    if (await copyToClipboard(content)) {
      this.toasts.success('Copied to Clipboard', `Prompt "${title}" copied.`);
    } else {
      this.toasts.error('Copy Failed', 'Could not access clipboard.');
    }
  }

  protected async deletePrompt({ id, title }: SavedPrompt): Promise<void> {
    // A second click while the same question is open gets false at once, so it deletes nothing.
    const isSure = await this.confirmService.confirm({
      title: `Delete "${title}"?`,
      message: 'This saved prompt will be removed from your library. This cannot be undone.',
      confirmText: 'Delete',
      danger: true,
      icon: 'trash',
    });
    if (!isSure) return;
    await this.toasts.orTell('Prompt Not Deleted', async () => {
      // Throws when the shorter library can't be stored. The steps after it are then skipped, so
      // no success is reported. An id that is already gone is no error.
      this.store.deletePrompt(id);
      // The button that had the focus is gone.
      this.search()?.focus();
      this.toasts.success('Prompt Deleted', `"${title}" was removed.`);
    });
  }

  /**
   * Closing without an argument yields null, by which the opener can tell that nothing was chosen.
   */
  protected close(result: SavedPrompt | null = null): void {
    this.dialog.close(result);
  }
}
