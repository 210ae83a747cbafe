/*
 * Draws one template of the grid from its record: a picture if there is one, else the beginning of
 * its text, else an icon. Name, state, format, collection, usage and date follow below. What comes
 * from the record is computed from the `template` input, while usage is read from the shared
 * `TemplateListView`. A click on the collection goes back to that view as a filter, so the card
 * changes the list it stands in.
 */
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { AppTemplateDefinition } from '#shared/records/app';

import { StatusBadgeComponent } from '../../../../kit/badge/status-badge';
import { Thumbnails } from '../../../../kit/form-runtime/catalog/thumbnails';
import { IconComponent } from '../../../../kit/icon/icon';
import { momentText } from '../../../../kit/time/moment-text';
import { FormatBadgeComponent } from './format-badge';
import { pageText } from './page-text';
import { TemplateListView, collectionKey, collectionOf } from './template-list-view';

/** A template of the grid, with its picture or the beginning of its text. */
@Component({
  selector: 'qx-template-card',
  imports: [FormatBadgeComponent, IconComponent, RouterLink, StatusBadgeComponent],
  template: `
    @let item = template();
    <div class="picture" [class.off]="!item.enabled">
      @if (picture()) {
        <img alt="" decoding="async" [src]="picture()" />
      } @else {
        <div class="sheet" aria-hidden="true">
          @if (text()) {
            {{ text() }}
          } @else {
            <qx-icon name="document" [size]="24" />
          }
        </div>
      }
    </div>
    <div class="text">
      <header>
        <a
          class="name"
          tabindex="-1"
          [title]="item.name"
          [routerLink]="['/apps/templates', item.id, 'edit']"
          >{{ item.name }}</a
        >
        <qx-status-badge plain [status]="item.enabled ? 'ACTIVE' : 'INACTIVE'" />
      </header>
      <p [class.none]="!item.description">{{ item.description || 'No description provided' }}</p>
      <div class="marks">
        <qx-format-badge [format]="item.template.format" />
        @if (collection(); as name) {
          <button
            type="button"
            class="qx-badge"
            tabindex="-1"
            [title]="'Offered by pickers using “' + name + '”'"
            (click)="view.setFilters({ collection: keyOf(name) })"
          >
            <qx-icon name="layers" [size]="11" /><span>{{ name }}</span>
          </button>
        }
      </div>
      <dl>
        <div>
          <dt>Used by</dt>
          <dd [title]="view.users(item.id)">{{ view.usageLabel(item.id) }}</dd>
        </div>
        <div>
          <dt>Updated</dt>
          <dd>{{ updated() }}</dd>
        </div>
      </dl>
    </div>
  `,
  styleUrl: './template-card.css',
})
export class TemplateCardComponent {
  protected readonly view = inject(TemplateListView);
  private readonly thumbnails = inject(Thumbnails);

  readonly template = input.required<AppTemplateDefinition>();

  /**
   * The filter compares keys, not spellings, so the button for "Letters" has to set `letters`. The
   * template can call no imported function, hence this field.
   */
  protected readonly keyOf = collectionKey;
  protected readonly collection = computed(() => collectionOf(this.template()));
  /**
   * A record may have no `presentation`, so the thumbnail passed on can be undefined. Any falsy
   * result makes the card fall back to the text.
   */
  protected readonly picture = computed(() =>
    this.thumbnails.pictureAt(this.template().presentation?.thumbnail),
  );
  /**
   * Read in the branch without a picture. As a computed value is lazy, a card with a picture
   * doesn't strip the markup of its content.
   */
  protected readonly text = computed(() => pageText(this.template().template.content));
  protected readonly updated = computed(() => momentText(this.template().updatedAt, 'day'));
}
