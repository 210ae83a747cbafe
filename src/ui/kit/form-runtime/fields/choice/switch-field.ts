import { Component } from '@angular/core';

import { FieldDirective } from '../../field-control';

/** Yes or no. */
@Component({
  selector: 'qx-switch-field',
  template: `
    @let isSwitch = field().type === 'toggle';
    <label class="qx-choice">
      <input
        #box
        type="checkbox"
        [class.qx-switch]="isSwitch"
        [id]="control().id"
        [attr.aria-label]="field().label"
        [attr.aria-required]="control().required() || null"
        [attr.aria-invalid]="isInvalid() || null"
        [attr.aria-describedby]="control().noteId"
        [disabled]="isLocked()"
        [checked]="value() === true"
        (change)="set(box.checked)"
      />
      @if (isSwitch) {
        <span aria-hidden="true">{{ value() === true ? 'Enabled' : 'Disabled' }}</span>
      } @else {
        <span class="name">
          {{ field().label }}
          @if (control().required()) {
            <span class="required" aria-hidden="true">*</span>
          }
        </span>
      }
    </label>
  `,
  styles: `
    .qx-choice {
      min-height: var(--qx-control);
    }

    .name {
      display: var(--own-name);
    }

    .required {
      color: var(--qx-danger);
    }
  `,
})
export class SwitchFieldComponent extends FieldDirective {}
