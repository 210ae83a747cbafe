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
      height: 1.25rem;
      border-radius: var(--qx-radius);
      background: none;
      appearance: none;
      cursor: pointer;
    }

    ::-webkit-slider-runnable-track {
      height: 4px;
      border-radius: 2px;
      background: var(--qx-border-strong);
    }

    ::-webkit-slider-thumb {
      width: 1rem;
      height: 1rem;
      margin-block-start: -6px;
      border-radius: 50%;
      background: var(--qx-fill);
      appearance: none;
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
