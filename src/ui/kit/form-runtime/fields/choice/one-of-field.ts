import { Component } from '@angular/core';

import { FieldDirective } from '../../field-control';

/** One of a few choices, all in view: as a list, or as buttons in a row. */
@Component({
  selector: 'qx-one-of-field',
  host: { '[class.buttons]': "field().type === 'button-group'" },
  template: `
    @for (choice of control().choices(); track choice.value) {
      <label class="qx-choice" [class.selected]="choice.value === text()">
        <input
          type="radio"
          [name]="control().id"
          [attr.aria-invalid]="isInvalid() || null"
          [disabled]="isLocked()"
          [checked]="choice.value === text()"
          (change)="set(choice.value)"
        />
        {{ choice.label }}
      </label>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: 0 var(--qx-space-4);
    }

    .qx-choice {
      min-height: var(--qx-control);
    }

    :host(.buttons) {
      gap: 2px;
      width: fit-content;
      max-width: 100%;
      padding: 2px;
      border: 1px solid var(--qx-border-strong);
      border-radius: var(--qx-radius);
    }

    :host(.buttons) .qx-choice {
      position: relative;
      min-height: calc(var(--qx-control) - 6px);
      padding-inline: 0.75rem;
      border-radius: 6px;
      color: var(--qx-text-muted);
      font-weight: 500;
    }

    :host(.buttons) .qx-choice:hover {
      background: var(--qx-hover);
    }

    :host(.buttons) .selected {
      background: var(--qx-selected);
      color: var(--qx-text);
    }

    /* Still there for the keyboard: the whole button shows its focus. */
    :host(.buttons) input {
      position: absolute;
      inset: 0;
      width: 100%;
      height: 100%;
      border: 0;
      border-radius: inherit;
      background: none;
    }

    :host(.buttons) input::before {
      display: none;
    }
  `,
})
export class OneOfFieldComponent extends FieldDirective {}
