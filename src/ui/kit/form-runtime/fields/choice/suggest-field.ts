/*
 * Puts a text input with suggestions on a field. The choices of the control are offered as
 * suggestions, and whatever the input reports goes to set unchecked.
 */
import { Component, computed } from '@angular/core';

import { SuggestInputComponent } from '../../../select/suggest-input';
import { FieldDirective } from '../../field-control';

/** A text, with suggestions. Anything else can be typed too. */
@Component({
  selector: 'qx-suggest-field',
  imports: [SuggestInputComponent],
  template: `
    <qx-suggest-input
      [inputId]="control().id"
      [label]="field().label"
      [placeholder]="placeholder()"
      [describedBy]="control().noteId"
      [suggestions]="control().choices()"
      [required]="control().required()"
      [invalid]="isInvalid()"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
      [value]="text()"
      (valueChange)="set($event)"
    />
  `,
})
export class SuggestFieldComponent extends FieldDirective {
  /**
   * The field's own placeholder wins. An empty one counts as none, because of ||, and then the
   * type decides between the two default prompts.
   */
  protected readonly placeholder = computed(
    () =>
      this.field().placeholder ||
      (this.field().type === 'autocomplete' ? 'Start typing…' : 'Search or select…'),
  );
}
