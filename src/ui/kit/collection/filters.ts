import type { SelectOption } from '../select/select-option';

/** The value of a choice that leaves nothing out. */
export const ALL = 'ALL';

/** What can narrow a list. Each holds a text; `matches` is only asked when it is set. */
export type CollectionFilter<Item> =
  | {
      readonly kind: 'search';
      readonly label: string;
      readonly placeholder?: string;
      /** What is searched, whatever its case. */
      readonly text: (record: Item) => string;
    }
  | {
      readonly kind: 'choice';
      readonly label: string;
      /** All choices in words: "All types". */
      readonly all: string;
      /** They may depend on the records that there are. */
      readonly options:
        | readonly SelectOption<string>[]
        | ((records: readonly Item[]) => readonly SelectOption<string>[]);
      readonly matches: (record: Item, choice: string) => boolean;
      /** `qx-filter-chips` shows the choices, in a row of their own. */
      readonly asChips?: true;
    }
  | {
      readonly kind: 'day';
      readonly label: string;
      /** The day is one of the user's own calendar: "2026-12-21". */
      readonly matches: (record: Item, day: string) => boolean;
    };

/** The filters of a list by their names, in the order in which they are drawn. */
export type CollectionFilters<Item, Name extends string> = Readonly<
  Record<Name, CollectionFilter<Item>>
>;
export type FilterValues<Name extends string> = Readonly<Record<Name, string>>;

/** The values with which every record shows. */
export function openFilters<Item, Name extends string>(
  filters: CollectionFilters<Item, Name>,
): FilterValues<Name> {
  const values = Object.entries<CollectionFilter<Item>>(filters).map(([name, { kind }]) => [
    name,
    kind === 'choice' ? ALL : '',
  ]);
  return Object.fromEntries(values);
}

/** How many of the values leave something out. */
export const countFilters = (values: Readonly<Record<string, string>>): number =>
  Object.values(values).filter(isSet).length;

export function filterRecords<Item, Name extends string>(
  records: readonly Item[],
  filters: CollectionFilters<Item, Name>,
  values: FilterValues<Name>,
): readonly Item[] {
  const given: Readonly<Record<string, string>> = values;
  const tests = Object.entries<CollectionFilter<Item>>(filters)
    .filter(([name]) => isSet(given[name]))
    .map(([name, filter]) => testOf(filter, given[name] ?? ''));
  return tests.length === 0
    ? records
    : records.filter((record) => tests.every((test) => test(record)));
}

const isSet = (value = '') => value.trim() !== '' && value !== ALL;

function testOf<Item>(filter: CollectionFilter<Item>, value: string): (record: Item) => boolean {
  if (filter.kind !== 'search') return (record) => filter.matches(record, value);
  const term = value.trim().toLowerCase();
  return (record) => filter.text(record).toLowerCase().includes(term);
}
