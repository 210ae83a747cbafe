import { Directive, computed, input, output } from '@angular/core';

import type { AppFormField } from '#shared/records/app';

import type { Change } from '../../../../services/editing/record-editing';

/** A part of the settings of one field. It keeps no copy: whoever owns the field makes the changes. */
@Directive()
export abstract class FieldPartDirective {
  readonly field = input.required<AppFormField>();
  readonly changed = output<Change<AppFormField>>();

  protected readonly type = computed(() => this.field().type);

  protected set(values: Partial<AppFormField>): void {
    this.changed.emit((field) => void Object.assign(field, values));
  }
}

/** What a number field holds: nothing while it is empty. */
export const numberIn = ({ value }: HTMLInputElement): number | undefined =>
  value === '' ? undefined : Number(value);
