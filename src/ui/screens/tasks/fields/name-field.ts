import { Component, type ElementRef, input, output, viewChild } from '@angular/core';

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
    />
    <qx-field-error [message]="error() ?? ''" />
    <ng-content />
  `,
})
export class NameFieldComponent {
  readonly name = input.required<string>();
  readonly error = input<string>();
  readonly placeholder = input('Task name');
  readonly nameChange = output<string>();

  protected readonly longest = MAX_TASK_NAME_CHARS;

  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  protected readonly id = `qx-name-field-${++instances}`;

  focus(): void {
    this.field().nativeElement.focus({ preventScroll: true });
  }
}
