import type { AppFormField } from '#shared/records/app';

/** An optional field over the whole width, unless `facts` say otherwise. */
export const formField = (
  id: string,
  key: string,
  label: string,
  type: AppFormField['type'],
  facts: Partial<AppFormField> = {},
): AppFormField => ({ id, key, label, type, required: false, width: 'full', ...facts });
