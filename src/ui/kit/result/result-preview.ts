/*
 * Shows a value by its format: HTML and Markdown in a sandboxed frame, the rest as text. `page`
 * builds the HTML with the user's own pictures put in, `outside` lists what it would still fetch,
 * and `createIsolatedPreview` publishes it anew when it changes. `loadsOutside` decides whether
 * the page is published closed: the notice sets it, and a change of its source takes it back. An
 * effect asks `Thumbnails` for the pictures, and `page` picks them up once they are there.
 */
import { Component, computed, effect, inject, input, linkedSignal, untracked } from '@angular/core';

import { Thumbnails } from '../form-runtime/catalog/thumbnails';
import { createIsolatedPreview } from './isolated-preview';
import { OutsideNoticeComponent } from './outside-notice';
import { outsideParts } from './outside-parts';
import { prettyJson } from './pretty-json';
import { markdownPage } from './preview-document';

/** A result in the form that it is meant for: a page, a text for people, data or plain text. */
@Component({
  selector: 'qx-result-preview',
  imports: [OutsideNoticeComponent],
  template: `
    @if (isPage()) {
      @if (outside() && !loadsOutside()) {
        <qx-outside-notice (load)="loadsOutside.set(true)" />
      }
      @if (preview.usesIsolatedOrigin()) {
        @if (preview.url(); as url) {
          <iframe
            [class.is-paper]="format() === 'html'"
            [src]="url"
            sandbox=""
            referrerpolicy="no-referrer"
            aria-label="Result"
          ></iframe>
        }
      } @else {
        <iframe
          [class.is-paper]="format() === 'html'"
          [srcdoc]="preview.document()"
          sandbox=""
          referrerpolicy="no-referrer"
          aria-label="Result"
        ></iframe>
      }
    } @else {
      <pre tabindex="0">{{ prettyText() }}</pre>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-rows: auto minmax(0, 1fr);
      grid-template-columns: minmax(0, 1fr);
    }

    iframe,
    pre {
      grid-row: 2;
    }

    /* A screen that has a place for it sets the height. */
    iframe {
      display: block;
      width: 100%;
      min-height: var(--preview-height, 38rem);
      height: var(--preview-height, min(78vh, 64rem));
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
    }

    /* Most pages are white, and so is the place of their scroll bar. */
    .is-paper {
      background: #fff;
    }

    pre {
      max-height: 60vh;
      margin: 0;
      padding: var(--qx-space-4);
      overflow: auto;
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
      font-family: var(--qx-font-mono);
      font-size: var(--qx-type-control);
      line-height: 1.6;
      white-space: pre-wrap;
      overflow-wrap: anywhere;
    }
  `,
})
export class ResultPreviewComponent {
  private readonly pictures = inject(Thumbnails);

  readonly value = input<string | null>();
  readonly format = input<string | null>();
  /** The addresses of pictures that the user has given: they show at once. */
  readonly ownPictures = input<readonly string[]>([]);

  protected readonly isPage = computed(() => ['html', 'markdown'].includes(this.format() ?? ''));
  private readonly page = computed(() => {
    const content = this.value() ?? '';
    const html = this.format() === 'markdown' ? markdownPage(content) : content;
    // Empty for other formats, so that nothing is published for them.
    return this.isPage() ? this.withOwnPictures(html) : '';
  });
  /**
   * One string and not a list, because signals compare by identity: a new array would count as a
   * change each time, while equal text doesn't. When it is empty, there is no notice.
   */
  protected readonly outside = computed(() => outsideParts(this.page()).join('\n'));
  /** The user lets the page load its pictures, styles and fonts: these, and no others that come later. */
  protected readonly loadsOutside = linkedSignal({
    // With Markdown, the permission lasts while the outside parts stay the same, so a change of
    // mere words keeps it. With HTML, any change of the value ends it.
    source: () => (this.format() === 'markdown' ? this.outside() : this.value()),
    computation: () => false,
  });
  protected readonly preview = createIsolatedPreview(this.page, {
    isClosed: () => !this.loadsOutside(),
  });

  readonly prettyText = computed(() => {
    const content = this.value() ?? '';
    return this.format() === 'json' ? prettyJson(content) : content;
  });

  constructor() {
    effect(() => {
      const content = this.isPage() ? (this.value() ?? '') : '';
      // Addresses that the content doesn't name are not asked for.
      const shown = this.ownPictures().filter((address) => content.includes(address));
      // Untracked, so that signals read during the call don't make this effect run again.
      untracked(() => void this.pictures.resolveThumbnails(shown));
    });
  }

  /** They come by another way, so that the page itself can stay closed. */
  private withOwnPictures(html: string): string {
    return this.ownPictures().reduce((page, address) => {
      const picture = this.pictures.pictureAt(address);
      // Without a picture the address stays in the page and counts among its outside parts.
      if (!picture) return page;
      // An address may stand in the page as it is or with escaped ampersands: `?x=1&y=2` or
      // `?x=1&amp;y=2`. Without an ampersand both are the same, and the second round finds
      // nothing.
      return [address, address.replaceAll('&', '&amp;')].reduce(
        (text, written) => text.replaceAll(`src="${written}"`, () => `src="${picture}"`),
        page,
      );
    }, html);
  }
}
