import { Component, booleanAttribute, input, output } from '@angular/core';

import type { VariableGroup } from './variable-group';

/** A small button beside a field that offers variables. What to do with the text is up to the host. */
@Component({ selector: 'qx-variable-picker', template: '' })
export class VariablePickerComponent {
  readonly groups = input<readonly VariableGroup[]>([]);
  readonly compact = input(false, { transform: booleanAttribute });
  /** "{{ results.userId }}" */
  readonly pick = output<string>();
}
