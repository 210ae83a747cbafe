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
  if (dateFormat === 'relative') return isDay(value) ? formatDays(date) : formatAge(date);
  return date.toLocaleString('en-US', DATE_STYLES.get(dateFormat) ?? SHORT_DATE);
}

/** Clocks differ a little; what comes later than that is no past. */
const FUTURE_SECONDS = 5 * 60;

function formatAge(date: Date): string {
  const seconds = Math.floor((Date.now() - date.getTime()) / 1000);
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (seconds < -FUTURE_SECONDS) return shortDay(date);
  if (seconds < 45) return 'just now';
  if (minutes < 60) return `${minutes}m ago`;
  if (hours < 24) return `${hours}h ago`;
  if (days < 30) return `${days}d ago`;
  return shortDay(date);
}

/** A day without a time has no age in hours. */
function formatDays(date: Date): string {
  const days = Math.round((new Date().setHours(0, 0, 0, 0) - date.getTime()) / 86_400_000);
  if (days === 0) return 'today';
  if (days === 1) return 'yesterday';
  return days > 0 && days < 30 ? `${days}d ago` : shortDay(date);
}

const isDay = (value: unknown) => /^\s*\d{4}-\d\d-\d\d\s*$/.test(valueText(value));

const shortDay = (date: Date) => date.toLocaleString('en-US', { month: 'short', day: 'numeric' });
