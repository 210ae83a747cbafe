import { calendarDay, twoDigits } from '#shared/dashboards/date-value';

export const MINUTE_MS = 60_000;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;

export const MINUTES_A_DAY = 24 * 60;

/** The local time without a zone, as "2026-09-25T14:10:00". */
export function isoTime(date: Date): string {
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return `${calendarDay(date)}T${time}`;
}

/** The same time by the clock, whole days later: some days have 23 hours, others 25. */
export function addDays(date: Date, days: number): Date {
  const later = new Date(date);
  later.setDate(later.getDate() + Math.trunc(days));
  return later;
}

export const addMinutes = (date: Date, minutes: number): Date =>
  new Date(date.getTime() + minutes * MINUTE_MS);

export const startOfDay = (date: Date): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate());

export const earlier = (one: Date, other: Date): Date => (one < other ? one : other);

/** Days by the calendar, from one local day to another. */
export const daysFrom = (start: Date, end: Date): number => dayNumber(end) - dayNumber(start);

const dayNumber = (date: Date): number =>
  Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS;
