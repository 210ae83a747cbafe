/*
 * Offers the control that suits a field's value: a select, a date picker or a text box. The stored
 * value is turned into text for display, and what the user enters is turned back according to the
 * same kind before it is emitted. Plain text is emitted on each keystroke; numbers and lists wait
 * for the change event, so a half-typed '1, ' is not parsed and rewritten under the cursor.
 */
import { Component, booleanAttribute, computed, input, output } from '@angular/core';

import type { AppFormField } from '#shared/records/app';

import { DatePickerComponent } from '../../../../../kit/date/date-picker';
import { SelectComponent } from '../../../../../kit/select/select';
import { labelsOf } from '../../fields/field-edits';
import { exampleOf, textOf, valueKind, valueOf } from './value-kind';

/**
 * The values are strings because the select works with text; `valueOf` turns 'true' into a boolean
 * `true` and anything else into `false`.
 */
const SWITCH = [
  { value: 'true', label: 'On' },
  { value: 'false', label: 'Off' },
];

/** A value for a field, or to compare it with. What the field offers is chosen, not typed. */
@Component({
  selector: 'qx-value-input',
  imports: [DatePickerComponent, SelectComponent],
  template: `
    @if (options(); as options) {
      <qx-select
        ariaLabel="Value"
        placeholder="Choose a value"
        [options]="options"
        [value]="text() || null"
        (valueChange)="$event && enter($event)"
      />
    } @else if (kind() === 'day') {
      <qx-date-picker ariaLabel="Value" [value]="text()" (valueChange)="enter($event)" />
    } @else {
      <input
        #box
        class="qx-input"
        aria-label="Value"
        [placeholder]="example()"
        [value]="text()"
        (input)="kind() === 'text' && enter(box.value)"
        (change)="enter(box.value)"
      />
    }
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
  `,
})
export class ValueInputComponent {
  readonly field = input<AppFormField>();
  readonly value = input<unknown>();
  /** To compare the field with: of several answers, that is one. */
  readonly isPart = input(false, { transform: booleanAttribute });
  readonly entered = output<unknown>();

  protected readonly text = computed(() => textOf(this.value()));
  /**
   * A field with several answers is a 'list' when a value is set, but may be a 'choice' when
   * `isPart` asks for a single answer.
   */
  protected readonly kind = computed(() => valueKind(this.field(), this.isPart()));
  protected readonly example = computed(() => exampleOf(this.field(), this.kind()));
  /** With the stored value, should the field no longer offer it. */
  protected readonly options = computed(() => {
    const field = this.field();
    if (this.kind() === 'switch') return SWITCH;
    if (this.kind() !== 'choice' || !field) return null;
    const labels = labelsOf(field);
    // Labels belong to options by position, so the index must come from the unfiltered list. An
    // option without a label shows its value.
    const offered = (field.options ?? []).map((value, index) => ({
      value,
      label: labels[index] ?? value,
    }));
    const text = this.text();
    // With 'Red' stored and only 'Blue' and 'Green' offered, 'Red' comes first with a hint.
    // Otherwise the select would have no entry for the value in use.
    return !text || offered.some(({ value }) => value === text)
      ? offered
      : [{ value: text, label: text, hint: 'Not offered' }, ...offered];
  });

  /**
   * For a number, '12' is emitted as 12, while '12a' and an empty box are emitted as the text they
   * are.
   */
  protected enter(text: string): void {
    this.entered.emit(valueOf(text, this.kind()));
  }
}
