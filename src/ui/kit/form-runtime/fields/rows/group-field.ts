import { Component } from '@angular/core';

import { FieldDirective } from '../../field-control';
import { FormFieldComponent } from '../../form-field';

/** Fields whose values belong together. */
@Component({
  selector: 'qx-group-field',
  imports: [FormFieldComponent],
  template: `
    @for (member of field().itemFields; track member.id) {
      <qx-form-field [field]="member" [owner]="control()" />
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: var(--field-gap);
      padding: var(--qx-space-4);
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius);
    }
  `,
})
export class GroupFieldComponent extends FieldDirective {}
