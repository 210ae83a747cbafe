/*
 * Draws a radio button with a star for each label, and lights the stars up to the one under the
 * pointer or, without a pointer, up to the score. Hovering only sets a passing preview and reports
 * it, while a change of the radio buttons sets the score. Leaving the whole row counts as pointing
 * at 0, which brings the score back into view.
 */
import { Component, booleanAttribute, computed, input, model, output, signal } from '@angular/core';

import { IconComponent } from '../icon/icon';

/**
 * Counted across the page, because radio buttons with the same name form one group: two ratings
 * that shared a name would uncheck each other.
 */
let instances = 0;

/** One to five stars to choose from. They show what a click would choose. */
@Component({
  selector: 'qx-stars',
  imports: [IconComponent],
  host: { '(mouseleave)': 'point(0)' },
  template: `
    @for (label of labels(); track $index) {
      @let star = $index + 1;
      <label [class.lit]="star <= shown()" (mouseenter)="point(star)">
        <input
          type="radio"
          [name]="name"
          [attr.aria-label]="label"
          [disabled]="locked()"
          [checked]="star === score()"
          (change)="score.set(star)"
        />
        <qx-icon name="star" [size]="size()" />
      </label>
    }
  `,
  styles: `
    :host {
      display: flex;
      width: fit-content;
    }

    label {
      position: relative;
      display: grid;
      place-items: center;
      width: 2rem;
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
  `,
})
export class StarsComponent {
  /** What each is called, from one star to five. */
  readonly labels = input.required<readonly string[]>();
  readonly locked = input(false, { transform: booleanAttribute });
  readonly size = input(18);
  /** 0 until one is chosen. */
  readonly score = model(0);
  /** The star under the pointer, or 0. */
  readonly pointed = output<number>();

  protected readonly name = `qx-stars-${++instances}`;
  private readonly under = signal(0);
  /**
   * 0 means no star, so it falls through to the score. With a score of 2 and the pointer at star
   * 4, four are lit, and two again once it leaves.
   */
  protected readonly shown = computed(() => this.under() || this.score());

  protected point(star: number): void {
    // While locked, the pointer neither changes the preview nor reports anything.
    if (this.locked()) return;
    this.under.set(star);
    this.pointed.emit(star);
  }
}
