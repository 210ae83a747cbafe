import { Dialog } from '@angular/cdk/dialog';
import { Component, ElementRef, ViewEncapsulation, inject, input } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { WorkflowEditing } from '../editing/workflow-editing';
import { pickVariable } from '../variables/pick-variable';
import type { VariableGroup } from '../variables/variable-group';

/** Around a text field: a button that puts a variable where the caret stands, over what is selected. */
@Component({
  selector: 'qx-variable-field',
  imports: [IconComponent],
  template: `
    <ng-content />
    @if (groups().length > 0) {
      <button
        type="button"
        class="qx-icon-button qx-icon-button-small"
        title="Insert variable"
        aria-label="Insert a variable"
        aria-haspopup="dialog"
        (mousedown)="onPress($event)"
        (click)="onClick($event)"
      >
        <qx-icon name="code" [size]="14" />
      </button>
    }
  `,
  styleUrl: './variable-field.css',
  // The field belongs to the host, and makes room for the button.
  encapsulation: ViewEncapsulation.None,
})
export class VariableFieldComponent {
  private readonly dialog = inject(Dialog);
  private readonly editing = inject(WorkflowEditing);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly groups = input.required<readonly VariableGroup[]>();
  private isPicking = false;

  /** Already on the press: the field keeps its focus, and with it its caret. */
  protected onPress(event: MouseEvent): void {
    event.preventDefault();
    if (event.button === 0) void this.insert();
  }

  /** By keyboard, there was no press. */
  protected onClick({ detail }: MouseEvent): void {
    if (detail === 0) void this.insert();
  }

  private async insert(): Promise<void> {
    const field = this.element.querySelector<HTMLInputElement | HTMLTextAreaElement>('.qx-input');
    if (!field || this.isPicking) return;
    this.isPicking = true;
    const { selectionStart, selectionEnd, value } = field;
    const text = await pickVariable(this.dialog, {
      groups: this.groups(),
      readOnly: false,
      workflowId: this.editing.workflow()?.id ?? '',
    }).finally(() => (this.isPicking = false));
    if (text === undefined) return;
    field.setRangeText(text, selectionStart ?? value.length, selectionEnd ?? value.length, 'end');
    const caret = field.selectionEnd;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    requestAnimationFrame(() => {
      if (!field.isConnected) return;
      field.focus();
      field.setSelectionRange(caret, caret);
    });
  }
}
