import { toDate } from '#shared/dashboards/date-value';
import { NOTHING } from '#shared/dashboards/format-value';
import { valueText } from '#shared/dashboards/record-value';

const SHORT_DATE = { month: 'short', day: 'numeric', year: 'numeric' } as const;

const DATE_STYLES = new Map<string, Intl.DateTimeFormatOptions>([
  ['full_date', { ...SHORT_DATE, month: 'long' }],
  ['short_datetime', { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' }],
  ['full_datetime', { ...SHORT_DATE, hour: 'numeric', minute: '2-digit', second: '2-digit' }],
]);

/**
 * A date as widgets show it, in local time: as "short_date", "full_date", "short_datetime",
 * "full_datetime", "relative" or "iso". What is no date stays as it is.
 */
export function formatDateValue(value: unknown, dateFormat = 'short_date'): string {
  if (!value) return NOTHING;
  const date = toDate(value);
  if (!date) return valueText(value);
  if (dateFormat === 'iso') return date.toISOString();
  if (dateFormat === 'relative') return formatAge(date);
  return date.toLocaleString('en-US', DATE_STYLES.get(dateFormat) ?? SHORT_DATE);
}

function formatAge(date: Date): string {
  const seconds = Math.floor((Date.now() - date.getTime()) / 1000);
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (seconds < 45) return 'just now';
  if (minutes < 60) return `${minutes}m ago`;
  if (hours < 24) return `${hours}h ago`;
  if (days < 30) return `${days}d ago`;
  return date.toLocaleString('en-US', { month: 'short', day: 'numeric' });
}
