import {
  type DateRange,
  resolveDynamicFilterValue,
  resolveRelativeDateRange,
} from '#shared/dashboards/date-range';
import { calendarDay, toDate } from '#shared/dashboards/date-value';
import type {
  FilterBinding,
  GlobalFilter,
  WidgetFilter,
  WidgetQuery,
} from '#shared/dashboards/definition';
import {
  type DataRecord,
  isBlank,
  recordFieldValue,
  valueNumber,
  valueText,
} from '#shared/dashboards/record-value';

/** The current values of a dashboard's filters, by their keys. */
export type GlobalFilterValues = Readonly<Record<string, unknown>>;

/**
 * How the first value compares with the second, as numbers or else as dates: -1, 0 or 1. A day equals
 * all times of it. Nothing when they cannot be compared.
 */
export function compareOrdered(rowValue: unknown, targetValue: unknown): number | undefined {
  const difference = valueNumber(rowValue) - valueNumber(targetValue);
  if (!Number.isNaN(difference)) return Math.sign(difference);
  const date = toDate(rowValue);
  const target = toDate(targetValue);
  if (!date || !target) return undefined;
  const time = isDay(targetValue) ? new Date(date).setHours(0, 0, 0, 0) : date.getTime();
  return Math.sign(time - target.getTime());
}

/** Whether a record meets a condition. One without a value lets every record pass. */
export const evaluateFilter = (record: DataRecord, filter: WidgetFilter): boolean =>
  filterBy(filter)(record);

/** The records that meet all conditions. */
export function matchingRecords(
  records: readonly DataRecord[],
  filters: readonly WidgetFilter[],
): readonly DataRecord[] {
  if (filters.length === 0) return records;
  const tests = filters.map(filterBy);
  return records.filter((record) => tests.every((test) => test(record)));
}

/** What a condition asks for is worked out once, and not for each of many records. */
function filterBy({
  field,
  operator,
  value: given,
}: WidgetFilter): (record: DataRecord) => boolean {
  const target = resolveDynamicFilterValue(given);
  if (isUnset(target)) return () => true;
  const test = valueTest(operator, target);
  return (record) => test(recordFieldValue(record, field));
}

function valueTest(
  operator: WidgetFilter['operator'],
  target: unknown,
): (value: unknown) => boolean {
  const wanted = valueText(target).toLowerCase();
  const lowerCase = (value: unknown) => valueText(value).toLowerCase();
  const range = operator === 'not_equals' ? undefined : resolveRelativeDateRange(target);
  if (range === 'all') return () => true;
  if (range && operator !== 'contains' && operator !== 'not_contains') {
    // "month" may also be the name of a plan, and "3D" that of a printer.
    return (value) => liesWithin(value, range) || lowerCase(value) === wanted;
  }
  switch (operator) {
    case 'equals':
    case 'not_equals': {
      const isWholeDay = isDay(wanted);
      const equals = (value: unknown) =>
        lowerCase(value) === wanted || (isWholeDay && dayOf(value) === wanted);
      return (value) => equals(value) === (operator === 'equals');
    }
    case 'contains':
      return (value) => lowerCase(value).includes(wanted);
    case 'not_contains':
      return (value) => !lowerCase(value).includes(wanted);
    case 'greater_than':
      return (value) => compareOrdered(value, target) === 1;
    case 'less_than':
      return (value) => compareOrdered(value, target) === -1;
    case 'greater_or_equal':
      return (value) => isAtLeast(value, target);
    case 'less_or_equal':
      return (value) => isAtMost(value, target);
    case 'in':
    case 'not_in': {
      const chosen = new Set(choices(target));
      return (value) => chosen.has(valueText(value)) === (operator === 'in');
    }
    case 'between':
      return (value) => !Array.isArray(target) || target.length !== 2 || liesBetween(value, target);
    default:
      return () => true;
  }
}

const isDay = (value: unknown) => /^\d{4}-\d{2}-\d{2}$/.test(valueText(value).trim());

function dayOf(value: unknown): string | undefined {
  const date = toDate(value);
  return date && calendarDay(date);
}

/** A list from which nothing is chosen restricts nothing either. */
const isUnset = (value: unknown) => isBlank(value) || (Array.isArray(value) && value.length === 0);

function liesWithin(value: unknown, { start, end }: DateRange): boolean {
  const date = toDate(value);
  return date !== undefined && date >= start && date <= end;
}

const isAtLeast = (value: unknown, bound: unknown) => (compareOrdered(value, bound) ?? -1) >= 0;
const isAtMost = (value: unknown, bound: unknown) => (compareOrdered(value, bound) ?? 1) <= 0;

/** Between numbers, a missing value counts as 0. */
function liesBetween(value: unknown, bounds: readonly unknown[]): boolean {
  const [number, least, most] = [value, ...bounds].map((bound) => (isBlank(bound) ? 0 : bound));
  return isAtLeast(number, least) && isAtMost(number, most);
}

/** The values of a condition that takes several, also when somebody typed them in one line. */
export function choices(target: unknown): string[] {
  if (Array.isArray(target)) return target.map(valueText);
  return valueText(target)
    .split(',')
    .map((choice) => choice.trim());
}

/**
 * The query with the values of the dashboard's filters in it: in the conditions that ask for one, and
 * in a condition of its own for every other binding whose filter is set.
 */
export function applyDashboardFilters(
  query: WidgetQuery,
  bindings: readonly FilterBinding[],
  values: GlobalFilterValues,
  globalFilters: readonly GlobalFilter[] = [],
): WidgetQuery {
  const own = query.filters.map((filter) => {
    const key = (filter.isDynamic && filter.dynamicFilterKey) || '';
    return Object.hasOwn(values, key) ? { ...filter, value: values[key] } : filter;
  });
  const searches = new Set(
    globalFilters.filter(({ controlType }) => controlType === 'text_search').map(({ key }) => key),
  );
  const bound = bindings
    .filter((binding) => !query.filters.some((filter) => covers(filter, binding)))
    .map(({ globalFilterKey, targetFieldKey }) => {
      const value = Object.hasOwn(values, globalFilterKey) ? values[globalFilterKey] : undefined;
      // Nobody types a whole text to find it.
      const operator = searches.has(globalFilterKey) ? 'contains' : operatorFor(value);
      return { field: targetFieldKey, value, operator };
    })
    .filter(({ value }) => !isUnset(value));
  return { ...query, filters: [...own, ...bound] };
}

const covers = (filter: WidgetFilter, binding: FilterBinding) =>
  filter.isDynamic === true &&
  filter.dynamicFilterKey === binding.globalFilterKey &&
  filter.field === binding.targetFieldKey;

function operatorFor(value: unknown): WidgetFilter['operator'] {
  if (Array.isArray(value)) return 'in';
  return resolveRelativeDateRange(value) ? 'between' : 'equals';
}
