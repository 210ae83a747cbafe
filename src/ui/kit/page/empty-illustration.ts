/*
 * Draws one of two line pictures as inline SVG, chosen by a single input: a window under a
 * magnifying glass for a search, or a stack of cards for everything else. Shapes that come later
 * in the markup paint over earlier ones, which is what makes the cards overlap, so their order
 * matters. Colours come from the theme's custom properties. The drawing is hidden from assistive
 * technology, so the text around it has to carry the message.
 */
import { Component, input } from '@angular/core';

/** A small drawing for a place with nothing in it: "blank" for no records, "search" for no match. */
@Component({
  selector: 'qx-empty-illustration',
  host: { 'aria-hidden': 'true' },
  template: `
    <svg width="132" height="88" viewBox="0 0 132 88" fill="none">
      @if (scene() === 'search') {
        <rect class="back" x="22" y="8" width="78" height="58" rx="8" />
        <rect class="strong" x="32" y="32" width="34" height="5" rx="2.5" />
        <path class="line" d="M22 22h78" />
        <circle class="dot" cx="30" cy="15" r="1.8" />
        <circle class="dot" cx="37" cy="15" r="1.8" />
        <circle class="dot" cx="44" cy="15" r="1.8" />
        <path class="line" d="M32 45h22M32 53h28" />
        <circle class="accent fill" cx="86" cy="55" r="15" />
        <path class="accent" d="m97 66 11 11" />
      } @else {
        <rect class="back" x="36" y="6" width="60" height="42" rx="8" />
        <rect class="back" x="26" y="15" width="80" height="46" rx="8" />
        <rect class="back" x="16" y="25" width="100" height="54" rx="9" />
        <rect class="strong" x="46" y="40" width="40" height="5" rx="2.5" />
        <path class="line" d="M46 53h56M46 62h34" />
        <path class="accent" d="M103 17v10M98 22h10" />
        <circle class="accent fill" cx="32" cy="47" r="7" />
        <circle class="dot" cx="32" cy="47" r="2" />
      }
    </svg>
  `,
  styles: `
    :host {
      display: inline-flex;
    }

    svg {
      stroke-linecap: round;
      stroke-linejoin: round;
      stroke-width: 1.8;
    }

    .back {
      fill: var(--qx-surface);
      stroke: var(--qx-border-strong);
    }

    .strong {
      fill: var(--qx-border-strong);
    }

    .line {
      stroke: var(--qx-border-strong);
    }

    .dot {
      fill: var(--qx-text-faint);
    }

    .accent {
      stroke: var(--qx-primary);
      stroke-width: 2.4;
    }

    .fill {
      fill: color-mix(in srgb, var(--qx-primary) 12%, var(--qx-surface));
    }
  `,
})
export class EmptyIllustrationComponent {
  /**
   * The template tests for "search" alone and draws the cards in its else branch, so a new scene
   * added to this type would show the cards until it gets a branch of its own.
   */
  readonly scene = input<'blank' | 'search'>('blank');
}
