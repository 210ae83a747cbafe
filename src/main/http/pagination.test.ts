import { expect, it } from 'vitest';

import type { ApiPagination } from '#shared/records/api-endpoint';

import {
  applyInitialPagination,
  collectPaginatedItems,
  normalizeRuntimePagination,
  type Page,
} from './pagination';

const settings = (more: object): ApiPagination => {
  const pagination = normalizeRuntimePagination({ type: 'page', parameter: 'page', ...more });
  if (!pagination) throw new Error('No settings');
  return pagination;
};

/** Collects from an API that answers with these bodies in turn. Text stands for a failed page. */
async function collect(pagination: ApiPagination, bodies: unknown[], bytes = 1) {
  const url = new URL('https://api.test/list');
  const asked: string[] = [];
  const fetchPage = async (page: URL): Promise<Page> => {
    asked.push(page.search);
    const body = bodies.length > 1 ? bodies.shift() : bodies[0];
    const ok = typeof body !== 'string';
    return { ok, status: ok ? 200 : Number(body) || 500, body, bytes };
  };
  applyInitialPagination(url, pagination);
  const first = await fetchPage(url);
  const options = { pagination, url, first, fetchPage, maxTotalBytes: 1024 * 1024 };
  const { items, limitReached } = await collectPaginatedItems(options);
  return { items, limitReached, asked };
}

const sized = { pageSizeParameter: 'size', pageSize: 2 };
const byCursor = { type: 'cursor', cursorPath: 'next', itemsPath: 'data.items' };
const page = (items: unknown[], next?: unknown) => ({ data: { items }, next });

it.each<[what: string, more: object, bodies: unknown[], result: object]>([
  [
    'to a short page',
    sized,
    [[1, 2], [3]],
    { items: [1, 2, 3], limitReached: false, asked: ['?page=1&size=2', '?page=2&size=2'] },
  ],
  [
    'whose service gives fewer at once than it was asked for',
    { pageSizeParameter: 'size', pageSize: 10 },
    [[1, 2, 3, 4, 5], [6, 7, 8, 9, 10], [11]],
    { items: [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11], limitReached: false },
  ],
  [
    'that ends with a round number',
    { pageSizeParameter: 'size', pageSize: 10 },
    [[1, 2, 3, 4, 5], '404'],
    { items: [1, 2, 3, 4, 5], limitReached: false },
  ],
  [
    'whose service always gives the same page',
    { pageSizeParameter: 'size', pageSize: 10 },
    [[1, 2, 3, 4, 5]],
    { items: [1, 2, 3, 4, 5], limitReached: false },
  ],
  [
    'to the last page that it may ask for',
    { maxPages: 2 },
    [[1]],
    { items: [1, 1], limitReached: true },
  ],
  [
    'to as many items as it may keep',
    { maxItems: 3 },
    [[1, 2]],
    { items: [1, 2, 1], limitReached: true },
  ],
  [
    'to a page that fails',
    { start: 0 },
    [[1], 'No'],
    { items: [1], asked: ['?page=0', '?page=1'] },
  ],
  [
    'from cursor to cursor',
    byCursor,
    [page([1], 7), page([2], '')],
    { items: [1, 2], asked: ['', '?page=7'] },
  ],
])('follows a list %s', async (_, more, bodies, result) => {
  expect(await collect(settings(more), bodies)).toMatchObject(result);
});

it.each<[failure: string, more: object, bodies: unknown[], bytes?: number]>([
  ['repeated a cursor', byCursor, [page([1], 'a')]],
  ['expected an array at "data.items".', byCursor, [{ data: [] }]],
  ['exceeded the 1 MB aggregate limit. Lower maxPages or maxItems.', {}, [[1]], 600_000],
])('fails when the list %s', async (failure, more, bodies, bytes) => {
  await expect(collect(settings(more), bodies, bytes)).rejects.toThrow(failure);
});

it.each<[message: string, more: object]>([
  ['HTTP pagination type must be page or cursor.', { type: 'all' }],
  ['HTTP pagination parameter is invalid.', { parameter: 'a b' }],
  ['HTTP pagination itemsPath is invalid.', { itemsPath: 'a.__proto__' }],
  ['HTTP pagination cursorPath is invalid.', { type: 'cursor' }],
])('says "%s"', (message, more) => expect(() => settings(more)).toThrow(message));
