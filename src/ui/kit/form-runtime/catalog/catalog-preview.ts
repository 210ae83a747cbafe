/*
 * Shows the picked catalog item as an image, as plain text or as a page in a sandboxed frame. The
 * value is narrowed to a selection, the mode and the content decide the kind, and the template
 * switches on that kind. A page goes through an isolated preview, which counts as closed until
 * `isOwn` or `loadsOutside` is true. Images are read from Thumbnails, after an effect here has
 * asked for them.
 */
import {
  Component,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';

import type { CatalogPreview } from '#shared/forms/catalog/catalog-config';

import { IconComponent } from '../../icon/icon';
import { MarketplaceService } from '../../marketplace/marketplace';
import { createIsolatedPreview } from '../../result/isolated-preview';
import { OutsideNoticeComponent } from '../../result/outside-notice';
import { outsideParts } from '../../result/outside-parts';
import { markdownPage } from '../../result/preview-document';
import { FormSession } from '../form-session';
import { selectionIn } from './catalog-selection';
import { Thumbnails } from './thumbnails';

/** What was picked from a catalog, filled with the answers of the form. */
@Component({
  selector: 'qx-catalog-preview',
  imports: [IconComponent, OutsideNoticeComponent],
  host: { '[class.fill]': 'fill()' },
  template: `
    <header>
      <qx-icon name="eye" [size]="14" />
      <strong>{{ title() || 'Live preview' }}</strong>
      @if (selection()?.title; as name) {
        <span class="qx-hint">{{ name }}</span>
      }
    </header>
    @if (outside() && !isOwn() && !loadsOutside()) {
      <qx-outside-notice (load)="loadsOutside.set(true)" />
    }
    <div class="body" [class.paper]="kind() === 'page' || kind() === 'text'">
      @switch (kind()) {
        @case ('none') {
          <p class="empty">{{ emptyMessage() }}</p>
        }
        @case ('image') {
          <img [src]="image()" [alt]="selection()?.title || 'The chosen item'" />
        }
        @case ('text') {
          <pre tabindex="0">{{ selection()?.rendered }}</pre>
        }
        @case ('page') {
          @if (!preview.usesIsolatedOrigin()) {
            <iframe
              [srcdoc]="preview.document()"
              sandbox=""
              referrerpolicy="no-referrer"
              title="Design preview"
            ></iframe>
          } @else if (preview.url()) {
            <iframe
              [src]="preview.url()"
              sandbox=""
              referrerpolicy="no-referrer"
              title="Design preview"
            ></iframe>
          }
        }
        @default {
          <p class="empty">This option has nothing to preview.</p>
        }
      }
    </div>
  `,
  styleUrl: './catalog-preview.css',
})
export class CatalogPreviewComponent {
  readonly value = input<unknown>();
  readonly mode = input<CatalogPreview['mode']>('html');
  readonly title = input<string>();
  readonly emptyMessage = input('Choose an option to see it here.');
  /** Takes the height of the column around it. */
  readonly fill = input(false, { transform: booleanAttribute });

  private readonly thumbnails = inject(Thumbnails);
  protected readonly selection = computed(() => selectionIn(this.value()));
  protected readonly image = computed(() => this.thumbnails.pictureAt(this.selection()?.image));
  /**
   * The order matters: a missing selection comes first, and image mode is settled before
   * `rendered` is read, since an image needs no body. A body of nothing but spaces is "blank",
   * which has no case in the template and so falls to the default message. Modes other than image
   * and text end as "page".
   */
  protected readonly kind = computed(() => {
    const selection = this.selection();
    if (!selection) return 'none';
    if (this.mode() === 'image') return this.image() ? 'image' : 'blank';
    if (!selection.rendered?.trim()) return 'blank';
    return this.mode() === 'text' ? 'text' : 'page';
  });
  /**
   * Empty for every kind but "page", so the body of a text preview is not searched for outside
   * parts or handed to the isolated preview.
   */
  private readonly page = computed(() => {
    const { rendered = '' } = this.selection() ?? {};
    if (this.kind() !== 'page') return '';
    return this.mode() === 'markdown' ? markdownPage(rendered) : rendered;
  });

  /** What is typed stands in the addresses of a design, and its author may be a stranger. */
  private readonly appId = inject(FormSession, { optional: true })?.appId ?? signal('');
  protected readonly isOwn = signal(false);
  protected readonly outside = computed(() => outsideParts(this.page()).length > 0);
  /**
   * Goes back to false when another item is selected, so that consent given for one design does
   * not carry over to the next.
   */
  protected readonly loadsOutside = linkedSignal({
    source: () => this.selection()?.id,
    computation: () => false,
  });
  protected readonly preview = createIsolatedPreview(this.page, {
    isClosed: () => !this.isOwn() && !this.loadsOutside(),
  });

  constructor() {
    const marketplace = inject(MarketplaceService);
    effect(() => {
      const address = this.mode() === 'image' && this.selection()?.image;
      const catalogOf = this.appId() || undefined;
      // Untracked because `resolveThumbnails` reads the map of pictures and then writes to it.
      // Tracked, this effect would run again for each picture that arrives anywhere.
      if (address) untracked(() => void this.thumbnails.resolveThumbnails([address], catalogOf));
    });
    effect(() => {
      const id = this.appId();
      // Without an app id the design counts as own. With one it counts as foreign until the answer
      // arrives, and a failed request leaves it so. `outside` is a boolean, so typing that changes
      // the page asks nothing again while the result stays the same.
      this.isOwn.set(!id);
      if (!id || !this.outside()) return;
      marketplace.sourceLockInfo(id, 'APP').then(
        (source) => this.isOwn.set(this.appId() === id && source === null),
        () => undefined,
      );
    });
  }
}
