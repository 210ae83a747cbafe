/*
 * Edits a record of names and values as text with one pair to a line. NAME_VALUE_LINES converts in
 * both directions, and each keystroke stores the text as typed and emits the values read from it.
 */
import { Component, input, output } from '@angular/core';

import { valueText } from '#shared/dashboards/record-value';

import { type WrittenForm, typed } from '../typed';

type NameValues = Readonly<Record<string, unknown>>;

/** One pair in a line, such as "status = open". What has no name yet is left out. */
export const NAME_VALUE_LINES: WrittenForm<NameValues, string> = {
  // Values become text here and come back from read as strings, whatever type they had before.
  write: (values) =>
    Object.entries(values)
      .map(([name, value]) => `${name} = ${valueText(value)}`)
      .join('\n'),
  // A line is split at its first equals sign, so "a = b=c" gives a the value "b=c". Lines without
  // a sign or without a name are dropped, "a =" gives an empty value, and the later of two equal
  // names wins.
  read: (text) =>
    Object.fromEntries(
      text
        .split('\n')
        .map((line) => /^\s*([^=]*?)\s*=\s*(.*?)\s*$/.exec(line))
        .flatMap((match) => (match?.[1] ? [[match[1], match[2] ?? '']] : [])),
    ),
};

/** Edits names with their values as lines of text. */
@Component({
  selector: 'qx-name-values',
  template: `
    <textarea
      #lines
      class="qx-input qx-mono"
      rows="3"
      spellcheck="false"
      [attr.aria-label]="label()"
      [placeholder]="placeholder()"
      [value]="text()"
      (input)="type(lines.value)"
    ></textarea>
  `,
})
export class NameValuesComponent {
  readonly values = input<NameValues>({});
  readonly label = input.required<string>();
  readonly placeholder = input('');
  readonly valuesChange = output<NameValues>();

  protected readonly text = typed(() => this.values(), NAME_VALUE_LINES);

  protected type(text: string): void {
    // Keeps half-written lines in the field, since the emitted values do not contain them.
    this.text.set(text);
    this.valuesChange.emit(NAME_VALUE_LINES.read(text));
  }
}
