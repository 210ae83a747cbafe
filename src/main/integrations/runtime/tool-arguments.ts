/*
 * Turns the loosely typed arguments of a tool call into their declared types. A table picks the
 * converter by type; a converter answers undefined to refuse, and normalizeToolArgument alone
 * turns that into an error. Integers build on the reading of numbers, and lists on that of
 * objects.
 */
import { NonRetryableError } from '#shared/errors';
import type { ApiValueType } from '#shared/records/api-endpoint';
import { isLongNumber, parseExactJson, plainText } from '#shared/workflow/json-value';

/** Models and workflows often write a number or a list as text. */

export const missingToolArgument = (value: unknown): boolean =>
  value == null || (typeof value === 'string' && value.trim() === '');

/** The value in its declared type. Fails for what is none of it. */
export function normalizeToolArgument(name: string, value: unknown, type: ApiValueType): unknown {
  if (value == null) return value;
  const converted = CONVERSIONS[type](value);
  // Compares with undefined because 0, false and "" are valid results.
  if (converted !== undefined) return converted;
  throw new NonRetryableError(`Argument "${name}" must be ${type}.`);
}

const CONVERSIONS: Readonly<Record<ApiValueType, (value: unknown) => unknown>> = {
  string: (value) => (typeof value === 'object' ? undefined : plainText(value)),
  number: toNumber,
  integer: toInteger,
  boolean(value) {
    const written = plainText(value).trim().toLowerCase();
    if (typeof value === 'boolean') return value;
    return typeof value === 'string' && /^(?:true|false)$/.test(written)
      ? written === 'true'
      : undefined;
  },
  object: toObject,
  array(value) {
    const list = toObject(value);
    return Array.isArray(list) ? list : undefined;
  },
};

function toNumber(value: unknown): number | string | undefined {
  // As a number, the long id of one record could become that of another.
  if (typeof value === 'string' && isLongNumber(value.trim())) return value.trim();
  // Number('') would be 0, so blank text stays text and is refused below.
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

function toInteger(value: unknown): number | string | undefined {
  // Number.MAX_SAFE_INTEGER has 16 digits, so text of that length or more is kept instead of
  // rounded.
  if (typeof value === 'string' && /^\s*-?\d{16,}\s*$/.test(value)) return value.trim();
  const number = toNumber(value);
  // Number.isInteger is false for text, so other long text that toNumber kept is refused.
  return Number.isInteger(number) ? number : undefined;
}

function toObject(value: unknown): object | undefined {
  const parsed = typeof value === 'string' ? parseExactJson(value) : value;
  return typeof parsed === 'object' && parsed !== null ? parsed : undefined;
}
