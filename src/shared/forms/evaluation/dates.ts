import { valueText } from '#shared/forms/form-values';

/**
 * The time that a date of any field stands for, in local time, or NaN. A month, a week or a year is
 * its first day, and a time alone one of a fixed day.
 */
export function dateTimeValue(value: unknown): number {
  const text = valueText(value).trim();
  const [, year, month = '01', day = '01'] = /^(\d{4})(?:-(\d\d))?(?:-(\d\d))?$/.exec(text) ?? [];
  if (year) return Date.parse(`${year}-${month}-${day}T00:00`);
  if (/^\d\d:\d\d/.test(text)) return Date.parse(`1970-01-01T${text}`);
  const [, weekYear, week] = /^(\d{4})-W(\d\d)$/.exec(text) ?? [];
  return weekYear && week ? mondayOf(Number(weekYear), Number(week)) : Date.parse(text);
}

/** The week of 4 January is the first of its year. */
function mondayOf(year: number, week: number): number {
  const fourth = new Date(year, 0, 4);
  return fourth.setDate(4 - ((fourth.getDay() + 6) % 7) + (week - 1) * 7);
}

/** Whole years from a date to today, or null when it is none. */
export function ageAt(date: unknown, now = new Date()): number | null {
  const born = new Date(dateTimeValue(date));
  if (Number.isNaN(born.getTime())) return null;
  const birthday = new Date(now.getFullYear(), born.getMonth(), born.getDate());
  return now.getFullYear() - born.getFullYear() - (now < birthday ? 1 : 0);
}
