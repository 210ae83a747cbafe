/**
 * A JSON value as text. Unlike `String`, it gives the empty text for a missing value and never
 * throws, whatever names an object holds.
 */
export function plainText(value: unknown): string {
  if (value == null) return '';
  if (Array.isArray(value)) return value.map(plainText).join(',');
  return typeof value === 'object' ? '[object Object]' : String(value);
}
