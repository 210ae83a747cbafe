import { Component } from '@angular/core';

import { FieldDirective } from '../../field-control';

/** A number between two others, chosen by eye. */
@Component({
  selector: 'qx-range-field',
  template: `
    @let item = field();
    <input
      #slider
      type="range"
      [id]="control().id"
      [min]="item.min ?? 0"
      [max]="item.max ?? 100"
      [step]="item.step ?? 1"
      [attr.aria-invalid]="isInvalid() || null"
      [attr.aria-describedby]="control().noteId"
      [disabled]="isLocked()"
      [value]="text() || (item.min ?? 0)"
      (input)="set(slider.valueAsNumber)"
    />
    <output [attr.for]="control().id">{{ text() || (item.min ?? 0) }}</output>
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--qx-space-3);
      align-items: center;
      min-height: var(--qx-control);
    }

    input {
      flex: 1;
      min-width: 0;
      accent-color: var(--qx-fill);
      cursor: pointer;
    }

    output {
      min-width: 3ch;
      font-size: var(--qx-type-control);
      font-variant-numeric: tabular-nums;
      text-align: end;
    }
  `,
})
export class RangeFieldComponent extends FieldDirective {}
