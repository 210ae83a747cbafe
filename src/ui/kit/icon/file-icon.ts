import { Component, computed, input } from '@angular/core';

import { fileLook } from './file-look';
import { IconComponent } from './icon';

/** The icon of a file in the colour of its kind, as light or dark as the page needs it. */
@Component({
  selector: 'qx-file-icon',
  imports: [IconComponent],
  host: { '[style.--tint]': 'look().color' },
  template: `<qx-icon [name]="look().icon" [size]="size()" />`,
  styles: `
    :host {
      display: inline-flex;
      flex: none;
      color: light-dark(oklch(from var(--tint) min(l, 0.62) c h), var(--tint));
    }
  `,
})
export class FileIconComponent {
  readonly path = input.required<string>();
  readonly size = input(14);

  protected readonly look = computed(() => fileLook(this.path()));
}
