/*
 * Connects the knowledge store to the general collection, which is given the records, the filters
 * and the page size. Documents flow one way: `load` fills the store, its signal changes, and the
 * computed records are sorted again.
 */
import { Injectable, computed, inject } from '@angular/core';

import type { KnowledgeDocument } from '#shared/records/knowledge';

import { Collection } from '../../../kit/collection/collection';
import { KnowledgeStore } from '../../../services/knowledge-store';
import { KNOWLEDGE_FILTERS, isIndexed, newestFirst } from './knowledge-filters';

/** The documents of the knowledge base. */
@Injectable()
export class KnowledgeListView extends Collection<
  KnowledgeDocument,
  keyof typeof KNOWLEDGE_FILTERS
> {
  /** How many can't answer questions yet, whatever the filters. */
  readonly pendingCount = computed(
    () => this.records().filter((document) => !isIndexed(document)).length,
  );

  constructor() {
    // Kept in a local constant, because `this` can't be used before `super` has returned and the
    // functions passed to it need the store.
    const store = inject(KnowledgeStore);
    super({
      noun: 'knowledge item',
      records: computed(() => newestFirst(store.documents())),
      identify: ({ id }) => id,
      nameOf: ({ title }) => title,
      filters: KNOWLEDGE_FILTERS,
      pageSize: 20,
      load: () => store.load(),
    });
  }
}
