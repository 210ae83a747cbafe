import { isContainer, isInput } from '#shared/forms/field-types';
import type { AnyFormField } from '#shared/forms/field-value';

/** How many values a form asks for. A field with inner fields counts as those. */
export const countFormInputFields = (fields: readonly AnyFormField[]): number =>
  fields.reduce((count, { type, itemFields }) => {
    if (!isInput(type)) return count;
    const asksMembers = isContainer(type) && itemFields?.length;
    return count + (asksMembers ? countFormInputFields(itemFields) : 1);
  }, 0);
