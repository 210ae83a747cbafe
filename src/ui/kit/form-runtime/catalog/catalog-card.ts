/*
 * Draws one catalog item as a card with its picture, check mark, title, badge, description,
 * category and price. It keeps no state of its own and emits nothing, so whatever surrounds it has
 * to handle the pick and pass `selected` back in. Picture addresses go through Thumbnails, and the
 * image icon stands in until a picture is there.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { CatalogItem } from '#shared/forms/catalog/catalog-item';

import { IconComponent } from '../../icon/icon';
import { Thumbnails } from './thumbnails';

/** An item of a catalog, as the content of the button that picks it. */
@Component({
  selector: 'qx-catalog-card',
  imports: [IconComponent],
  host: { '[class.selected]': 'selected()' },
  template: `
    @let card = item();
    @if (hasPicture()) {
      <span class="picture">
        @if (picture()) {
          <img alt="" decoding="async" [src]="picture()" />
        } @else {
          <qx-icon name="image" [size]="20" />
        }
      </span>
    }
    @if (selected()) {
      <span class="mark"><qx-icon name="check" [size]="13" /></span>
    }
    <span class="text">
      <span class="title">
        <strong>{{ card.title }}</strong>
        @if (card.badge) {
          <span class="qx-badge">{{ card.badge }}</span>
        }
      </span>
      @if (card.description) {
        <span class="about">{{ card.description }}</span>
      }
      <span class="foot">
        <span class="qx-hint">{{ card.category }}</span>
        <span class="price">{{ priceLabel() }}</span>
      </span>
      <span class="pick" aria-hidden="true">{{ selected() ? 'Chosen' : selectLabel() }}</span>
    </span>
  `,
  styleUrl: './catalog-card.css',
})
export class CatalogCardComponent {
  private readonly thumbnails = inject(Thumbnails);

  readonly item = input.required<CatalogItem>();
  readonly selected = input(false);
  readonly selectLabel = input('Use this');
  /** A catalog without any picture needs no room for them. */
  readonly hasPicture = input(true);

  protected readonly picture = computed(() => this.thumbnails.pictureAt(this.item().image));
  /**
   * An item without a price gets an empty label, while a price of 0 still reads "0". The trim
   * drops the space left over when there is no currency: in an English locale, 1200 with "EUR"
   * gives "1,200 EUR", and without a currency "1,200".
   */
  protected readonly priceLabel = computed(() => {
    const { price, currency = '' } = this.item();
    return price === undefined ? '' : `${price.toLocaleString()} ${currency}`.trim();
  });
}
