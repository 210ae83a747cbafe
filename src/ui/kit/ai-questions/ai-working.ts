/*
 * Lays a loader, a headline and a detail over the nearest positioned ancestor, so the parent must
 * provide one. The host has the status role, which lets screen readers announce changed texts
 * without moving the focus. The bar appears only when a percentage is given; 0 counts as given and
 * draws an empty bar.
 */
import { Component, input } from '@angular/core';

import { LoaderComponent } from '../small/loader';

/** Says what the AI does now, over the room of what the user wrote. */
@Component({
  selector: 'qx-ai-working',
  imports: [LoaderComponent],
  host: { role: 'status' },
  template: `
    <qx-loader decorative [size]="28" />
    <h3>{{ headline() }}</h3>
    <p>{{ detail() }}</p>
    @if (percent() !== undefined) {
      <progress max="100" aria-label="Progress" [value]="percent()"></progress>
    }
  `,
  styles: `
    :host {
      position: absolute;
      inset: 0;
      display: grid;
      align-content: center;
      justify-items: center;
      gap: var(--qx-space-2);
      padding: var(--qx-space-5);
      overflow: auto;
      text-align: center;
    }

    h3 {
      margin-block-start: var(--qx-space-2);
      font-size: var(--qx-type-body);
    }

    p {
      max-width: 26rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      overflow-wrap: anywhere;
    }

    progress {
      width: min(16rem, 100%);
      margin-block-start: var(--qx-space-2);
    }
  `,
})
export class AiWorkingComponent {
  readonly headline = input.required<string>();
  /**
   * May change during the work, as when a dialog passes on progress messages.
   */
  readonly detail = input.required<string>();
  /** From 0 to 100, where it is known. */
  readonly percent = input<number>();
}
