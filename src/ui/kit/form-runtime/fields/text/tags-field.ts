/*
 * Turns comma-separated text into a list of tags and back. The text on show is kept apart from the
 * value, since the list has no place for a comma or blank just typed.
 */
import { Component, linkedSignal } from '@angular/core';

import { plainText } from '#shared/workflow/json-value';

import { FieldDirective, rowsOf } from '../../field-control';

/**
 * Blank parts are dropped and repeated tags stay: "a, ,b,a," gives a, b and a.
 */
const tagsIn = (text: string): string[] => text.split(',').flatMap((tag) => tag.trim() || []);

/** A list of words, written with commas. */
@Component({
  selector: 'qx-tags-field',
  template: `
    <input
      #line
      class="qx-input"
      autocomplete="off"
      [id]="control().id"
      [placeholder]="field().placeholder || 'Enter comma-separated tags'"
      [attr.aria-required]="control().required() || null"
      [attr.aria-invalid]="isInvalid() || null"
      [attr.aria-describedby]="control().noteId"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
      [value]="typed()"
      (input)="setDelimitedValues(line.value)"
    />
  `,
})
export class TagsFieldComponent extends FieldDirective {
  /** As it was typed, blanks and all, while it says the same as the value. */
  protected readonly typed = linkedSignal<string, string>({
    source: () => rowsOf(this.value()).map(plainText).join(', '),
    // After typing "a, " the value is just a, which the typed text still says, so its comma stays.
    // A different list from elsewhere replaces the text.
    computation: (tags, previous) =>
      previous && tagsIn(previous.value).join(', ') === tags ? previous.value : tags,
  });

  protected setDelimitedValues(text: string): void {
    this.typed.set(text);
    this.set(tagsIn(text));
  }
}
