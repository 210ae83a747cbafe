/**
 * Puts a button beside a projected text field, through which the user picks a variable that is
 * written into the field. A mouse press or a keyboard click leads to insert, which notes the
 * selection, waits for the picker, replaces the noted range and reports the change by an input
 * event. The __decorate function applies the component's metadata to the class.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Dialog } from '@angular/cdk/dialog';
import { Component, ElementRef, ViewEncapsulation, inject, input } from '@angular/core';
import { IconComponent } from '../../../kit/icon/icon';
import { WorkflowEditing } from '../editing/workflow-editing';
import { pickVariable } from '../variables/pick-variable';
/** Around a text field: a button that puts a variable where the caret stands, over what is selected. */
let VariableFieldComponent = class VariableFieldComponent {
    dialog = inject(Dialog);
    editing = inject(WorkflowEditing);
    element = inject(ElementRef).nativeElement;
    groups = input.required();
    /**
     * True while a picker is open, so that a second press opens no other. It is reset in finally,
     * so a pick that fails does not block the button.
     */
    isPicking = false;
    /** Already on the press: the field keeps its focus, and with it its caret. */
    onPress(event) {
        event.preventDefault();
        if (event.button === 0)
            void this.insert();
    }
    /** By keyboard, there was no press. */
    onClick({ detail }) {
        // A mouse click has a detail of 1 or more and was served by the press already; one made
        // with Enter or Space has 0.
        if (detail === 0)
            void this.insert();
    }
    async insert() {
        const field = this.element.querySelector('.qx-input');
        if (!field || this.isPicking)
            return;
        this.isPicking = true;
        // Read before the wait, so the text goes where the caret stood when the picker was asked
        // for.
        const { selectionStart, selectionEnd, value } = field;
        const text = await pickVariable(this.dialog, {
            groups: this.groups(),
            readOnly: false,
            workflowId: this.editing.workflow()?.id ?? '',
        }).finally(() => (this.isPicking = false));
        if (text === undefined)
            return;
        // With "Hello name" and 6 to 10 selected, the picked text replaces "name". A null
        // selection falls back to the end of the text.
        field.setRangeText(text, selectionStart ?? value.length, selectionEnd ?? value.length, 'end');
        const caret = field.selectionEnd;
        // setRangeText fires no event of its own, so without this one the listeners for input
        // would not learn of the new text.
        field.dispatchEvent(new Event('input', { bubbles: true }));
        // The caret was read before the event, whose listeners may rewrite the value and move it.
        // By the next frame the field may have left the page, hence the check.
        requestAnimationFrame(() => {
            if (!field.isConnected)
                return;
            field.focus();
            field.setSelectionRange(caret, caret);
        });
    }
};
VariableFieldComponent = __decorate([
    Component({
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
], VariableFieldComponent);
export { VariableFieldComponent };
