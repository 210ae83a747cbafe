import { Component, input } from '@angular/core';

/** Heads a card of a tab: its title, a line about it, and its actions as content. */
@Component({
  selector: 'qx-panel-heading',
  host: { '[attr.title]': 'null' },
  template: `
    <div>
      <h3>{{ title() }}</h3>
      @if (text()) {
        <p>{{ text() }}</p>
      }
    </div>
    <ng-content />
  `,
  styles: `
    :host {
      display: flex;
      align-items: start;
      gap: var(--qx-space-3);
    }

    div {
      flex: 1;
      min-width: 0;
    }

    h3 {
      font-size: var(--qx-type-body);
      font-weight: 600;
    }

    p {
      max-width: 75ch;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
    }
  `,
})
export class PanelHeadingComponent {
  readonly title = input.required<string>();
  readonly text = input('');
}
