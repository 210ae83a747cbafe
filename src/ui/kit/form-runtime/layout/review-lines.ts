import { isContainer } from '#shared/forms/field-types';
import { reviewText } from '#shared/forms/field-value';
import { isEmptyValue, valueOfKey } from '#shared/forms/form-values';
import { recordOf } from '#shared/workflow/json-value';

import type { FieldSettings } from '../field-settings';
import { servicesOf } from '../fields/api/api-services';

/** The value as people read it: rows as lines, with the names of what is in them. */
export function reviewLines(field: FieldSettings, value: unknown): string {
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  const { type, itemFields = [] } = field;
  if (type === 'api' && !isEmptyValue(value)) {
    return servicesOf(value)
      .map(
        ({ name, apis }) =>
          `${name}: ${apis.map(({ apiName }) => apiName).join(', ') || 'no APIs'}`,
      )
      .join('\n');
  }
  // A picked item brings all that it is made of.
  if (type === 'catalog') {
    const { title, id } = recordOf(value);
    return reviewText(field, title || id);
  }
  if (!isContainer(type) || isEmptyValue(value)) return reviewText(field, value);
  return [value]
    .flat()
    .map((row) =>
      itemFields
        .map((member) => [member, valueOfKey(recordOf(row), member.key)] as const)
        .filter(([, part]) => !isEmptyValue(part))
        .map(([member, part]) => `${member.label}: ${reviewLines(member, part)}`)
        .join(', '),
    )
    .join('\n');
}
