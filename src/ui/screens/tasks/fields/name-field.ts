import {
  Component,
  type ElementRef,
  booleanAttribute,
  input,
  output,
  viewChild,
} from '@angular/core';

import { MAX_TASK_NAME_CHARS } from '#shared/records/task';

import { FieldErrorComponent } from '../../../kit/small/field-error';

let instances = 0;

/** What a task or a schedule is called. */
@Component({
  selector: 'qx-name-field',
  imports: [FieldErrorComponent],
  host: { class: 'qx-field' },
  template: `
    <label class="qx-label" [for]="id">Name</label>
    <input
      #field
      class="qx-input"
      autocomplete="off"
      [maxLength]="longest"
      [id]="id"
      [placeholder]="placeholder()"
      [value]="name()"
      [attr.aria-invalid]="!!error()"
      (input)="nameChange.emit(field.value)"
      (paste)="onPaste($event)"
    />
    <qx-field-error [message]="error() ?? ''" />
    <ng-content />
  `,
})
export class NameFieldComponent {
  readonly name = input.required<string>();
  readonly error = input<string>();
  readonly placeholder = input('Task name');
  /** The form has room for a text that is more than a name. */
  readonly takesLongText = input(false, { transform: booleanAttribute });
  readonly nameChange = output<string>();
  /** A text that was pasted here and is more than a name. */
  readonly longText = output<string>();

  protected readonly longest = MAX_TASK_NAME_CHARS;

  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  protected readonly id = `qx-name-field-${++instances}`;

  /** A line of text would lose its breaks and its end. */
  protected onPaste(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData('text/plain').trim() ?? '';
    const { value, selectionStart, selectionEnd } = this.field().nativeElement;
    const kept = value.length - ((selectionEnd ?? 0) - (selectionStart ?? 0));
    if (!text.includes('\n') && kept + text.length <= this.longest) return;
    if (!this.takesLongText()) return;
    event.preventDefault();
    this.longText.emit(text);
  }

  focus(): void {
    this.field().nativeElement.focus({ preventScroll: true });
  }
}
