import { Component, input } from '@angular/core';

import { IconComponent } from '../icon/icon';

/** The error under a form field, read out as soon as it shows. */
@Component({
  selector: 'qx-field-error',
  imports: [IconComponent],
  template: `@if (message()) {
    <p class="qx-field-error" role="alert"><qx-icon name="alert" [size]="13" />{{ message() }}</p>
  }`,
  styles: `
    /* Takes no place, nor a gap of its own, while there is nothing to say. */
    :host:empty {
      display: none;
    }
  `,
})
export class FieldErrorComponent {
  readonly message = input('');
}
