import { Component } from '@angular/core';

import { SelectComponent } from '../../../select/select';
import { FieldDirective } from '../../field-control';

/** One of a list of choices. */
@Component({
  selector: 'qx-select-field',
  imports: [SelectComponent],
  template: `
    <qx-select
      [ariaLabel]="field().label || field().key"
      [placeholder]="text() || field().placeholder || 'Select…'"
      [options]="control().choices()"
      [searchable]="control().choices().length > 7"
      [disabled]="isLocked()"
      [invalid]="isInvalid()"
      [value]="text()"
      (valueChange)="set($event ?? '')"
    />
  `,
})
export class SelectFieldComponent extends FieldDirective {}
