import { dateTimeValue } from '#shared/forms/evaluation/dates';
import { type AppFieldType, fieldTypeFacts } from '#shared/forms/field-types';
import type { AnyFormField } from '#shared/forms/field-value';
import { isEmptyValue } from '#shared/forms/form-values';
import { numberOf } from '#shared/forms/numbers';
import type { ValidationRule } from '#shared/forms/validation-rule';

type Limits = Pick<AnyFormField, 'min' | 'max' | 'minLength' | 'maxLength'>;

/** What holds for a type where its field says nothing else. */
const USUAL: Partial<Record<AppFieldType, Limits>> = {
  percentage: { min: 0, max: 100 },
  year: { min: 1, max: 9999 },
  pin: { minLength: 4, maxLength: 8 },
};

export function limitsOf({ type, min, max, minLength, maxLength }: AnyFormField): Limits {
  const usual = USUAL[type] ?? {};
  return {
    min: min ?? usual.min,
    max: max ?? usual.max,
    minLength: minLength ?? usual.minLength,
    maxLength: maxLength ?? usual.maxLength,
  };
}

/**
 * The limits of a field, and what its type asks for, as rules for its value. One that can't be read
 * holds nothing back.
 */
export function limitRules(field: AnyFormField): ValidationRule[] {
  const { min, max, minLength, maxLength } = limitsOf(field);
  const { family, first, read } = fieldTypeFacts(field.type);
  const isTime = family === 'time';
  const isText = family === 'input' && first === 'text' && read !== 'unchanged';
  const rules: [ValidationRule['type'], unknown][] = [];
  if (isTime) rules.push(['date-min', min], ['date-max', max]);
  if (family === 'number') rules.push(['min', min], ['max', max]);
  if (isText) rules.push(['min-length', minLength], ['max-length', maxLength]);
  const limits: ValidationRule[] = rules
    .filter(([, limit]) => !isEmptyValue(limit))
    .filter(([, limit]) => Number.isFinite(isTime ? dateTimeValue(limit) : numberOf(limit)))
    .map(([type, value]) => ({ id: type, type, value }));
  // A rule of the field's own has its own message.
  const isAddress =
    field.type === 'email' && !field.validation?.some(({ type }) => type === 'email');
  return isAddress ? [...limits, { id: 'email', type: 'email' }] : limits;
}
