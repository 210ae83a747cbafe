/*
 * Lays out the names in iconNames as a grid, each with its 20-pixel drawing above it, so a new
 * name appears here without a change.
 */
import { Component } from '@angular/core';

import { IconComponent } from './icon';
import { iconNames } from './icons';

/** All icons by name, for the page that shows the kit. */
@Component({
  selector: 'qx-icon-section',
  imports: [IconComponent],
  template: `
    @for (name of icons; track name) {
      <span><qx-icon [name]="name" [size]="20" />{{ name }}</span>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(6.5rem, 1fr));
      gap: var(--qx-space-3);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-micro);
    }

    span {
      display: grid;
      gap: var(--qx-space-1);
      justify-items: center;
    }

    qx-icon {
      color: var(--qx-text);
    }
  `,
})
export class IconSectionComponent {
  /**
   * Templates read only class members, hence this field; the loop tracks by name, so names must be
   * unique.
   */
  protected readonly icons = iconNames;
}
