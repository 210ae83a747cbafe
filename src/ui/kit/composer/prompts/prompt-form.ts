/*
 * Takes a draft in, lets the user edit it and hands the result to the store. Title and text reach
 * `save` as arguments, while the category lives in a signal that starts from the draft and may
 * point to an entry for typing a new one. `save` emits `leave` only once the store has taken the
 * prompt, so a refused or failed save keeps the form open.
 */
import {
  Component,
  type ElementRef,
  afterNextRender,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  viewChild,
} from '@angular/core';

import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { IconComponent } from '../../icon/icon';
import { SelectComponent } from '../../select/select';
import { SavedPromptStore } from './saved-prompt-store';

const NEW_CATEGORY = 'New Category...';

/** What the form begins with. Only a prompt that is stored has an id. */
export interface PromptDraft {
  readonly id?: string;
  readonly title: string;
  readonly content: string;
  readonly category: string;
}

/** Writes a new saved prompt, or changes one. */
@Component({
  selector: 'qx-prompt-form',
  imports: [IconComponent, SelectComponent],
  templateUrl: './prompt-form.html',
  styleUrl: './prompt-form.css',
})
export class PromptFormComponent {
  private readonly store = inject(SavedPromptStore);
  private readonly toasts = inject(ToastService);

  readonly draft = input.required<PromptDraft>();
  /** The prompt is saved, or the user gave up. */
  readonly leave = output();

  private readonly titleField = viewChild.required<ElementRef<HTMLInputElement>>('title');
  protected readonly newCategory = NEW_CATEGORY;
  protected readonly categories = computed(() => [
    ...this.store.categories().map((category) => ({ value: category, label: category })),
    { value: NEW_CATEGORY, label: `+ ${NEW_CATEGORY}` },
  ]);
  protected readonly isListed = computed(() =>
    this.store.categories().includes(this.draft().category),
  );
  /**
   * A draft in 'Mine', which no stored prompt uses yet, selects the new-category entry. The user's
   * pick holds until the draft changes or its category becomes listed or unlisted.
   */
  protected readonly category = linkedSignal<string | null>(() =>
    this.isListed() ? this.draft().category : NEW_CATEGORY,
  );

  constructor() {
    // The field exists only after the first render; reading a required view child in the
    // constructor would throw.
    afterNextRender(() => this.titleField().nativeElement.focus());
  }

  protected save(title: string, content: string, customCategory = ''): void {
    if (!title.trim() || !content.trim()) {
      this.toasts.warning('Incomplete Prompt', 'Please enter both a title and prompt content.');
      return;
    }
    const chosen = this.category() ?? '';
    // A blank typed category is allowed here: the store turns it into 'General'.
    const category = chosen === NEW_CATEGORY ? customCategory : chosen;
    try {
      // Without an id the store adds a prompt, with one it changes that prompt. The toast quotes
      // the returned record because the store trims the texts.
      const saved = this.store.savePrompt({ id: this.draft().id, title, content, category });
      this.toasts.success('Prompt Saved', `"${saved.title}" saved in ${saved.category}.`);
      this.leave.emit();
    } catch (error) {
      this.toasts.error('Prompt Not Saved', failureText(error, ''));
    }
  }
}
