import { boundedPagination, dataPathOf } from '#shared/connectors/pagination-settings';
import { NonRetryableError } from '#shared/errors';
import type { ApiPagination } from '#shared/records/api-endpoint';
import { isRecord, plainText } from '#shared/workflow/json-value';

import { setQueryParameter } from './query-pairs';
import { megabytes } from './read-response';

/** One answer, as the pager sees it. */
export interface Page {
  readonly ok: boolean;
  readonly status: number;
  /** What was read of it; lists are found in parsed JSON only. */
  readonly body: unknown;
  readonly bytes: number;
}

export interface PagedItems<P extends Page> {
  readonly items: readonly unknown[];
  /** The number of requests. */
  readonly pages: number;
  /** There may be more than the limits allow to fetch. */
  readonly limitReached: boolean;
  /** When it is not ok, the list ends before it. */
  readonly last: P;
  readonly totalBytes: number;
}

interface Collection<P extends Page> {
  readonly pagination: ApiPagination;
  /** Of the first page, which `applyInitialPagination` has prepared. Later pages change it. */
  readonly url: URL;
  readonly first: P;
  readonly fetchPage: (url: URL) => Promise<P>;
  readonly maxTotalBytes: number;
}

/** Puts what the first page needs on its address. */
export function applyInitialPagination(url: URL, pagination: ApiPagination): void {
  if (pagination.type !== 'page') return;
  const { parameter, start, pageSizeParameter, pageSize } = pagination;
  setQueryParameter(url, parameter, String(boundedPagination('start', start)));
  if (pageSizeParameter && pageSize) {
    setQueryParameter(url, pageSizeParameter, String(boundedPagination('pageSize', pageSize)));
  }
}

/** Follows a list from page to page, within its limits. A page that is not ok ends it. */
export async function collectPaginatedItems<P extends Page>({
  pagination,
  url,
  first,
  fetchPage,
  maxTotalBytes,
}: Collection<P>): Promise<PagedItems<P>> {
  const maxPages = boundedPagination('maxPages', pagination.maxPages);
  const maxItems = boundedPagination('maxItems', pagination.maxItems);
  const nextPage = follower(pagination);
  const items: unknown[] = [];
  let found: readonly unknown[] = [];
  let isWhole = false;
  let last = first;
  let pages = 1;
  let totalBytes = first.bytes;
  const end = (limitReached: boolean) => ({ items, pages, limitReached, last, totalBytes });

  while (last.ok) {
    const before = found;
    found = itemsOf(last.body, pagination.itemsPath);
    // A service without a second page may give the first one again.
    if (isWhole && JSON.stringify(found) === JSON.stringify(before)) return end(false);
    items.push(...found.slice(0, maxItems - items.length));
    if (items.length >= maxItems) return end(true);
    const next = nextPage(last.body, found.length);
    if (next === undefined) return end(false);
    isWhole = next.mayBeNone === true;
    if (pages >= maxPages) return end(!isWhole || pages > 1);

    setQueryParameter(url, pagination.parameter, next.value);
    const page = await fetchPage(url);
    pages++;
    totalBytes += page.bytes;
    if (isWhole && [400, 404].includes(page.status)) return end(false);
    last = page;
    if (totalBytes > maxTotalBytes) {
      throw new NonRetryableError(
        `Paginated HTTP response exceeded the ${megabytes(maxTotalBytes)} MB aggregate limit. Lower maxPages or maxItems.`,
      );
    }
  }
  return end(false);
}

interface NextPage {
  readonly value: string;
  /** The list may have ended. */
  readonly mayBeNone?: boolean;
}

/** Tells what to ask for after a page with so many items; undefined after the last one. */
function follower(
  pagination: ApiPagination,
): (body: unknown, count: number) => NextPage | undefined {
  if (pagination.type === 'page') {
    const { pageSize = 0 } = pagination;
    let page = boundedPagination('start', pagination.start);
    let fullest = 0;
    return (_body, count) => {
      // Who gives a round number in place of more may never give more at once.
      const isFull = count >= pageSize || (fullest > 0 ? count >= fullest : count % 5 === 0);
      fullest = Math.max(fullest, count);
      return count > 0 && isFull
        ? { value: String(++page), mayBeNone: count < pageSize }
        : undefined;
    };
  }
  const used = new Set<string>();
  return (body) => {
    const cursor = plainText(valueAtDataPath(body, pagination.cursorPath));
    if (!cursor) return undefined;
    if (used.has(cursor)) {
      throw new Error(
        'Paginated HTTP response repeated a cursor; stopped to prevent an infinite loop.',
      );
    }
    used.add(cursor);
    return { value: cursor };
  };
}

function itemsOf(body: unknown, path: string | undefined): readonly unknown[] {
  const items = valueAtDataPath(body, path);
  if (Array.isArray(items)) return items;
  throw new Error(`Paginated HTTP response expected an array${path ? ` at "${path}"` : ''}.`);
}

/** The value below the names of a path, which lead through objects and not through lists. */
export function valueAtDataPath(value: unknown, path: string | undefined): unknown {
  if (!path) return value;
  return path
    .split('.')
    .reduce<unknown>(
      (place, name) => (isRecord(place) && Object.hasOwn(place, name) ? place[name] : undefined),
      value,
    );
}

/** Settings that somebody wrote by hand. What is no object means that there are none. */
export function normalizeRuntimePagination(value: unknown): ApiPagination | undefined {
  if (!isRecord(value)) return undefined;
  const { type } = value;
  if (type !== 'page' && type !== 'cursor') {
    throw new Error('HTTP pagination type must be page or cursor.');
  }
  const shared = {
    parameter: parameterName(value, 'parameter'),
    itemsPath: value.itemsPath ? dataPath(value, 'itemsPath') : undefined,
    maxPages: boundedPagination('maxPages', value.maxPages),
    maxItems: boundedPagination('maxItems', value.maxItems),
  };
  if (type === 'cursor') return { type, ...shared, cursorPath: dataPath(value, 'cursorPath') };
  return {
    type,
    ...shared,
    start: boundedPagination('start', value.start),
    ...(value.pageSizeParameter
      ? {
          pageSizeParameter: parameterName(value, 'pageSizeParameter'),
          pageSize: boundedPagination('pageSize', value.pageSize),
        }
      : {}),
  };
}

function parameterName(settings: Record<string, unknown>, name: string): string {
  const parameter = plainText(settings[name]).trim();
  if (/^[\w.-]{1,100}$/.test(parameter)) return parameter;
  throw new Error(`HTTP pagination ${name} is invalid.`);
}

function dataPath(settings: Record<string, unknown>, name: string): string {
  const path = dataPathOf(settings[name]);
  if (path) return path;
  throw new Error(`HTTP pagination ${name} is invalid.`);
}
