/*
 * Connects a form field to the moment input: the state of the control goes in as bindings, and
 * what is emitted goes to set() unchanged, so NaN for a half-typed moment reaches the field as
 * well.
 */
import { Component, computed } from '@angular/core';

import { FieldDirective } from '../../field-control';
import { MomentInputComponent, type MomentType } from './moment-input';

/** A day, a time, both, a month or a week. */
@Component({
  selector: 'qx-time-field',
  imports: [MomentInputComponent],
  template: `
    @let item = field();
    <qx-moment-input
      [type]="type()"
      [inputId]="control().id"
      [noteId]="control().noteId"
      [min]="item.min"
      [max]="item.max"
      [required]="control().required()"
      [invalid]="isInvalid()"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
      [value]="value()"
      (valueChange)="set($event)"
    />
  `,
})
export class TimeFieldComponent extends FieldDirective {
  /**
   * The cast checks nothing at run time, so this component fits only fields whose type is one of
   * MomentType.
   */
  protected readonly type = computed(() => this.field().type as MomentType);
}
