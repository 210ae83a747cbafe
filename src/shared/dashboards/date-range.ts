import { calendarDay, calendarMonth, calendarYear } from '#shared/dashboards/date-value';

/** Both ends belong to it. */
export interface DateRange {
  readonly start: Date;
  readonly end: Date;
}

const DISTANCE = /^(\d{1,4})\s*([hdwmy])$/;
const HOUR_MS = 3_600_000;

/**
 * The time from then to now that a token such as "today", "30d" or "ytd" stands for; "all" when it
 * lets every date pass; nothing when the value is no such token.
 */
export function resolveRelativeDateRange(
  token: unknown,
  now = new Date(),
): DateRange | 'all' | undefined {
  if (typeof token !== 'string') return undefined;
  const text = token.trim().toLowerCase();
  if (text === 'all' || text === 'all_time') return 'all';
  const start = startOfPeriod(text, now) ?? startOfDistance(text, now);
  return start && { start, end: now };
}

function startOfPeriod(name: string, now: Date): Date | undefined {
  const year = now.getFullYear();
  const month = now.getMonth();
  switch (name) {
    case 'today':
      return new Date(year, month, now.getDate());
    case 'mtd':
    case 'month':
      return new Date(year, month);
    case 'qtd':
    case 'quarter':
      return new Date(year, month - (month % 3));
    case 'ytd':
    case 'year':
      return new Date(year, 0);
    default:
      return undefined;
  }
}

/** Days and weeks keep the time of day; months and years begin with the first of a month. */
function startOfDistance(text: string, now: Date): Date | undefined {
  const [, digits, unit] = DISTANCE.exec(text) ?? [];
  const count = Number(digits);
  const start = new Date(now);
  switch (unit) {
    case 'h':
      return new Date(now.getTime() - count * HOUR_MS);
    case 'd':
    case 'w':
      start.setDate(now.getDate() - count * (unit === 'w' ? 7 : 1));
      return start;
    case 'm':
    case 'y':
      return new Date(now.getFullYear(), now.getMonth() - count * (unit === 'y' ? 12 : 1));
    default:
      return undefined;
  }
}

/** The date that a placeholder stands for. Every other value stays as it is. */
export function resolveDynamicFilterValue(value: unknown, now = new Date()): unknown {
  switch (value) {
    case '{{today}}':
      return calendarDay(now);
    case '{{startOfMonth}}':
      return `${calendarMonth(now)}-01`;
    case '{{startOfYear}}':
      return `${calendarYear(now)}-01-01`;
    default:
      return value;
  }
}
