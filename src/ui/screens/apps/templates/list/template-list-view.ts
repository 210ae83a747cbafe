/*
 * Holds the list of templates with its search, its collection filter and the usage of each
 * template. The constructor gives the base `Collection` the records of `AppStore` and a `load`
 * that fetches templates and usage side by side. Collections exist as names on the templates, so
 * the filter options are gathered from the records and compared by a normalised key. Usage is
 * looked up by template id, and `usageReliable` tells whether the last load of it succeeded, which
 * has to be checked before a count of 0 means anything.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';

import type { AppTemplateDefinition } from '#shared/records/app';
import { counted } from '#shared/text/counted';

import { Collection } from '../../../../kit/collection/collection';
import type { CollectionFilters } from '../../../../kit/collection/filters';
import { AppStore } from '../../../../services/app-store';

/** The templates without a collection. The keys of collections have no capitals. */
export const STANDALONE = 'STANDALONE';

export const collectionOf = ({ presentation }: AppTemplateDefinition): string =>
  presentation?.collection?.trim() ?? '';

/** Names that differ only in their capitals are one collection. */
export const collectionKey = (name: string): string => name.trim().toLowerCase();

/**
 * The fallback can't clash with a real name, because names are put in lower case: a collection
 * called "Standalone" has the key `standalone`, not `STANDALONE`.
 */
const keyOf = (template: AppTemplateDefinition) =>
  collectionKey(collectionOf(template)) || STANDALONE;

const TEMPLATE_FILTERS: CollectionFilters<AppTemplateDefinition, 'search' | 'collection'> = {
  search: {
    kind: 'search',
    label: 'Search templates',
    placeholder: 'Search by name, format or collection',
    text: (item) =>
      [
        item.name,
        item.description,
        item.template.format,
        collectionOf(item),
        item.presentation?.category ?? '',
      ].join(' '),
  },
  collection: {
    kind: 'choice',
    label: 'Collection',
    all: 'All',
    asChips: true,
    options: collectionOptions,
    matches: (template, collection) => keyOf(template) === collection,
  },
};

/** Spelled as the first template of each has it. */
function collectionOptions(templates: readonly AppTemplateDefinition[]) {
  const names = new Map<string, string>();
  for (const template of templates) {
    const key = keyOf(template);
    // Later spellings are dropped: "Letters" followed by " letters" gives one option, with the
    // value `letters` and the label "Letters".
    if (!names.has(key)) names.set(key, collectionOf(template));
  }
  // `delete` tells whether the key was there. Taking it out before sorting keeps its empty label
  // from the names and lets Standalone stand last.
  const hasStandalone = names.delete(STANDALONE);
  const named = [...names]
    .map(([value, label]) => ({ value, label }))
    .sort((one, other) => one.label.localeCompare(other.label));
  return hasStandalone ? [...named, { value: STANDALONE, label: 'Standalone' }] : named;
}

/** The templates, last changed first, and what uses them. */
@Injectable()
export class TemplateListView extends Collection<AppTemplateDefinition, 'search' | 'collection'> {
  private readonly store;
  /** Without the latest usage, nobody knows whether a template can be deleted. */
  readonly usageReliable;

  readonly hasCollections = computed(() =>
    this.records().some((item) => collectionOf(item) !== ''),
  );
  /** The collection that is shown, as it is spelled. */
  readonly collectionName = computed(() => {
    const { collection } = this.filters();
    // Under the Standalone filter no template matches, as the key of a missing collection is empty
    // here. The result is then undefined, and a new template gets no collection.
    const member = this.records().find((item) => collectionKey(collectionOf(item)) === collection);
    return member && collectionOf(member);
  });

  constructor() {
    // `this` can't be used before `super`, so the store and the signal are locals that the options
    // capture, and become fields afterwards.
    const store = inject(AppStore);
    const usageReliable = signal(false);
    super({
      noun: 'template',
      records: store.templates,
      identify: ({ id }) => id,
      nameOf: ({ name }) => name,
      withoutTicks: true,
      filters: TEMPLATE_FILTERS,
      pageSize: 20,
      viewModeKey: 'templates-view-mode',
      load: async () => {
        // With `allSettled`, failed usage doesn't discard a list that did arrive, and the other
        // way round.
        const [list, usage] = await Promise.allSettled([
          store.loadTemplates(),
          store.loadTemplateUsage(),
        ]);
        // Set before the list is judged, so it is up to date also when the code below returns
        // early or throws.
        usageReliable.set(usage.status === 'fulfilled');
        if (list.status === 'rejected') {
          // Templates from an earlier load are worth showing with a warning, so this returns a
          // text. With none to show, the load fails as a whole.
          if (store.templates().length > 0) {
            return 'The latest templates could not be refreshed. Previously loaded templates remain available.';
          }
          throw new Error(
            'Templates could not be loaded. Check the desktop service and try again.',
          );
        }
        return usage.status === 'fulfilled'
          ? ''
          : 'Usage dependencies could not be verified. Editing is available, but deletion is disabled for safety.';
      },
    });
    this.store = store;
    this.usageReliable = usageReliable.asReadonly();
    // The snapshot is read once, on construction. `?collection=Letters` is turned into the key
    // `letters`, as the filter expects.
    const asked = inject(ActivatedRoute).snapshot.queryParamMap.get('collection');
    if (asked?.trim()) this.setFilters({ collection: collectionKey(asked) });
  }

  usageCount(id: string): number {
    // No entry for the id counts as 0, the same as an entry without users.
    const { appCount = 0, workflowCount = 0 } = this.usageOf(id) ?? {};
    return appCount + workflowCount;
  }

  /** "1 app and 2 workflows" */
  usageLabel(id: string): string {
    const { appCount = 0, workflowCount = 0 } = this.usageOf(id) ?? {};
    const parts = [
      appCount > 0 && counted(appCount, 'app'),
      workflowCount > 0 && counted(workflowCount, 'workflow'),
    ];
    return parts.filter(Boolean).join(' and ') || 'Nothing yet';
  }

  /** Their names, as far as they are known. */
  users(id: string): string {
    const { appNames = [], workflowNames = [] } = this.usageOf(id) ?? {};
    return [...appNames, ...workflowNames].join(', ');
  }

  private usageOf(id: string) {
    return this.store.templateUsage().find(({ templateId }) => templateId === id);
  }
}
