import {
  calendarDay,
  calendarMonth,
  calendarYear,
  toDate,
  twoDigits,
} from '#shared/dashboards/date-value';
import type { DateBucket, DimensionField } from '#shared/dashboards/definition';
import {
  type DataRecord,
  recordFieldValue,
  valueNumber,
  valueText,
} from '#shared/dashboards/record-value';

/** The group of records without a value. */
export const UNKNOWN = 'Unknown';

export const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

const DAY_MS = 86_400_000;

/** The text of the group that a record falls into. */
export function dimensionKey(record: DataRecord, dimension: DimensionField | undefined): string {
  const value = recordFieldValue(record, dimension?.field);
  if (dimension?.binSize) return binLabel(value, dimension.binSize) ?? UNKNOWN;
  if (dimension?.dateBucket) return bucketDate(value, dimension.dateBucket);
  return valueText(value) || UNKNOWN;
}

/** The range of that width which holds the number, such as "5–10"; its start belongs to it. */
export function binLabel(value: unknown, size: number): string | undefined {
  const number = valueNumber(value);
  if (!(size > 0) || !Number.isFinite(number)) return undefined;
  const position = number / size;
  const nearest = Math.round(position);
  // 0.3 / 0.1 is a little less than 3, and still 0.3 begins a range of its own.
  const isStart = Math.abs(position - nearest) < 1e-12 * Math.max(1, Math.abs(position));
  const bin = isStart ? nearest : Math.floor(position);
  return `${rounded(bin * size)}–${rounded((bin + 1) * size)}`;
}

const rounded = (number: number) => Number(number.toFixed(6));

/** The period in which a date lies, in local time. */
export function bucketDate(value: unknown, unit: DateBucket): string {
  if (!value) return UNKNOWN;
  const date = toDate(value);
  if (!date) return valueText(value);
  switch (unit) {
    case 'hour_of_day':
      return twoDigits(date.getHours());
    case 'day_of_week':
      return WEEKDAYS[(date.getDay() + 6) % 7] ?? UNKNOWN;
    case 'hour':
      return `${calendarDay(date)} ${twoDigits(date.getHours())}:00`;
    case 'week':
      return isoWeek(date);
    case 'month':
      return calendarMonth(date);
    case 'quarter':
      return `${calendarYear(date)}-Q${Math.floor(date.getMonth() / 3) + 1}`;
    case 'year':
      return calendarYear(date);
    default:
      return calendarDay(date);
  }
}

/** A week belongs to the year in which its Thursday lies. */
function isoWeek(date: Date): string {
  const daysSinceMonday = (date.getDay() + 6) % 7;
  const thursday = new Date(
    date.getFullYear(),
    date.getMonth(),
    date.getDate() - daysSinceMonday + 3,
  );
  const firstOfYear = new Date(thursday.getFullYear(), 0);
  // Rounded, because a change of the clock makes a day longer or shorter.
  const daysInYear = Math.round((thursday.getTime() - firstOfYear.getTime()) / DAY_MS);
  return `${calendarYear(thursday)}-W${twoDigits(Math.floor(daysInYear / 7) + 1)}`;
}

/** How two group texts follow each other; nothing when they have no order of their own. */
export function compareDimensionValues(
  a: string,
  b: string,
  dimension: DimensionField | undefined,
): number | undefined {
  if (dimension?.dateBucket === 'day_of_week') return WEEKDAYS.indexOf(a) - WEEKDAYS.indexOf(b);
  if (dimension?.binSize) return (Number.parseFloat(a) || 0) - (Number.parseFloat(b) || 0);
  if (dimension?.dateBucket) return Number(a > b) - Number(a < b);
  const difference = valueNumber(a) - valueNumber(b);
  return Number.isNaN(difference) ? undefined : difference;
}

/** The values in their own order when they have one, else as they came. */
export function orderDimensionValues(
  values: readonly string[],
  dimension: DimensionField | undefined,
): readonly string[] {
  const areOrdered = values.every((value) => compareDimensionValues(value, value, dimension) === 0);
  if (!areOrdered) return values;
  return values.toSorted((a, b) => compareDimensionValues(a, b, dimension) ?? 0);
}

/** What a limit leaves of ordered groups: the latest periods of a calendar, else the first groups. */
export function limitGroups<Group>(
  groups: readonly Group[],
  limit: number,
  dimension: DimensionField | undefined,
): readonly Group[] {
  if (!(limit > 0)) return groups;
  const bucket = dimension?.dateBucket;
  const isCalendar = bucket && bucket !== 'hour_of_day' && bucket !== 'day_of_week';
  return isCalendar ? groups.slice(-limit) : groups.slice(0, limit);
}
