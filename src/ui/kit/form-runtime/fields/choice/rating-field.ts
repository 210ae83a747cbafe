import { Component, computed } from '@angular/core';

import { IconComponent } from '../../../icon/icon';
import { FieldDirective } from '../../field-control';

/** One to five stars. */
@Component({
  selector: 'qx-rating-field',
  imports: [IconComponent],
  template: `
    @for (star of stars; track star) {
      <label [class.active]="star <= rating()">
        <input
          type="radio"
          [name]="control().id"
          [attr.aria-label]="star === 1 ? '1 star' : star + ' stars'"
          [disabled]="isLocked()"
          [checked]="star === rating()"
          (change)="set(star)"
        />
        <qx-icon name="star" [size]="22" />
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

    qx-icon {
      pointer-events: none;
    }

    .active {
      color: var(--qx-data-warning);
      --qx-icon-fill: currentcolor;
    }

    /* As the pointer moves, the stars show what a click would choose. */
    :host(:hover) label:not(:has(:disabled)) {
      color: var(--qx-data-warning);
    }

    label:hover ~ label {
      color: var(--qx-text-faint) !important;
    }

    input {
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
export class RatingFieldComponent extends FieldDirective {
  protected readonly stars = [1, 2, 3, 4, 5];
  protected readonly rating = computed(() => Number(this.text()));
}
