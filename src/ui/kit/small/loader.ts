import { Component, booleanAttribute, input } from '@angular/core';

/** Turns while work of unknown length runs. */
@Component({
  selector: 'qx-loader',
  host: {
    '[attr.role]': "decorative() ? null : 'status'",
    '[attr.aria-label]': 'decorative() ? null : label()',
    '[attr.aria-hidden]': "decorative() ? 'true' : null",
    '[class.current]': "tone() === 'current'",
  },
  template: `<svg viewBox="0 0 24 24" fill="none" [attr.width]="size()" [attr.height]="size()">
    <circle cx="12" cy="12" r="9.5" />
    <path d="M12 2.5a9.5 9.5 0 0 1 9.5 9.5" />
  </svg>`,
  styles: `
    :host {
      display: inline-flex;
      flex: none;
      color: var(--qx-primary);
    }

    :host(.current) {
      color: inherit;
    }

    svg {
      stroke: currentColor;
      stroke-linecap: round;
      stroke-width: 2.6;
      animation: qx-spin 0.8s linear infinite;
    }

    circle {
      opacity: 0.2;
    }
  `,
})
export class LoaderComponent {
  /** Width and height in pixels. */
  readonly size = input(18);
  /** What screen readers say. */
  readonly label = input('Loading');
  /** For a loader beside a text that already says what happens. */
  readonly decorative = input(false, { transform: booleanAttribute });
  /** "current" takes the colour of the text around it. */
  readonly tone = input<'primary' | 'current'>('primary');
}
