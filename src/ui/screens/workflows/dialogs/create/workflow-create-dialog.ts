/*
 * Keeps the form in one signal that begins as the shared defaults, and merges each partial change
 * into a fresh copy. Confirming trims and checks that form, and closes the dialog with the trimmed
 * copy if no error came of it. Otherwise the dialog stays open, and its errors stand until the
 * next confirm.
 */
import { DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  afterNextRender,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { NoticeChoiceComponent } from '../../notice-choice';
import { categoryOptions } from '../../workflow-choices';
import { type FormErrors, NEW_FORM, type WorkflowForm, checkForm, trimmed } from './workflow-form';

/** Asks for the basics of a new workflow. Closes with them, or with null. */
@Component({
  selector: 'qx-workflow-create-dialog',
  imports: [
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    NoticeChoiceComponent,
    SelectComponent,
  ],
  host: { class: 'qx-dialog' },
  templateUrl: './workflow-create-dialog.html',
  styleUrl: './workflow-create-dialog.css',
})
export class WorkflowCreateDialogComponent {
  private readonly dialog = inject<DialogRef<WorkflowForm | null>>(DialogRef);
  private readonly name = viewChild.required<ElementRef<HTMLInputElement>>('name');

  protected readonly start = NEW_FORM;
  protected readonly form = signal(NEW_FORM);
  protected readonly errors = signal<FormErrors>({});
  protected readonly categories = categoryOptions();

  constructor() {
    afterNextRender(() => this.name().nativeElement.focus());
  }

  /**
   * Spreading leaves NEW_FORM untouched, which matters because it is also the start value of the
   * next dialog.
   */
  protected set(changes: Partial<WorkflowForm>): void {
    this.form.update((form) => ({ ...form, ...changes }));
  }

  protected confirm(): void {
    // The signal keeps the typed spaces; a name of three spaces is checked as '' and refused.
    const form = trimmed(this.form());
    const errors = checkForm(form);
    this.errors.set(errors);
    // A field that passes has no key at all, so no keys means no errors.
    if (Object.keys(errors).length === 0) this.close(form);
  }

  protected close(result: WorkflowForm | null): void {
    this.dialog.close(result);
  }
}
