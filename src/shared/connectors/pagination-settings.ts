import type { ApiPagination } from '#shared/records/api-endpoint';
import { isRecord, plainText } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/** How far the settings of a list may go; they can come from elsewhere than the user's own editor. */
const LIMITS = {
  maxPages: { least: 1, most: 50, usual: 20 },
  maxItems: { least: 1, most: 10_000, usual: 10_000 },
  start: { least: 0, most: 1_000_000, usual: 1 },
  pageSize: { least: 1, most: 1000, usual: 100 },
} as const;

/** The nearest allowed whole number, or the usual one for what is none. */
export function boundedPagination(name: keyof typeof LIMITS, value: unknown): number {
  const { least, most, usual } = LIMITS[name];
  const number = value == null ? NaN : Number(value);
  return Number.isInteger(number) ? Math.min(Math.max(number, least), most) : usual;
}

/** The names that lead to a value, with dots between; undefined for what is no such path. */
export function dataPathOf(value: unknown): string | undefined {
  const path = plainText(value).trim();
  const isPath = path
    .split('.')
    .every((segment) => /^[\w-]+$/.test(segment) && !unsafeVariableKeys.has(segment));
  return isPath ? path : undefined;
}

/** Settings as they are stored; undefined for what cannot be followed. */
export function normalizePagination(value: unknown): ApiPagination | undefined {
  if (!isRecord(value)) return undefined;
  const parameter = plainText(value.parameter).trim();
  if (!parameter) return undefined;
  const itemsPath = dataPathOf(value.itemsPath);
  const shared = {
    parameter,
    ...(itemsPath && { itemsPath }),
    maxPages: boundedPagination('maxPages', value.maxPages),
    maxItems: boundedPagination('maxItems', value.maxItems),
  };
  if (value.type === 'cursor') {
    const cursorPath = dataPathOf(value.cursorPath);
    return cursorPath === undefined ? undefined : { type: 'cursor', ...shared, cursorPath };
  }
  if (value.type !== 'page') return undefined;
  const pageSizeParameter = plainText(value.pageSizeParameter).trim();
  return {
    type: 'page',
    ...shared,
    start: boundedPagination('start', value.start),
    ...(pageSizeParameter && {
      pageSizeParameter,
      pageSize: boundedPagination('pageSize', value.pageSize),
    }),
  };
}
