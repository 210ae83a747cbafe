/*
 * Edits the texts and the thumbnail with which a template is offered, directly in the draft of
 * `OpenTemplate`. Typed texts and an uploaded image take the same way through one setter, the
 * image as a data URL. Nothing is stored here: the changes stay in the draft until the template is
 * saved.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { AppStore } from '../../../../services/app-store';
import { ToastService } from '../../../../services/toast';
import { OpenTemplate } from './open-template';
import type { PresentationTexts } from './template-draft';

/**
 * Measured on the file itself. Base64 makes the text in the draft about a third longer, so 250,000
 * bytes become some 333,000 characters.
 */
const MAX_THUMBNAIL_BYTES = 250_000;

interface TextField {
  /**
   * The key under which the text stands in the presentation of the draft, and the one that `set`
   * writes to.
   */
  readonly name: keyof PresentationTexts;
  readonly label: string;
  readonly placeholder: string;
  readonly maxLength: number;
}

/** How the pickers of forms offer the template. */
@Component({
  selector: 'qx-presentation-section',
  imports: [IconComponent],
  templateUrl: './presentation-section.html',
  styleUrl: './presentation-section.css',
})
export class PresentationSectionComponent {
  protected readonly open = inject(OpenTemplate);
  private readonly store = inject(AppStore);
  private readonly toasts = inject(ToastService);

  protected readonly fields: readonly TextField[] = [
    { name: 'collection', label: 'Collection', placeholder: 'e.g. Letters', maxLength: 120 },
    { name: 'category', label: 'Category', placeholder: 'e.g. Sales', maxLength: 80 },
    { name: 'badge', label: 'Badge', placeholder: 'e.g. New', maxLength: 30 },
    { name: 'tags', label: 'Tags', placeholder: 'offer, sales', maxLength: 820 },
  ];
  protected readonly texts = computed(() => this.open.draft()?.presentation);
  /** The text has the room when a template opens. */
  protected readonly isOpen = linkedSignal({ source: this.open.id, computation: () => false });
  /**
   * Offers the collections of the stored templates. Names are trimmed before the set is built, so
   * `Letters` and `Letters ` count once, and the empty names of templates without a collection are
   * dropped.
   */
  protected readonly knownCollections = computed(() => {
    const names = this.store.templates().map((each) => each.presentation?.collection?.trim() ?? '');
    return [...new Set(names)].filter(Boolean).sort((one, other) => one.localeCompare(other));
  });
  /**
   * A data URL is what `pickThumbnail` writes, so the prefix tells an upload from other text.
   */
  protected readonly isUploaded = computed(() => !!this.texts()?.thumbnail.startsWith('data:'));

  /**
   * Goes through `open.edit`, so it has no effect on a locked template.
   */
  protected set(name: keyof PresentationTexts, text: string): void {
    this.open.edit(({ presentation }) => void (presentation[name] = text));
  }

  protected async pickThumbnail(chooser: HTMLInputElement): Promise<void> {
    const [file] = chooser.files ?? [];
    // The same file can be chosen again.
    chooser.value = '';
    // The chooser was closed without a file.
    if (!file) return;
    // The type is an empty string when the browser does not know the kind of file, and such a file
    // is refused as well.
    if (!file.type.startsWith('image/')) {
      return this.toasts.error('Not an image', 'Choose a PNG, JPEG, SVG or WebP file.');
    }
    if (file.size > MAX_THUMBNAIL_BYTES) {
      return this.toasts.error(
        'Thumbnail too large',
        'Use an image under 250 KB — it is shown small on a card.',
      );
    }
    // Reading ends later, so the visit is noted now; otherwise the image could land in a template
    // that was opened in the meantime.
    const { visit } = this.open.editing;
    const reader = new FileReader();
    reader.onload = () => {
      // `readAsDataURL` yields a string, and `String` only narrows the wider type of `result`.
      if (visit === this.open.editing.visit) this.set('thumbnail', String(reader.result));
    };
    reader.onerror = () => this.toasts.error('The image could not be read', 'Choose it again.');
    reader.readAsDataURL(file);
  }
}
