/*
 * Edits the list of items stored inside a catalog field: adding, moving, removing, changing and
 * renaming. Each method reads the current items, writes a new list through the base class, then
 * corrects which place is open and where the focus goes. Places in the list identify the items
 * throughout, so the open place has to follow every move and removal.
 */
import { Component, signal } from '@angular/core';

import { CATALOG_MAX_ITEMS } from '#shared/forms/catalog/catalog-limits';
import type { CatalogItem } from '#shared/forms/catalog/catalog-item';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import type { Change } from '../../../../../services/editing/record-editing';
import { freeKey } from '../../fields/field-edits';
import { focusLater } from '../focus-later';
import { CatalogItemFieldsComponent } from './catalog-item-fields';
import { CatalogPartDirective } from './catalog-part';

/** The items that a catalog field brings itself. */
@Component({
  selector: 'qx-catalog-items',
  imports: [CatalogItemFieldsComponent, IconButtonComponent, IconComponent],
  templateUrl: './catalog-items.html',
  styleUrls: ['./catalog-part.css', './catalog-items.css'],
})
export class CatalogItemsComponent extends CatalogPartDirective {
  private readonly focusLater = focusLater();

  protected readonly bindingHint = '{{ fieldKey }}';
  protected readonly conditionHint = '{{#if fieldKey}}…{{/if}}';
  protected readonly most = CATALOG_MAX_ITEMS;
  /** By its place: what it is stored as can change. */
  protected readonly openItem = signal(-1);

  protected addItem(): void {
    const { items } = this.source();
    // The taken ids go along so that the new one differs. After a removal, `item-3` may still be
    // in use although only two items are left.
    const id = freeKey(
      `item-${items.length + 1}`,
      items.map((item) => item.id),
    );
    const item: CatalogItem = { id, title: `Item ${items.length + 1}`, bodyFormat: 'html' };
    this.updateSource({ items: [...items, item] });
    // The old length is the place of the new item: with two items before, it stands at 2.
    this.openItem.set(items.length);
    this.focus(items.length);
  }

  protected moveItem(index: number, delta: 1 | -1): void {
    const items = [...this.source().items];
    // The inner splice runs first, so the target place counts in the shortened list: moving a in
    // [a, b, c] by 1 leaves [b, c] and inserts at 1, giving [b, a, c]. `index + delta` must lie
    // within the list.
    items.splice(index + delta, 0, ...items.splice(index, 1));
    this.updateSource({ items });
    // Two neighbours trade places, so an open one keeps its editor open wherever it lands.
    this.openItem.update((open) =>
      open === index ? index + delta : open === index + delta ? index : open,
    );
    this.focus(index + delta);
  }

  protected removeItem(index: number): void {
    const { items } = this.source();
    const isDefault = items[index]?.id === this.config().defaultItemId;
    // Both changes go in one edit, so no default is left pointing to a removed item. The key must
    // be present with undefined, or the merge would keep the old default.
    this.updateCatalog({
      source: { ...this.source(), items: items.toSpliced(index, 1) },
      ...(isDefault && { defaultItemId: undefined }),
    });
    this.openItem.update((open) => (open === index ? -1 : open > index ? open - 1 : open));
    // `items` is still the old list, so `length - 2` is the new last place. Removing the last of
    // three focuses place 1; removing the only item gives -1, which no row matches, and the add
    // button gets the focus.
    this.focus(Math.min(index, items.length - 2));
  }

  protected changeItem(index: number, change: Change<CatalogItem>): void {
    this.open.editField(this.field().id, ({ catalog }) => {
      const item = catalog?.source.items?.[index];
      if (item) change(item);
    });
  }

  /** Answers hold the id of an item, so each has one of its own. */
  protected renameItem(index: number, id: string): void {
    const { items } = this.source();
    const before = items[index]?.id;
    // Its own id is left out, or keeping the id would count as a clash with itself.
    const others = items.filter((_, at) => at !== index).map((item) => item.id);
    const next = freeKey(id.trim(), others);
    if (!id.trim() || next === before) return;
    // The default item is stored by id, so it has to take the new id in the same edit.
    this.updateCatalog({
      source: {
        ...this.source(),
        items: items.map((item, at) => (at === index ? { ...item, id: next } : item)),
      },
      ...(before === this.config().defaultItemId && { defaultItemId: next }),
    });
  }

  private focus(index: number): void {
    this.focusLater([`li:nth-child(${index + 1}) .head`, '.add']);
  }
}
