/*
 * Lays out a heading with its explanation on one side and projected actions on the other. Content
 * marked with the "actions" attribute goes to the side, the rest into the paragraph.
 */
import { Component, input } from '@angular/core';

/** Heads a tab: what it is for as content. */
@Component({
  selector: 'qx-tab-heading',
  host: { '[attr.title]': 'null' },
  template: `
    <div class="text">
      <h2>{{ title() }}</h2>
      <p><ng-content /></p>
    </div>
    <div class="actions">
      <ng-content select="[actions]" />
    </div>
  `,
  styles: `
    :host {
      display: flex;
      flex: none;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-2) var(--qx-space-4);
      margin-bottom: var(--qx-space-4);
    }

    .text {
      flex: 1 1 18rem;
      min-width: 0;
    }

    h2 {
      font-size: var(--qx-type-title);
    }

    p {
      max-width: 75ch;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      text-wrap: pretty;
    }

    .actions {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-2);
    }
  `,
})
export class TabHeadingComponent {
  /**
   * Written as a plain attribute, this would also stay on the host element as a browser tooltip;
   * the host binding to null removes it.
   */
  readonly title = input.required<string>();
}
