import type { ValueFormat } from '#shared/dashboards/definition';
import { isBlank, valueNumber, valueText } from '#shared/dashboards/record-value';

/** Shown where there is no value. */
export const NOTHING = '—';

const DEFAULT_DECIMALS = new Map([
  ['currency', 2],
  ['percent', 1],
]);
/** An average of 4.46 is no 4. */
const AUTOMATIC = { maximumFractionDigits: 2 };
const BYTE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

/** A value as widgets show it. What is no number stays as it is. */
export function formatValue(value: unknown, format?: ValueFormat | null): string {
  if (isBlank(value)) return NOTHING;
  const number = valueNumber(value);
  // "$1,200" says more than 1200.
  const isWritten = typeof value === 'string' && !format && Number.isNaN(Number(value));
  if (Number.isNaN(number) || isWritten) return valueText(value);
  return `${format?.prefix ?? ''}${formatNumber(number, format ?? {})}${format?.suffix ?? ''}`;
}

function formatNumber(number: number, { type = 'number', ...format }: ValueFormat): string {
  const chosen = digits(format.decimals);
  const decimals = chosen ?? DEFAULT_DECIMALS.get(type) ?? 0;
  switch (type) {
    case 'currency':
      return formatCurrency(number, format.currencyCode || 'USD', decimals);
    case 'percent':
      return `${number.toFixed(decimals)}%`;
    case 'compact':
      return english(number, { notation: 'compact', maximumFractionDigits: 1 });
    case 'bytes':
      return formatBytes(number, chosen);
    case 'duration':
      return formatDuration(number);
    default:
      return english(number, chosen === undefined ? AUTOMATIC : exactly(chosen));
  }
}

/** What is left of a sum of fractions may lie just below zero: that is no "-0". */
const english = (number: number, options: Intl.NumberFormatOptions) =>
  number.toLocaleString('en-US', { ...options, signDisplay: 'negative' });

const exactly = (decimals: number): Intl.NumberFormatOptions => ({
  minimumFractionDigits: decimals,
  maximumFractionDigits: decimals,
});

/** Definitions come from outside, and the language refuses numbers of digits beyond its limits. */
function digits(decimals: unknown): number | undefined {
  const number = valueNumber(decimals);
  return Number.isNaN(number) ? undefined : Math.min(Math.max(Math.trunc(number), 0), 20);
}

function formatCurrency(number: number, currency: string, decimals: number): string {
  try {
    return english(number, { style: 'currency', currency, ...exactly(decimals) });
  } catch {
    // The code is none, such as "EURO".
    return `${currency} ${number.toFixed(decimals)}`;
  }
}

function formatBytes(bytes: number, decimals: number | undefined): string {
  let size = bytes;
  let unit = 0;
  while (size >= 1024 && unit < BYTE_UNITS.length - 1) {
    size /= 1024;
    unit++;
  }
  return `${size.toFixed(decimals ?? (Number.isInteger(size) ? 0 : 1))} ${BYTE_UNITS[unit]}`;
}

function formatDuration(value: number): string {
  const sign = value < 0 ? '-' : '';
  const total = Math.abs(Math.floor(value));
  const hours = Math.floor(total / 3600);
  const minutes = Math.floor((total % 3600) / 60);
  if (hours > 0) return `${sign}${hours}h ${minutes}m`;
  return minutes > 0 ? `${sign}${minutes}m ${total % 60}s` : `${sign}${total}s`;
}
