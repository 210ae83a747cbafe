/*
 * Lets the user choose a score and shows the matching word beside the stars. The inner stars
 * component reports where the pointer is and writes the chosen score back through the two-way
 * binding.
 */
import { Component, booleanAttribute, computed, input, model, signal } from '@angular/core';

import { StarsComponent } from '../../../kit/small/stars';

/** One to five stars, and the word for as many as the pointer is at. */
@Component({
  selector: 'qx-star-rating',
  imports: [StarsComponent],
  template: `
    <qx-stars
      role="radiogroup"
      [attr.aria-label]="label()"
      [labels]="names()"
      [locked]="locked()"
      [(score)]="score"
      (pointed)="pointed.set($event)"
    />
    <span [class.none]="!shown()">{{ words()[shown() - 1] ?? 'Tap a star' }}</span>
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: 0 var(--qx-space-2);
      align-items: center;
      font-size: var(--qx-type-control);
    }

    .none {
      color: var(--qx-text-muted);
    }
  `,
})
export class StarRatingComponent {
  readonly label = input.required<string>();
  /** For one star to five. */
  readonly words = input.required<readonly string[]>();
  readonly locked = input(false, { transform: booleanAttribute });
  /** 0 until one is chosen. */
  readonly score = model(0);

  protected readonly pointed = signal(0);
  /**
   * The pointer wins over the choice: with a score of 2 and the pointer at 4, the fourth word
   * shows. When both are 0, the template looks up index -1, finds nothing and shows its prompt.
   */
  protected readonly shown = computed(() => this.pointed() || this.score());
  protected readonly names = computed(() =>
    this.words().map((word, index) => `${index + 1} out of 5 — ${word}`),
  );
}
