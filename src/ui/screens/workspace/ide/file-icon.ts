import { Component, input } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';

/** The icon of a file in the colour of its kind, as light or dark as the page needs it. */
@Component({
  selector: 'qx-file-icon',
  imports: [IconComponent],
  host: { '[style.--tint]': 'color()' },
  template: `<qx-icon [name]="icon()" [size]="13" />`,
  styles: `
    :host {
      display: inline-flex;
      flex: none;
      color: var(--tint);
    }

    :host-context([class*='-light']) {
      color: oklch(from var(--tint) min(l, 0.62) c h);
    }
  `,
})
export class FileIconComponent {
  readonly icon = input.required<IconName>();
  readonly color = input.required<string>();
}
