import { Component, ElementRef, booleanAttribute, computed, inject, input } from '@angular/core';

import { IconComponent } from './icon';
import type { IconName } from './icons';

/** A square button that shows nothing but an icon. Its label is its name, and its tooltip too. */
@Component({
  selector: 'button[qxIconButton]',
  imports: [IconComponent],
  host: {
    type: 'button',
    class: 'qx-icon-button',
    '[class.qx-icon-button-small]': 'small()',
    '[attr.title]': 'title() ?? label()',
    '[attr.aria-label]': 'label()',
  },
  template: `<qx-icon [name]="icon()" [size]="drawnSize()" />`,
})
export class IconButtonComponent {
  readonly icon = input.required<IconName>({ alias: 'qxIconButton' });
  readonly label = input.required<string>();
  /** A tooltip that says it shorter, or more. */
  readonly title = input<string>();
  readonly small = input(false, { transform: booleanAttribute });
  /** Of the icon, in pixels. */
  readonly size = input<number>();

  /** For panels that open beside the button. */
  readonly element = inject<ElementRef<HTMLButtonElement>>(ElementRef).nativeElement;

  protected readonly drawnSize = computed(() => this.size() ?? (this.small() ? 14 : 18));
}
