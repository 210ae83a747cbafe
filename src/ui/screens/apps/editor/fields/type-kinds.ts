import type { AppFieldType } from '#shared/forms/field-types';
import { fieldTypeFacts } from '#shared/forms/field-types';

const familyOf = (type: AppFieldType) => fieldTypeFacts(type).family;
const isNumeric = (type: AppFieldType): boolean => familyOf(type) === 'number';

/** Which settings a type of field has. */
export const KINDS_OF_TYPES = {
  isNumeric,
  hasBounds: (type: AppFieldType): boolean => isNumeric(type) || familyOf(type) === 'time',
  /** People write as much as they like, unless it is limited. */
  hasLength(type: AppFieldType): boolean {
    const { family, read } = fieldTypeFacts(type);
    const isTyped = family === 'input' && ['text', 'json'].includes(read);
    return isTyped && !['color', 'signature'].includes(type);
  },
};
