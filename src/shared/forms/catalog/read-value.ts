import { recordFieldValue } from '#shared/dashboards/record-value';
import { readGroupedNumber } from '#shared/text/grouped-number';

// Reading the records of catalogs, which come from anywhere. None of these throws.

/** The value at a dotted path, "$" standing for the record itself. Letter case matters only where it has to. */
export function readPath(source: unknown, path: string): unknown {
  let value = source;
  for (const segment of path
    .trim()
    .replace(/^\$\.?/, '')
    .split('.')) {
    const name = segment.trim();
    if (!name) continue;
    if (Array.isArray(value)) value = /^\d+$/.test(name) ? value[Number(name)] : undefined;
    else value = recordFieldValue(value, name);
  }
  return value ?? undefined;
}

/** A plain value as text. Records, lists and missing values are empty. */
export function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  return value instanceof Date && !Number.isNaN(value.getTime()) ? value.toISOString() : '';
}

/** A number, also out of a text with a currency and separators. "1.234,50 €" has a decimal comma. */
export function asNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' ? numberIn(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

function numberIn(text: string): number | undefined {
  // "Fr. 12.-" has marks that don't belong to the number.
  const digits = text.replace(/[.,]-*(?!\d)|[^\d.,-]/g, '');
  if (!digits) return undefined;
  return readGroupedNumber(digits) ?? Number(digits.replaceAll(',', ''));
}

/** The trimmed text, unless it is blank or none. */
export const nonEmpty = (value: unknown): string | undefined =>
  typeof value === 'string' ? value.trim() || undefined : undefined;

/** The nearest whole number within the bounds, or `fallback` for what is no number. */
export function clampInteger(value: unknown, min: number, max: number, fallback: number): number {
  const number = Number(value);
  return Number.isFinite(number) ? Math.min(max, Math.max(min, Math.round(number))) : fallback;
}
