/*
 * Edits one catalog item without holding a copy of it. Each edit leaves as a function that the
 * owner runs on the stored item, while a new id leaves through its own output, because the owner
 * must keep ids distinct and the default item in step. The only state here is whether the last
 * image entered was too long.
 */
import { Component, input, output, signal } from '@angular/core';

import type { CatalogItem } from '#shared/forms/catalog/catalog-item';

import { SelectComponent } from '../../../../../kit/select/select';
import type { Change } from '../../../../../services/editing/record-editing';
import { BODY_FORMATS } from './catalog-choices';
import { SettingLineComponent } from './setting-line';

const LONGEST_IMAGE = 4000;
const LONGEST_TAG = 60;
const MOST_TAGS = 50;

/** One item of a catalog. Its body shows in the preview while it is written. */
@Component({
  selector: 'qx-catalog-item-fields',
  imports: [SelectComponent, SettingLineComponent],
  templateUrl: './catalog-item-fields.html',
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(2, minmax(0, 1fr));
      gap: var(--qx-space-3);
      padding: var(--qx-space-1) var(--qx-space-3) var(--qx-space-3);
    }

    .wide {
      grid-column: 1 / -1;
    }
  `,
})
export class CatalogItemFieldsComponent {
  readonly item = input.required<CatalogItem>();
  readonly changed = output<Change<CatalogItem>>();
  readonly renamed = output<string>();

  protected readonly bodyFormats = BODY_FORMATS;
  protected readonly isImageTooLarge = signal(false);
  protected readonly texts = [
    { key: 'description' as const, label: 'Description', most: 2000 },
    { key: 'category' as const, label: 'Category', most: 120 },
    { key: 'badge' as const, label: 'Badge', most: 60 },
  ];

  /**
   * Only the keys in `values` are overwritten, so two edits in a row do not undo each other.
   */
  protected set(values: Partial<CatalogItem>): void {
    this.changed.emit((item) => void Object.assign(item, values));
  }

  protected setText(key: 'description' | 'category' | 'badge', text: string): void {
    this.set({ [key]: text });
  }

  protected setTags(text: string): void {
    // Trimming comes before cutting, so spaces do not use up the 60 characters. Blanks go before
    // the limit of 50 is applied: 'a, ,b' gives two tags.
    const tags = text
      .split(',')
      .map((tag) => tag.trim().slice(0, LONGEST_TAG))
      .filter(Boolean);
    this.set({ tags: tags.slice(0, MOST_TAGS) });
  }

  /** A picture that is cut off shows nothing. */
  protected setImage(image: string): void {
    // The length counts before trimming: 4000 characters pass, 4001 do not. A refused image leaves
    // the stored one as it was.
    this.isImageTooLarge.set(image.length > LONGEST_IMAGE);
    if (!this.isImageTooLarge()) this.set({ image: image.trim() });
  }
}
