import { Component, booleanAttribute, computed, input, model, signal } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';

let instances = 0;

/** One to five stars, and the word for as many as the pointer is at. */
@Component({
  selector: 'qx-star-rating',
  imports: [IconComponent],
  template: `
    <div role="radiogroup" [attr.aria-label]="label()" (mouseleave)="pointed.set(0)">
      @for (star of stars; track star) {
        <label [class.lit]="star <= shown()" (mouseenter)="pointed.set(locked() ? 0 : star)">
          <input
            type="radio"
            [name]="name"
            [attr.aria-label]="star + ' out of 5 — ' + words()[star - 1]"
            [disabled]="locked()"
            [checked]="star === score()"
            (change)="score.set(star)"
          />
          <qx-icon name="star" [size]="18" />
        </label>
      }
    </div>
    <span [class.none]="!shown()">{{ words()[shown() - 1] ?? 'Tap a star' }}</span>
  `,
  styles: `
    :host,
    div {
      display: flex;
      align-items: center;
    }

    :host {
      flex-wrap: wrap;
      gap: 0 var(--qx-space-2);
      font-size: var(--qx-type-control);
    }

    label {
      position: relative;
      display: grid;
      place-items: center;
      width: 1.75rem;
      height: var(--qx-control);
      color: var(--qx-text-faint);
      cursor: pointer;
    }

    label:has(:disabled) {
      cursor: default;
    }

    .lit {
      color: var(--qx-data-warning);
      --qx-icon-fill: currentcolor;
    }

    qx-icon {
      pointer-events: none;
    }

    input,
    input:disabled {
      position: absolute;
      inset: 2px;
      width: auto;
      height: auto;
      border: 0;
      border-radius: var(--qx-radius-small);
      background: none !important;
    }

    input::before {
      display: none;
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

  protected readonly name = `qx-star-rating-${++instances}`;
  protected readonly stars = [1, 2, 3, 4, 5];
  protected readonly pointed = signal(0);
  protected readonly shown = computed(() => this.pointed() || this.score());
}
