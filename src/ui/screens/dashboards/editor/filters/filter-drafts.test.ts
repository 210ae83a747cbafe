/*
 * Checks the way from stored filters to drafts and back, and the faults found in drafts. The
 * fixtures are a filter with listed options and one with a query, which the tests alter field by
 * field.
 */
import type { GlobalFilter } from '#shared/dashboards/definition';

import { draftOfFilter, faultOfFilters, filtersOfDrafts, newFilterDraft } from './filter-drafts';

const filter = (more: Partial<GlobalFilter> = {}): GlobalFilter => ({
  id: 'f',
  key: 'status',
  label: 'Status',
  controlType: 'select',
  options: [],
  ...more,
});
/**
 * The query starts with blanks and WITH, both of which the check for a SELECT query accepts.
 */
const source = {
  sourceType: 'sql',
  connectorId: 'orvane.database.c1',
  connectionId: 'orvane.database.c1',
  operation: 'query',
  parameters: {},
  sqlQuery: '  WITH x AS (SELECT 1) SELECT * FROM x',
};
const queried = filter({ dataSource: source, optionValueField: 'region' });

describe('filtersOfDrafts', () => {
  it('keeps what was not edited, whatever its text could be read as', () => {
    // Written as a line, this option would be read back as label a and value b, and the list of
    // defaults becomes one text. Neither survives a round trip, so the stored values have to be
    // taken over.
    const before = filter({
      options: [{ label: 'a=b', value: 'a=b' }],
      defaultValue: ['open', 'done'],
    });
    const drafts = [draftOfFilter(before)];
    expect(filtersOfDrafts(drafts, [before])[0]).toBe(before);
    const renamed = drafts.map((draft) => ({ ...draft, key: ' state ', label: ' ' }));
    expect(filtersOfDrafts(renamed, [before])[0]).toMatchObject({
      key: 'state',
      label: 'state',
      options: before.options,
      defaultValue: before.defaultValue,
    });
  });

  it('reads one option from each line', () => {
    // Covers a second equals sign, whose rest is dropped, an empty line, and a line with one word,
    // which serves as label and value.
    const optionsText = 'Open = open\nIn progress = in_progress = x\n\n Done';
    const [read] = filtersOfDrafts([{ ...newFilterDraft(1), optionsText }], []);
    expect(read?.options).toEqual([
      { label: 'Open', value: 'open' },
      { label: 'In progress', value: 'in_progress' },
      { label: 'Done', value: 'Done' },
    ]);
    expect(read && draftOfFilter(read).optionsText).toBe(
      'Open = open\nIn progress = in_progress\nDone',
    );
  });

  it('forgets the query of a filter that has no options any more', () => {
    const [date] = filtersOfDrafts([{ ...draftOfFilter(queried), controlType: 'date' }], [queried]);
    expect(date).toMatchObject({ dataSource: undefined, optionValueField: undefined });
  });
});

it.each([
  [{ key: ' _status ' }, ''],
  [{ key: '1st' }, /^Every key must start with a letter/],
  [{ key: 'my-key' }, /^Every key/],
  [{ key: 'other ' }, /^Two filters share a key/],
  [{ optionsSql: 'SHOW TABLES' }, /^"Status" needs a connection/],
  [{ label: '', valueField: ' ' }, /^"status" needs/],
  [{ connectionId: '', optionsFrom: 'list' as const }, ''],
])('judges a filter with %o', (changes, fault) => {
  // A neighbour without a fault of its own, there for the row whose key, once trimmed, is the
  // same.
  const other = { ...newFilterDraft(1), key: 'other' };
  expect(faultOfFilters([other, { ...draftOfFilter(queried), ...changes }])).toMatch(fault);
});
