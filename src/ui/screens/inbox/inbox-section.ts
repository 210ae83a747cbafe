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
      <div>
        <h2>{{ texts().heading }}</h2>
        <p>{{ texts().subline }}</p>
      </div>
      <span class="qx-badge">{{ count() }}</span>
    </header>
    @if (count() === 0) {
      <p class="empty">{{ texts().empty }}</p>
    }
    <ng-content />
  `,
  styles: `
    :host {
      display: block;
    }

    /* What has something to say comes first. */
    :host(.nothing) {
      order: 1;
    }

    header {
      display: flex;
      align-items: start;
      justify-content: space-between;
      gap: var(--qx-space-3);
      padding: var(--qx-space-4);
    }

    h2 {
      font-size: var(--qx-type-title);
    }

    header p,
    .empty {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
    }

    .empty {
      padding: 0 var(--qx-space-4) var(--qx-space-4);
    }
  `,
})
export class InboxSectionComponent {
  readonly texts = input.required<SectionTexts>();
  readonly count = input.required<number>();
}
