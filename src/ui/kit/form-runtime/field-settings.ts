import type { AnyFormField } from '#shared/forms/field-value';
import type { AppFormField } from '#shared/records/app';

/** A field at any depth. What only fields at the top can have is missing below. */
export type FieldSettings = AnyFormField & Partial<Omit<AppFormField, keyof AnyFormField>>;
