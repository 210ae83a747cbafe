import { Component, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

import { type IconName, drawingOf, iconNamed } from './icons';

/**
 * Draws a named line icon in the colour of the text around it. It has no text alternative: a
 * control that shows nothing but an icon names itself.
 */
@Component({
  selector: 'qx-icon',
  host: { 'aria-hidden': 'true' },
  template: `<svg
    viewBox="0 0 24 24"
    stroke="currentColor"
    stroke-width="1.8"
    stroke-linecap="round"
    stroke-linejoin="round"
    focusable="false"
    [attr.width]="size()"
    [attr.height]="size()"
    [innerHTML]="drawing()"
  ></svg>`,
  styles: `
    :host {
      display: inline-flex;
      flex: none;
      align-items: center;
      justify-content: center;
    }

    /* Line art, unless what is around it says otherwise. */
    svg {
      fill: var(--qx-icon-fill, none);
    }
  `,
})
export class IconComponent {
  readonly name = input<IconName | '' | null>();
  /** Width and height in pixels. */
  readonly size = input(18);

  private readonly sanitizer = inject(DomSanitizer);

  // Names are looked up and never become markup, so the drawing is always one of ours.
  protected readonly drawing = computed(() =>
    this.sanitizer.bypassSecurityTrustHtml(drawingOf(iconNamed(this.name()))),
  );
}
