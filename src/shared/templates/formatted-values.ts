import { readJson } from '#shared/templates/documents/json-document';
import { readNumber } from '#shared/templates/values';
import { plainText } from '#shared/workflow/json-value';

/** Yes and no, numbers and JSON as templates write them. */

export function formatBoolean(value: unknown): 'Yes' | 'No' {
  return plainText(value).toLowerCase() === 'true' ? 'Yes' : 'No';
}

/** With that many digits behind the point, when `decimals` is given. No number stays as it is. */
export function formatTemplateNumber(value: unknown, decimals?: string): string {
  const number = readNumber(value);
  if (!Number.isFinite(number)) return plainText(value);
  if (decimals === undefined) return String(number);
  return number.toFixed(Math.min(Math.max(parseInt(decimals, 10) || 0, 0), 100));
}

/** A text is read as JSON first. */
export function templateJson(value: unknown, indentation = 0): string {
  const data = typeof value === 'string' ? readJson(value) : value;
  const indent = Number.isFinite(indentation) ? Math.min(Math.floor(indentation), 8) : 2;
  const json: string | undefined = JSON.stringify(data, null, indent);
  if (json === undefined) throw new Error('Value cannot be represented as JSON.');
  return json;
}

const OPERATIONS = {
  add: (a: number, b: number) => a + b,
  subtract: (a: number, b: number) => a - b,
  multiply: (a: number, b: number) => a * b,
  divide: (a: number, b: number) => a / b,
};
export type ArithmeticOperation = keyof typeof OPERATIONS;

/** The empty text when there is no result. */
export function templateArithmetic(
  operation: ArithmeticOperation,
  a: number,
  b: number,
): number | '' {
  const hasResult = Number.isFinite(a) && Number.isFinite(b) && !(operation === 'divide' && !b);
  if (!hasResult) return '';
  const result = OPERATIONS[operation](a, b);
  if (Number.isInteger(result)) return result;
  // A number has fifteen digits that mean something: 100 - 99.9 is 0.1, not 0.09999999999999432.
  const isSum = operation === 'add' || operation === 'subtract';
  const largest = isSum ? Math.max(Math.abs(a), Math.abs(b)) : Math.abs(result);
  const decimals = 14 - Math.floor(Math.log10(largest));
  return Number(result.toFixed(Math.min(Math.max(decimals, 0), 100)));
}
