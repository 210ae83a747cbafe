/*
 * Draws an empty placeholder box sized by its inputs through host style bindings. It is hidden
 * from assistive technology, so a loading message has to come from elsewhere.
 */
import { Component, booleanAttribute, input } from '@angular/core';

/** Stands in for content on its way, in its shape. */
@Component({
  selector: 'qx-skeleton',
  template: '',
  host: {
    class: 'qx-skeleton',
    'aria-hidden': 'true',
    '[class.qx-skeleton-circle]': 'circle()',
    '[style.width]': 'width()',
    '[style.height]': 'height()',
    '[style.border-radius]': 'radius()',
  },
})
export class SkeletonComponent {
  readonly width = input('100%');
  readonly height = input('1rem');
  readonly circle = input(false, { transform: booleanAttribute });
  /**
   * Unset by default, which leaves the inline style off and lets the stylesheet's rounding apply.
   */
  readonly radius = input<string>();
}
