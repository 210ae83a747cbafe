import { InjectionToken, type Type } from '@angular/core';

import type { AppFieldType } from '#shared/forms/field-types';

import type { FieldDirective } from './field-control';

/** How a type of field is drawn. */
export interface FieldLook {
  readonly component: Type<FieldDirective>;
  /**
   * "label": a label that leads to the control. "group": a name above several controls. "own-name":
   * the component says it. "none": no name, no help and no errors.
   */
  readonly frame: 'label' | 'group' | 'own-name' | 'none';
}

export interface FieldLooks {
  readonly field: (type: string) => FieldLook;
  /** Inside rows and groups. */
  readonly member: (type: AppFieldType) => FieldLook;
}

/** Handed in by the form, since some components draw fields themselves. */
export const FIELD_LOOKS = new InjectionToken<FieldLooks>('FieldLooks');
