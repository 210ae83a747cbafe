/*
 * Draws the heading of a repeating field from texts that its owner has prepared, and changes no
 * rows itself. A click on the button only emits, and the owner has to append the row. The button's
 * add class matters beyond styling: createRowFocus() looks for it when it finds no control at the
 * place it was given.
 */
import { Component, booleanAttribute, input, output } from '@angular/core';

import { IconComponent } from '../../../icon/icon';
import type { FieldControl } from '../../field-control';

/** Names a repeating field, counts its rows and adds one. */
@Component({
  selector: 'qx-rows-header',
  imports: [IconComponent],
  template: `
    <span class="qx-label" [id]="control().labelId"
      >{{ control().field.label }}
      @if (control().required()) {
        <span class="required" aria-hidden="true">*</span>
      }
    </span>
    <span class="qx-hint">{{ count() }}</span>
    <button
      type="button"
      class="qx-button qx-button-small add"
      [title]="'Add ' + singular()"
      [disabled]="cannotAdd()"
      (click)="add.emit()"
    >
      <qx-icon name="plus" [size]="14" />Add {{ singular() }}
    </button>
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-2);
      align-items: center;
    }

    .required {
      color: var(--qx-danger);
    }

    button {
      margin-inline-start: auto;
    }
  `,
})
export class RowsHeaderComponent {
  /**
   * Its labelId becomes the id of the label, by which a group such as the array field names
   * itself.
   */
  readonly control = input.required<FieldControl>();
  readonly count = input.required<string>();
  readonly singular = input.required<string>();
  readonly cannotAdd = input(false, { transform: booleanAttribute });
  readonly add = output();
}
