/*
 * Draws a labelled text field, on one line or several, and keeps `value` in step with the typing.
 * The label wraps the control, so the two are tied without an id.
 */
import { Component, booleanAttribute, input, model } from '@angular/core';

/** A named field for a text: a line, or as many as `rows` says. */
@Component({
  selector: 'qx-text-field',
  template: `
    <label class="qx-field">
      <span class="qx-label">{{ label() }}</span>
      @if (rows()) {
        <textarea
          #area
          class="qx-input"
          [class.qx-mono]="code()"
          [spellcheck]="!code()"
          [rows]="rows()"
          [maxLength]="most()"
          [placeholder]="placeholder()"
          [value]="value()"
          (input)="value.set(area.value)"
        ></textarea>
      } @else {
        <input
          #line
          class="qx-input"
          autocomplete="off"
          [class.qx-mono]="code()"
          [spellcheck]="!code()"
          [maxLength]="most()"
          [placeholder]="placeholder()"
          [value]="value()"
          (input)="value.set(line.value)"
        />
      }
    </label>
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
  `,
})
export class TextFieldComponent {
  readonly label = input.required<string>();
  /**
   * Two-way: each keystroke sets it, which also emits `valueChange`. The blocks use that to merge
   * the text into their form.
   */
  readonly value = model.required<string>();
  readonly placeholder = input('');
  /**
   * 0 gives a single-line input; 3 gives a textarea three rows high.
   */
  readonly rows = input(0);
  /** How many characters fit. */
  readonly most = input(2000);
  /** A machine reads it. */
  readonly code = input(false, { transform: booleanAttribute });
}
