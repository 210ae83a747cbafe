/*
 * Defines how documents are filtered and ordered in the list. The filters are plain data with a
 * `matches` or `text` function each, and the collection applies them. Days are compared as text in
 * the user's own time zone, so a document belongs to the day on which that user saw it added.
 */
import type { KnowledgeDocument } from '#shared/records/knowledge';

import type { CollectionFilters } from '../../../kit/collection/filters';
import { localIsoDate } from '../../../kit/date/calendar';

export const isIndexed = ({ index }: KnowledgeDocument): boolean => index.status === 'indexed';

/** Its embedding model did not answer: until it does, only the words of the text are found. */
export const isIndexedByWords = (document: KnowledgeDocument): boolean =>
  isIndexed(document) && Boolean(document.index.indexError);

/**
 * Gives an empty string for a date that can't be read. Near midnight the day can differ from the
 * one in the record: 23:30 UTC on 1 March is 2 March two hours further east.
 */
const dayAdded = ({ createdAt }: KnowledgeDocument) => {
  const date = new Date(createdAt);
  return Number.isNaN(date.getTime()) ? '' : localIsoDate(date);
};

export const KNOWLEDGE_FILTERS: CollectionFilters<
  KnowledgeDocument,
  'search' | 'indexStatus' | 'fromDate' | 'toDate'
> = {
  search: { kind: 'search', label: 'Search by title', text: ({ title }) => title },
  indexStatus: {
    kind: 'choice',
    label: 'Index status',
    all: 'All statuses',
    options: [
      { value: 'INDEXED', label: 'Indexed' },
      { value: 'NOT_INDEXED', label: 'Not indexed' },
    ],
    // Everything but `indexed` counts as not indexed: for a failed document and `NOT_INDEXED` this
    // compares false with false and keeps it.
    matches: (document, wanted) => isIndexed(document) === (wanted === 'INDEXED'),
  },
  fromDate: {
    kind: 'day',
    label: 'Added from',
    matches: (document, day) => dayAdded(document) >= day,
  },
  toDate: {
    kind: 'day',
    label: 'Added to',
    // An empty string sorts before any day and would pass this upper limit, so it is ruled out
    // explicitly. The lower limit above drops it by itself.
    matches: (document, day) => dayAdded(document) !== '' && dayAdded(document) <= day,
  },
};

/** Last added first. */
export function newestFirst(documents: readonly KnowledgeDocument[]): readonly KnowledgeDocument[] {
  // The `map` makes a new array, so sorting leaves the caller's list as it was, and parses each
  // date once. A date that can't be read becomes 0 and goes last; NaN would leave the order
  // undefined. Equal times of adding are settled by the latest change.
  return documents
    .map((document) => ({
      document,
      added: Date.parse(document.createdAt) || 0,
      changed: Date.parse(document.updatedAt) || 0,
    }))
    .sort((one, other) => other.added - one.added || other.changed - one.changed)
    .map(({ document }) => document);
}
