import { shortened } from '#shared/text/start-of';
import {
  type JsonRecord,
  isLongNumber,
  isRecord,
  readExactJson,
} from '#shared/workflow/json-value';

/** Variables as the user sees them: a type and a text. */

export const VARIABLE_TYPES = ['string', 'number', 'boolean', 'object', 'array', 'null'] as const;
export type VariableType = (typeof VARIABLE_TYPES)[number];

const LONGEST_PREVIEW = 60;

export function typeOfValue(value: unknown): VariableType {
  if (value === null) return 'null';
  if (Array.isArray(value)) return 'array';
  const type = typeof value;
  return type === 'number' || type === 'boolean' || type === 'object' ? type : 'string';
}

/** What the value's field shows. */
export const textOfValue = (value: unknown): string =>
  typeof value === 'string' ? value : JSON.stringify(value, null, 2);

export function previewOf(value: unknown): string {
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  return shortened(text, LONGEST_PREVIEW);
}

/** Throws a sentence for the user when the text is no value of the type. */
export function valueOfText(type: VariableType, text: string): unknown {
  switch (type) {
    case 'string':
      return text;
    case 'number':
      return numberOf(text);
    case 'boolean':
      return text === 'true';
    case 'null':
      return null;
    case 'array': {
      const value = readExactJson(text);
      if (Array.isArray(value)) return value;
      throw new Error('Array values must use JSON square brackets, for example ["one", "two"].');
    }
    case 'object': {
      const value = readExactJson(text);
      if (isRecord(value)) return value;
      throw new Error('Object values must use JSON braces, for example {"enabled": true}.');
    }
  }
}

/** The value in another type: what it says where that can be kept, else a beginning. */
export function convertValue(value: unknown, type: VariableType): unknown {
  if (type === 'boolean') return ['true', '1', 'yes'].includes(textOfValue(value).toLowerCase());
  if (type === 'string') return value === null ? '' : textOfValue(value);
  try {
    return valueOfText(type, textOfValue(value));
  } catch {
    return { number: 0, array: [], object: {}, null: null }[type];
  }
}

/** In the order that they had. */
export const renameKey = (record: JsonRecord, key: string, name: string): JsonRecord =>
  Object.fromEntries(
    Object.entries(record).map(([each, value]) => [each === key ? name : each, value]),
  );

function numberOf(text: string): number {
  if (isLongNumber(text.trim())) {
    throw new Error('A number would lose the last of these digits. Choose the type "string".');
  }
  const value = Number(text);
  if (text.trim() && Number.isFinite(value)) return value;
  throw new Error('Number values must be finite numbers, for example 42 or 0.5.');
}
