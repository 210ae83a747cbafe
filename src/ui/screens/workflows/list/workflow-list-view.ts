/*
 * Sets up the collection behind the workflow list. Its records are computed from the store and
 * sorted anew when the stored workflows change, while loading only fills the store.
 */
import { Injectable, computed, inject } from '@angular/core';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { WorkflowSummary } from '#shared/records/workflow';

import { Collection } from '../../../kit/collection/collection';
import { WorkflowStore } from '../../../services/workflow-store';
import { WORKFLOW_FILTERS, newestFirst } from './workflow-filters';

/** The stored workflows. The built-in one can't be deleted, and so not be ticked. */
@Injectable()
export class WorkflowListView extends Collection<WorkflowSummary, keyof typeof WORKFLOW_FILTERS> {
  constructor() {
    // Allowed before super because it doesn't touch the instance. The functions below keep using
    // this store.
    const store = inject(WorkflowStore);
    super({
      noun: 'workflow',
      records: computed(() => newestFirst(store.workflows())),
      identify: ({ id }) => id,
      nameOf: ({ name }) => name,
      canSelect: ({ id }) => id !== DEFAULT_WORKFLOW_ID,
      filters: WORKFLOW_FILTERS,
      pageSize: 20,
      viewModeKey: 'workflows-view-mode',
      // The run statistics follow the workflows. If loading the workflows fails, the statistics
      // aren't requested.
      load: async () => {
        await store.load();
        await store.loadRunStats();
      },
    });
  }
}
