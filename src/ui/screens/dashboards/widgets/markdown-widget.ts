/*
 * Renders a widget's text as HTML in a computed signal, so it is rendered again when the widget
 * input changes.
 */
import { Component, computed } from '@angular/core';

import { renderMarkdown } from '../../../kit/markdown/render-markdown';
import { WidgetView } from './widget-view';

const NO_NOTES = '### Notes\nNo documentation provided.';

/** Notes beside the figures. */
@Component({
  selector: 'qx-markdown-widget',
  template: `<div class="qx-markdown" [innerHTML]="html()"></div>`,
})
export class MarkdownWidgetComponent extends WidgetView {
  /**
   * An empty string is passed over like a missing one, so cleared content shows the subtitle.
   */
  protected readonly html = computed(() =>
    renderMarkdown(
      this.widget().displayOptions.markdownContent || this.widget().subtitle || NO_NOTES,
    ),
  );
}
