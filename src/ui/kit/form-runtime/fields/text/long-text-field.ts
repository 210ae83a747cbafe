/*
 * Edits longer text in a textarea and, for JSON fields, shows below it whether the text can be
 * parsed. Input is written to the field as it stands, even while the JSON is broken; jsonError()
 * only derives a message from it.
 */
import { Component, computed } from '@angular/core';

import { parseJson } from '#shared/workflow/json-value';

import { FieldErrorComponent } from '../../../small/field-error';
import { FieldDirective } from '../../field-control';

/** A text of several lines, or JSON. */
@Component({
  selector: 'qx-long-text-field',
  imports: [FieldErrorComponent],
  template: `
    @let item = field();
    <textarea
      #area
      class="qx-input"
      [id]="control().id"
      [class.qx-mono]="item.type === 'json' || item.type === 'code'"
      [spellcheck]="item.type === 'textarea'"
      [rows]="item.rows ?? 4"
      [placeholder]="item.placeholder ?? ''"
      [attr.minlength]="item.minLength"
      [attr.maxlength]="item.maxLength"
      [attr.aria-required]="control().required() || null"
      [attr.aria-invalid]="isInvalid() || jsonError() !== '' || null"
      [attr.aria-describedby]="control().noteId"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
      [value]="text()"
      (input)="write(area)"
    ></textarea>
    <qx-field-error [message]="jsonError()" />
  `,
  styles: `
    :host {
      display: grid;
      gap: 0.375rem;
    }
  `,
})
export class LongTextFieldComponent extends FieldDirective {
  /**
   * Empty text is parsed as 0 and so passes, and text of blanks alone is let off by the trim. The
   * comparison is with undefined because null, 0 and false are valid JSON.
   */
  protected readonly jsonError = computed(() => {
    const isBroken = this.field().type === 'json' && parseJson(this.text() || '0') === undefined;
    return isBroken && this.text().trim() ? 'This is not valid JSON yet.' : '';
  });
}
