/*
 * Fills a native button with one entry of the catalog: its symbol in the entry's colour, its
 * label, its description and, if it has presets, their number. The host is the button itself, so
 * focus and clicks are the browser's, and whoever places the card listens for the click there.
 */
import { Component, input } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import type { StepCatalogEntry } from './step-entry';

/** What a type of step is for, as a button. */
@Component({
  selector: 'button[qxStepType]',
  imports: [IconComponent],
  host: { type: 'button', class: 'qx-card', '[class.featured]': 'featured()' },
  template: `
    <span class="qx-symbol" [style.--tone]="entry().color">
      <qx-icon [name]="entry().icon" [size]="featured() ? 20 : 18" />
    </span>
    <span class="text">
      <strong>{{ entry().label }}</strong>
      <span>{{ entry().description }}</span>
      @if (entry().presets; as presets) {
        <small>{{ presets.length }} templates to start from</small>
      }
    </span>
    @if (featured()) {
      <span class="qx-badge qx-tone-primary">The whole job in one step</span>
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: flex-start;
      gap: var(--qx-space-3);
      padding: var(--qx-space-3);
    }

    :host(.featured) {
      align-items: center;
      background: var(--qx-surface-2);
    }

    .qx-symbol {
      width: 2.25rem;
      height: 2.25rem;
      background: color-mix(in srgb, var(--tone) 16%, transparent);
    }

    .text {
      display: grid;
      flex: 1;
      gap: 0.125rem;
      min-width: 0;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    strong {
      color: var(--qx-text);
      font-size: var(--qx-type-control);
      font-weight: 600;
    }

    :host(.featured) strong {
      font-size: var(--qx-type-body);
    }

    small {
      color: var(--qx-text-faint);
      font-size: var(--qx-type-small);
    }
  `,
})
export class StepTypeCardComponent {
  /**
   * The alias is also the attribute in the selector, so a single binding of qxStepType both turns
   * a button into a card and hands it the entry.
   */
  readonly entry = input.required<StepCatalogEntry>({ alias: 'qxStepType' });
  /**
   * Changes the host's class as well as the content: the icon grows from 18 to 20 and the badge
   * appears.
   */
  readonly featured = input(false);
}
