import { Component, computed, input } from '@angular/core';

import { createIsolatedPreview } from './isolated-preview';
import { prettyJson } from './pretty-json';
import { markdownPage } from './preview-document';

/** A result in the form that it is meant for: a page, a text for people, data or plain text. */
@Component({
  selector: 'qx-result-preview',
  template: `
    @if (isPage()) {
      @if (preview.usesIsolatedOrigin()) {
        @if (preview.url(); as url) {
          <iframe [src]="url" sandbox="" referrerpolicy="no-referrer" aria-label="Result"></iframe>
        }
      } @else {
        <iframe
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
      display: block;
    }

    /* A screen that has a place for it sets the height. */
    iframe {
      display: block;
      width: 100%;
      min-height: var(--preview-height, 38rem);
      height: var(--preview-height, min(78vh, 64rem));
      border: 0;
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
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
  readonly value = input<string | null>();
  readonly format = input<string | null>();

  protected readonly isPage = computed(() => ['html', 'markdown'].includes(this.format() ?? ''));
  protected readonly preview = createIsolatedPreview(() => {
    const content = this.value() ?? '';
    if (this.format() === 'markdown') return markdownPage(content);
    return this.format() === 'html' ? content : '';
  });

  readonly prettyText = computed(() => {
    const content = this.value() ?? '';
    return this.format() === 'json' ? prettyJson(content) : content;
  });
}
