/*
 * Draws a one-line input whose type and sample text depend on the type of the field, and writes
 * what is typed straight to the field. The limits from limitsOf() become attributes of the
 * element. A signature is plain text here, with a note about its meaning below.
 */
import { Component, computed } from '@angular/core';

import { limitsOf } from '#shared/forms/field-limits';
import type { AppFieldType } from '#shared/forms/field-types';

import { FieldDirective } from '../../field-control';

interface Line {
  readonly type?: 'email' | 'password' | 'tel' | 'url';
  readonly placeholder?: string;
}

/**
 * A placeholder set on the field goes before these, but an empty one does not. Both password and
 * pin hide what is typed.
 */
const LINES: Partial<Record<AppFieldType, Line>> = {
  email: { type: 'email', placeholder: 'name@example.com' },
  password: { type: 'password', placeholder: '••••••••' },
  pin: { type: 'password', placeholder: '• • • •' },
  tel: { type: 'tel', placeholder: '+1 555 000 0000' },
  url: { type: 'url', placeholder: 'https://' },
};

/** A line of text. */
@Component({
  selector: 'qx-text-field',
  template: `
    @let item = field();
    <input
      #line
      class="qx-input"
      autocomplete="off"
      [id]="control().id"
      [type]="kind().type ?? 'text'"
      [placeholder]="item.placeholder || (kind().placeholder ?? '')"
      [attr.minlength]="limits().minLength"
      [attr.maxlength]="limits().maxLength"
      [attr.aria-required]="control().required() || null"
      [attr.aria-invalid]="isInvalid() || null"
      [attr.aria-describedby]="control().noteId"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
      [value]="text()"
      (input)="write(line)"
    />
    @if (item.type === 'signature') {
      <p class="qx-hint">Typing your name represents your electronic signature.</p>
    }
  `,
  styles: `
    .qx-hint {
      margin-block-start: 0.375rem;
    }
  `,
})
export class TextFieldComponent extends FieldDirective {
  /**
   * Types without an entry get an empty object, which the template turns into a plain text input
   * without a placeholder of its own.
   */
  protected readonly kind = computed(() => LINES[this.field().type] ?? {});
  protected readonly limits = computed(() => limitsOf(this.field()));
}
