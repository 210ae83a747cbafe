/*
 * Feeds the list of apps: a Collection whose records are joined from the signals of AppStore and
 * WorkflowStore. Loading fills those stores and returns a message rather than records, so a change
 * in apps, forms, categories or workflows gives new rows without another load.
 */
import { Injectable, computed, inject } from '@angular/core';

import { Collection } from '../../../kit/collection/collection';
import { AppStore } from '../../../services/app-store';
import { WorkflowStore } from '../../../services/workflow-store';
import { type ListedApp, appFilters, listApps } from './listed-app';

/** The apps, last changed first. */
@Injectable()
export class AppListView extends Collection<ListedApp, 'search' | 'category'> {
  constructor() {
    // Locals instead of fields, since `this` can't be touched before super() and super() needs
    // both stores.
    const store = inject(AppStore);
    const workflows = inject(WorkflowStore);
    super({
      noun: 'app',
      records: computed(() =>
        listApps(store.apps(), {
          workflows: workflows.workflows(),
          forms: store.forms(),
          categories: store.categories(),
        }),
      ),
      identify: ({ id }) => id,
      nameOf: ({ name }) => name,
      filters: appFilters(store.categories),
      pageSize: 20,
      viewModeKey: 'apps-view-mode',
      load: () => loadApps(store, workflows),
    });
  }
}

/** Apps without the names of their workflows are better than none. */
async function loadApps(store: AppStore, workflows: WorkflowStore): Promise<string> {
  // Waits for all five, whatever fails, so one failure doesn't hold back the others. The apps must
  // stay first: loads[0] is read below.
  const loads = await Promise.allSettled([
    store.load(),
    store.loadForms(),
    store.loadCategories(),
    workflows.load(),
    store.loadRunStats(),
  ]);
  if (loads.every(({ status }) => status === 'fulfilled')) return '';
  // An error only if the apps failed and none are held from before. Otherwise the page keeps its
  // rows and gets the message below.
  if (loads[0].status === 'rejected' && store.apps().length === 0) {
    throw new Error('Apps could not be loaded. Check the desktop service and try again.');
  }
  return 'Some forms, categories, or workflows could not be refreshed. Available app data remains usable.';
}
