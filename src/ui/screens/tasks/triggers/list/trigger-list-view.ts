/*
 * Hands the triggers to the shared collection, with a search, a choice of kind and a way to load
 * them. The rows are computed from three signals of the store, so a reload there reaches the list
 * by itself.
 */
import { Injectable, computed, inject } from '@angular/core';

import { Collection } from '../../../../kit/collection/collection';
import type { CollectionFilters } from '../../../../kit/collection/filters';
import { TriggerStore } from '../trigger-store';
import { type TriggerRow, triggerRows } from './trigger-row';

const FILTERS: CollectionFilters<TriggerRow, 'search' | 'kind'> = {
  search: {
    kind: 'search',
    label: 'Search triggers',
    // The line breaks keep a one-line search from matching across the end of one field and the
    // start of the next.
    text: ({ name, label, target }) => [name, label, target].join('\n'),
  },
  kind: {
    kind: 'choice',
    label: 'Kind of trigger',
    all: 'All',
    asChips: true,
    options: [
      { value: 'webhook', label: 'Webhooks' },
      { value: 'email', label: 'Mailboxes' },
    ],
    matches: (row, kind) => row.kind === kind,
  },
};

/** The triggers as the panel lists them. */
@Injectable()
export class TriggerListView extends Collection<TriggerRow, keyof typeof FILTERS> {
  constructor() {
    // Held in a local, because `this` cannot be used before super() has run.
    const store = inject(TriggerStore);
    super({
      noun: 'trigger',
      records: computed(() => triggerRows(store.webhooks(), store.emails(), store.health())),
      identify: ({ key }) => key,
      nameOf: ({ name }) => name,
      filters: FILTERS,
      withoutTicks: true,
      load: () => store.load(),
    });
  }
}
