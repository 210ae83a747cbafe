import { valueText } from '#shared/dashboards/record-value';

const EPOCH = /^\d{10}(\d{3})?(\.\d+)?$/;
const CALENDAR_DATE = /^\d{4}(-\d{2}){0,2}$/;
/** "31.01.2027" or "31. 1. 2027.", perhaps with a time. Korea begins with the year: "27. 1. 31." */
const DOTTED_DATE =
  /^(\d{1,2})\.\s?(\d{1,2})\.\s?(\d{4}|(?<!\s)\d{2})\.?(?:\s?г\.)?(?:,?\s+(\d{1,2})[:.](\d{2})(?:[:.](\d{2}))?)?$/;
/** China and Japan write "2027年1月31日". */
const EAST_ASIAN_DATE = /^(\d{4})年(\d{1,2})月(\d{1,2})日/;
const DIGITS_AND_DOTS = /^(?!\d{4}\.)[\d.]+$/;
const WEEKDAY_OR_MONTH =
  /^(?:(?:sun|mon|tue(?:s)?|wed(?:nes)?|thu(?:rs?)?|fri|sat(?:ur)?)(?:day)?|jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)(?![a-z])/i;

/** Smaller numbers are years, counts and the like. */
const FIRST_EPOCH_SECOND = 1_000_000_000;
const FIRST_EPOCH_MILLISECOND = 1_000_000_000_000;

/**
 * The point in time that a value names: a date, a time since 1970 in seconds or milliseconds, or a
 * text. Without a zone, texts are local time: "2024-03-01" is midnight here.
 */
export function toDate(value: unknown): Date | undefined {
  if (typeof value === 'boolean') return undefined;
  const text = valueText(value).trim().replace(EAST_ASIAN_DATE, '$1/$2/$3');
  const date =
    typeof value === 'number' || EPOCH.test(text) ? fromEpoch(Number(text)) : fromText(text);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

function fromEpoch(time: number): Date {
  if (time < FIRST_EPOCH_SECOND) return new Date(Number.NaN);
  return new Date(time < FIRST_EPOCH_MILLISECOND ? time * 1000 : time);
}

function fromText(text: string): Date {
  if (CALENDAR_DATE.test(text)) {
    // The language reads dates without a time as UTC, which is another day in half of the world.
    return new Date(`${text}${'-01-01'.slice(text.length - 4)}T00:00`);
  }
  const dotted = DOTTED_DATE.exec(text);
  if (dotted) return fromDotted(dotted.slice(1).map(Number));
  // The language takes "7", "1.2.3" and "Room 7" for days, too.
  const words = text.replace(/^\d{1,2}\s+/, '');
  const namesDay = WEEKDAY_OR_MONTH.test(words);
  const isNone = DIGITS_AND_DOTS.test(text) || (/^\D/.test(text) && !namesDay);
  // It also adds a year where there is none: "1-5" is a range, and "5%" a share.
  const hasYear = /\d{3}|\d\D+\d+\D+\d/.test(text);
  return new Date(isNone || !(hasYear || namesDay) ? Number.NaN : text);
}

function fromDotted([day = 0, month = 0, year = 0, ...time]: readonly number[]): Date {
  const [hour = 0, minute = 0, second = 0] = time.map((part) => part || 0);
  const date = new Date(year < 100 ? 2000 + year : year, month - 1, day, hour, minute, second);
  // The language makes 3 March of 31 February.
  return date.getDate() === day && date.getMonth() === month - 1 ? date : new Date(Number.NaN);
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
