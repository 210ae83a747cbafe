import { valueText } from '#shared/dashboards/record-value';

const EPOCH = /^\d{10}(\d{3})?(\.\d+)?$/;
const CALENDAR_DATE = /^\d{4}(-\d{2}){0,2}$/;

/** Smaller numbers are years, counts and the like. */
const FIRST_EPOCH_SECOND = 1_000_000_000;
const FIRST_EPOCH_MILLISECOND = 1_000_000_000_000;

/**
 * The point in time that a value names: a date, a time since 1970 in seconds or milliseconds, or a
 * text. Without a zone, texts are local time: "2024-03-01" is midnight here.
 */
export function toDate(value: unknown): Date | undefined {
  if (typeof value === 'boolean') return undefined;
  const text = valueText(value).trim();
  const date =
    typeof value === 'number' || EPOCH.test(text) ? fromEpoch(Number(text)) : fromText(text);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

function fromEpoch(time: number): Date {
  if (time < FIRST_EPOCH_SECOND) return new Date(Number.NaN);
  return new Date(time < FIRST_EPOCH_MILLISECOND ? time * 1000 : time);
}

/** The language reads dates without a time as UTC, which is another day in half of the world. */
function fromText(text: string): Date {
  const firstDay = '-01-01'.slice(text.length - 4);
  return new Date(CALENDAR_DATE.test(text) ? `${text}${firstDay}T00:00` : text);
}

/** The local calendar day, as "2024-03-01". */
export function calendarDay(date: Date): string {
  return `${calendarMonth(date)}-${twoDigits(date.getDate())}`;
}

export function calendarMonth(date: Date): string {
  return `${calendarYear(date)}-${twoDigits(date.getMonth() + 1)}`;
}

export const calendarYear = (date: Date): string => String(date.getFullYear()).padStart(4, '0');

export const twoDigits = (number: number): string => String(number).padStart(2, '0');
