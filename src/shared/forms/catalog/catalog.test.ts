/*
 * Checks the way of a catalog from loose input to what a user sees: settings are normalized,
 * records become items, items are filtered, sorted and paged, and an item's body is rendered as a
 * template. Most tests are tables whose rows pair an input with the result. Many rows are compared
 * with `toMatchObject`, so they name only the fields they are about and leave the others open. The
 * query tests share a builder of items and a neutral query, which each test overrides where it
 * needs to.
 */
import { expect, it } from 'vitest';

import { renderCatalogBody } from '#shared/forms/catalog/body-template';
import { defaultCatalogConfig, normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';
import { type CatalogItem, normalizeCatalogItem } from '#shared/forms/catalog/catalog-item';
import type { CatalogSortId } from '#shared/forms/catalog/catalog-limits';
import {
  catalogItemsFrom,
  catalogRequestParams,
  queryCatalogItems,
  sortCatalogItems,
} from '#shared/forms/catalog/catalog-query';
import { catalogConfigSchema } from '#shared/forms/catalog/catalog-schema';

it('has settings that can be saved, whatever it is given', () => {
  // The last value would fail the schema as it stands: its item has no `id` or `title`, and its
  // header has no `key`. Normalizing has to mend or drop such entries.
  for (const raw of [null, 7, {}, { source: { items: [{ name: 'Oak' }], headers: [{}] } }]) {
    expect(catalogConfigSchema.safeParse(normalizeCatalogConfig(raw)).error).toBeUndefined();
  }
  expect(normalizeCatalogConfig('none')).toEqual(defaultCatalogConfig());
});

// A chosen size of 10 is slotted in among the sizes on offer, and 500 is cut to 96. In the list of
// sizes, '8' counts as 8, the second 12 goes, 0 is raised to 1 and 'x' is dropped, which leaves 1,
// 8, 12. A default sort missing from the sort options is added to them, unless the list is empty,
// which stays empty.
it.each<[given: object, kept: object]>([
  [{ pageSize: 10 }, { pageSizeOptions: [4, 6, 8, 10, 12, 24] }],
  [{ pageSize: 500 }, { pageSize: 96 }],
  [{ pageSize: 8, pageSizeOptions: [12, '8', 12, 0, 'x'] }, { pageSizeOptions: [1, 8, 12] }],
  [
    { sortOptions: ['popular', 'x'], defaultSort: 'title-asc' },
    { sortOptions: ['title-asc', 'popular'] },
  ],
  [{ sortOptions: [], defaultSort: 'title-asc' }, { sortOptions: [] }],
  [
    { columns: 5, layout: 'table', preview: { mode: 'x', height: 50 } },
    { columns: 3, layout: 'grid', preview: { mode: 'html', height: 120 } },
  ],
  [
    { source: { type: 'catalog', catalogName: 'Doors', collection: ' ' } },
    { source: { type: 'templates', collection: 'Doors' } },
  ],
  [{ source: { type: 'connector', mode: 'server' } }, { source: { mode: 'client' } }],
])('reads the settings %j', (given, kept) => {
  // Lists inside the expected object must match in full, so an extra page size or sort option
  // fails the row.
  expect(normalizeCatalogConfig(given)).toMatchObject(kept);
});

// An empty `title` still counts as found, so `name` isn't tried and the title falls back to the
// id. A mapped path wins over the usual names: '$.info.0.name' beats the record's own `title`. In
// prices, a lone comma before two digits is a decimal mark ('1,50 €' is 1.5), but before three
// digits it groups thousands ('-1,234' is -1234).
it.each<[record: unknown, item: object, map?: Record<string, string>]>([
  [
    { ID: 7, Name: 'Oak' },
    { id: '7', title: 'Oak' },
  ],
  [{ id: 'a', title: '', name: 'Oak' }, { title: 'a' }],
  ['Oak', { id: 'item-1', title: 'item-1', meta: {} }],
  [
    { tags: 'a, b,,c', price: '€ 1,234.50', format: 'HTML' },
    { tags: ['a', 'b', 'c'], price: 1234.5, bodyFormat: 'html' },
  ],
  [{ price: { value: 1 } }, { price: undefined }],
  [{ price: '1,50 €' }, { price: 1.5 }],
  [{ price: '€ 1.234,50' }, { price: 1234.5 }],
  [{ price: '-1,234' }, { price: -1234 }],
  [{ price: 'Fr. 1,50' }, { price: 1.5 }],
  [{ price: 'Fr. 12.-' }, { price: 12 }],
  [{ price: 'On request' }, { price: undefined }],
  [{ info: [{ Name: 'Oak' }], title: 'No' }, { title: 'Oak' }, { title: '$.info.0.name' }],
])('reads the record %j as an item', (record, item, map) => {
  // The index 0 is why a record without an id is expected to become `item-1`.
  expect(normalizeCatalogItem(record, map, 0)).toMatchObject(item);
});

/**
 * Ids are the places in the list, so the ids of a result show at once which items came back and in
 * what order. An entry may override any field.
 */
const items = (...entries: Partial<CatalogItem>[]): CatalogItem[] =>
  entries.map((entry, index) => ({ id: `${index}`, title: `Item ${index}`, ...entry }));
const query = {
  search: '',
  category: '',
  tag: '',
  sort: 'featured' as const,
  page: 1,
  pageSize: 6,
};

// With 13 items and 6 to a page, there are 3 pages, and the last holds item 13 alone. Page 9 is
// pulled back to 3 and page 0 up to 1. An empty list still has one page, with the range 0 to 0.
it.each<[page: number, count: number, result: object]>([
  [3, 13, { page: 3, rangeStart: 13, rangeEnd: 13, pageCount: 3 }],
  [9, 13, { page: 3 }],
  [0, 13, { page: 1, rangeEnd: 6 }],
  [1, 0, { page: 1, pageCount: 1, rangeStart: 0, rangeEnd: 0 }],
])('shows page %i of %i items', (page, count, result) => {
  expect(queryCatalogItems(items(...Array(count).fill({})), { ...query, page })).toMatchObject(
    result,
  );
});

it('finds items by what their cards say', () => {
  // Each item has the word in another field. The last has it only in `body`, which a card doesn't
  // show, so a search must not find it.
  const all = items({ tags: ['Wood'] }, { category: 'Wood' }, { title: 'WOOD' }, { body: 'wood' });
  const found = (asked: object) =>
    queryCatalogItems(all, { ...query, ...asked }).items.map(({ id }) => id);
  // Search ignores letter case and outer blanks, while category and tag below have to match
  // exactly.
  expect(found({ search: ' wood ' })).toEqual(['0', '1', '2']);
  expect(found({ search: 'wood', category: 'Wood' })).toEqual(['1']);
  expect(found({ tag: 'Wood' })).toEqual(['0']);
});

// Descending order isn't ascending order reversed: items 0 and 4 have equal titles and keep their
// order both ways, so `title-desc` gives 04123. Items without a price or date stay last in either
// direction.
it.each<[CatalogSortId, string]>([
  ['featured', '01234'],
  ['title-asc', '31204'],
  ['title-desc', '04123'],
  ['price-asc', '20134'],
  ['price-desc', '10234'],
  ['newest', '10234'],
])('sorts by %s, with what lacks a value at the end', (sort, order) => {
  // The titles check that case is ignored and that 2 sorts before 10. The dates mix a day, a
  // timestamp in seconds that falls in 2026, and a bare year, which must not be taken for a
  // timestamp.
  const all = items(
    { title: 'b 10', price: 2, createdAt: '2024-01-01' },
    { title: 'B 2', price: 3, createdAt: '1767225600' },
    { title: 'b 2', price: 1, createdAt: '2023' },
    { title: 'a' },
    { title: 'b 10' },
  );
  expect(
    sortCatalogItems(all, sort)
      .map(({ id }) => id)
      .join(''),
  ).toBe(order);
});

it('asks an address for a page in its own words', () => {
  // The blank key is dropped and ' lang ' is trimmed. The fixed `p` of 9 gives way to the page
  // asked for, because query values are merged after fixed ones.
  const source = {
    params: [
      { key: ' lang ', value: 'en' },
      { key: ' ', value: 'x' },
      { key: 'p', value: '9' },
    ],
    queryKeys: { page: 'p', search: 'q', sort: 'order', category: 'group' },
    sortValues: { newest: '-date' },
  };
  const asked = { ...query, search: ' oak ', sort: 'newest' as const, page: 2 };
  // `category` has a name but an empty value, and `pageSize` has a value but no name in
  // `queryKeys`, so neither is sent.
  expect(catalogRequestParams(source, asked)).toEqual({
    lang: 'en',
    p: '2',
    q: 'oak',
    order: '-date',
  });
  // The path 'data.rows' has to find `Data`, whatever its letter case, and the total has to be
  // read from a text.
  const answer = { Data: { rows: [{ name: 'Oak' }] }, total: '14' };
  const paths = { itemsPath: 'data.rows', totalPath: 'total', mode: 'server' as const };
  expect(catalogItemsFrom(answer, paths)).toMatchObject({ items: [{ title: 'Oak' }], total: 14 });
  // Without a path, the only list among the values of the answer is taken.
  expect(catalogItemsFrom({ rows: [{}], total: 1 }, {}).items).toHaveLength(1);
});

/**
 * Wraps one placeholder in the given number of nested conditions. Six levels still render; with
 * seven, the innermost placeholder comes out as written.
 */
const deep = (levels: number): string =>
  levels === 0 ? '{{ name }}' : `{{#if name}}${deep(levels - 1)}{{/if}}`;

// Double braces escape HTML and triple ones don't. Zero counts as false in a condition but still
// prints as 0. Looping over a text gives nothing, and tags without a partner, helpers and parent
// paths stay in the output as written.
it.each([
  ['{{ name }} {{{name}}}', '&lt;b&gt; <b>'],
  // As steps and other templates call it.
  ['{{ input.params.name }}', '&lt;b&gt;'],
  ['{{ $.item.title }} {{ ITEM.Meta.Größe }}', 'Oak 7'],
  // What a value holds is never read as a template.
  ['{{ tag }} {{{ tag }}}', '{{ name }} {{ name }}'],
  ['{{#if blank empty}}a{{else}}b{{/if}}{{#unless zero}}c{{/unless}}', 'bc'],
  ['{{#if name}}{{#if zero}}a{{else}}b{{/if}}{{else}}c{{/if}}', 'b'],
  ['{{#each rows}}{{@index}}{{ this.name }}{{ this }};{{/each}}', '0A;1;2x;'],
  ['{{#each name}}a{{/each}}', ''],
  ['{{/if}}{{#if name}}{{ zero }}', '{{/if}}{{#if name}}0'],
  ['{{ uppercase name }}{{ ../title }}', '{{ uppercase name }}{{ ../title }}'],
  [deep(6), '&lt;b&gt;'],
  [deep(7), '{{ name }}'],
])('renders %s', (body, text) => {
  const values = {
    name: '<b>',
    tag: '{{ name }}',
    blank: ' ',
    empty: {},
    zero: 0,
    rows: [{ name: 'A' }, {}, 'x'],
  };
  // The template asks for `Größe`, so ignoring case has to work beyond plain ASCII letters too.
  const item = { title: 'Oak', meta: { größe: 7 } };
  expect(renderCatalogBody(body, values, item)).toBe(text);
});

it('gives up on loops that would never end', () => {
  // Six nested loops over 100 entries would take 100^6, or 10^12, rounds, so the renderer has to
  // stop by itself.
  const body = '{{#each r}}'.repeat(6) + '{{/each}}'.repeat(6);
  const render = () => renderCatalogBody(body, { r: Array(100).fill(0) }, undefined);
  expect(render).toThrow('This template takes too long.');
});
