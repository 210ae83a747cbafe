/*
 * Frames the projected entries of a category with a heading, a line of text and their number. A
 * count of 0 swaps the subline for the empty text, hides the number and sets the class `nothing`,
 * which shrinks the header and moves the section behind its siblings in a flex or grid parent.
 */
import { Component, input } from '@angular/core';

import type { SectionTexts } from './categories';

/** The entries of one category under their heading, or a sentence that there are none. */
@Component({
  selector: 'qx-inbox-section',
  host: {
    role: 'region',
    '[attr.aria-label]': 'texts().heading',
    '[class.nothing]': 'count() === 0',
  },
  template: `
    <header>
      <h2>{{ texts().heading }}</h2>
      <p>{{ count() === 0 ? texts().empty : texts().subline }}</p>
      @if (count() > 0) {
        <span>{{ count() }}</span>
      }
    </header>
    <ng-content />
  `,
  styles: `
    :host {
      display: block;
    }

    /* What has something to say comes first. The page doesn't follow the rest as lists grow above it. */
    :host(.nothing) {
      order: 1;
      overflow-anchor: none;
    }

    header {
      display: flex;
      align-items: baseline;
      gap: var(--qx-space-2);
      padding: var(--qx-space-3) var(--qx-space-4);
    }

    h2 {
      flex: none;
    }

    p {
      flex: 1;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    p,
    span {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
    }

    /* A line is enough to say that there is nothing. */
    :host(.nothing) header {
      padding-block: var(--qx-space-2);
    }

    :host(.nothing) h2 {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      font-weight: 500;
    }
  `,
})
export class InboxSectionComponent {
  readonly texts = input.required<SectionTexts>();
  /**
   * Given by the parent, as projected entries aren't counted here; it has to match what is
   * projected.
   */
  readonly count = input.required<number>();
}
