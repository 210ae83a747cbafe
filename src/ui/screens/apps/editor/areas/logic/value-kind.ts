import { type AppFieldType, fieldTypeFacts, isChoice } from '#shared/forms/field-types';
import type { AppFormField } from '#shared/records/app';
import { plainText } from '#shared/workflow/json-value';

/** How a value of a field is entered where no form runs. */
export type ValueKind = 'text' | 'number' | 'day' | 'switch' | 'choice' | 'list';

/** `isPart` asks for what is compared: of several answers, that is one. */
export function valueKind(field: AppFormField | undefined, isPart: boolean): ValueKind {
  if (!field) return 'text';
  const { family, first } = fieldTypeFacts(field.type);
  if (first === 'off') return 'switch';
  if (field.type === 'date') return 'day';
  if (first === 'list' && !isPart) return 'list';
  const { optionSource, options = [] } = field;
  const isFixed = !optionSource || optionSource.type === 'static';
  if (isChoice(field.type) && isFixed && options.length > 0) return 'choice';
  return family === 'number' ? 'number' : 'text';
}

/** What the field can hold, of the text that was entered for it. */
export function valueOf(text: string, kind: ValueKind): unknown {
  if (kind === 'list') {
    return text
      .split(',')
      .map((part) => part.trim())
      .filter(Boolean);
  }
  if (kind === 'switch') return text === 'true';
  const number = Number(text);
  return kind === 'number' && text.trim() !== '' && Number.isFinite(number) ? number : text;
}

/** How the values of a type are written that nobody could guess. */
const EXAMPLES: Partial<Record<AppFieldType, string>> = {
  time: '14:30',
  'datetime-local': '2027-01-31T14:30',
  month: '2027-01',
  week: '2027-W05',
};

export function exampleOf(field: AppFormField | undefined, kind: ValueKind): string {
  if (kind === 'list') return 'One, two, three';
  return (field && EXAMPLES[field.type]) ?? 'Value';
}

export const textOf = (value: unknown): string => [value].flat().map(plainText).join(', ');
