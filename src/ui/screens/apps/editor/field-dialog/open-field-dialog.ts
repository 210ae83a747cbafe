import type { Dialog } from '@angular/cdk/dialog';

import type { AppFieldType } from '#shared/forms/field-types';
import type { NestedFormField } from '#shared/forms/field';
import type { AppFormField } from '#shared/records/app';

import { openDialog } from '../../../../kit/dialog/open-dialog';

interface Part {
  readonly id: string;
  readonly title: string;
}

export interface FieldDialogData {
  /** The field to change. Absent for a new one. */
  readonly field?: AppFormField | NestedFormField;
  /** The group or list that the field is inside. */
  readonly parentField?: AppFormField;
  readonly isNew: boolean;
  readonly initialType?: AppFieldType;
  /** Of the fields around it. */
  readonly existingKeys?: readonly string[];
  readonly sections?: readonly Part[];
  readonly pages?: readonly Part[];
}

/** Resolves with the field as it is to be, or with nothing when the user leaves. */
export async function openFieldDialog(
  dialog: Dialog,
  data: FieldDialogData,
): Promise<AppFormField | undefined> {
  const { ChildFieldDialogComponent } = await import('./field-dialog');
  return openDialog(dialog, ChildFieldDialogComponent, {
    data,
    ariaLabel: data.isNew ? 'Add a field' : 'Edit the field',
    autoFocus: '[autofocus]',
  });
}
