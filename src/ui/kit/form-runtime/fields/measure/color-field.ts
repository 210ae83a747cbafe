import { Component, computed } from '@angular/core';

import { FieldDirective } from '../../field-control';

/** A colour, picked or written. */
@Component({
  selector: 'qx-color-field',
  template: `
    <input
      #picker
      type="color"
      aria-label="Pick a colour"
      [disabled]="isLocked()"
      [value]="picked()"
      (input)="set(picker.value)"
    />
    <input
      #line
      class="qx-input qx-mono"
      spellcheck="false"
      autocomplete="off"
      placeholder="#3b82f6"
      [id]="control().id"
      [attr.aria-invalid]="isInvalid() || null"
      [attr.aria-describedby]="control().noteId"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
      [value]="text()"
      (input)="write(line)"
    />
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--qx-space-2);
    }

    input[type='color'] {
      flex: none;
      width: 2.5rem;
      height: var(--qx-control);
      padding: 3px;
      border: 1px solid var(--qx-border-strong);
      border-radius: var(--qx-radius);
      background: var(--qx-surface);
      cursor: pointer;
    }

    ::-webkit-color-swatch-wrapper {
      padding: 0;
    }

    ::-webkit-color-swatch {
      border: 0;
      border-radius: var(--qx-radius-small);
    }
  `,
})
export class ColorFieldComponent extends FieldDirective {
  /** The picker knows six digits only. */
  protected readonly picked = computed(() =>
    /^#[\da-f]{6}$/i.test(this.text()) ? this.text().toLowerCase() : '#000000',
  );
}
