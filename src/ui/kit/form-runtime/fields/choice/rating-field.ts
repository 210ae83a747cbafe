/*
 * Turns the text of the field into a number for the star control, and hands a chosen score back to
 * set.
 */
import { Component, computed } from '@angular/core';

import { StarsComponent } from '../../../small/stars';
import { FieldDirective } from '../../field-control';

const LABELS = ['1 star', '2 stars', '3 stars', '4 stars', '5 stars'];

/** One to five stars. */
@Component({
  selector: 'qx-rating-field',
  imports: [StarsComponent],
  template: `
    <qx-stars
      [labels]="labels"
      [size]="22"
      [locked]="isLocked()"
      [score]="rating()"
      (scoreChange)="set($event)"
    />
  `,
})
export class RatingFieldComponent extends FieldDirective {
  protected readonly labels = LABELS;
  /**
   * An empty text gives 0, as Number('') is 0.
   */
  protected readonly rating = computed(() => Number(this.text()));
}
