/*
 * Configures the general collection for dashboards: how to load, identify, name, filter and page
 * them. The rows are computed from the shared records, so a change there reaches the list without
 * another load.
 */
import { Injectable, computed, inject } from '@angular/core';

import { Collection } from '../../../kit/collection/collection';
import { DashboardRecords } from '../dashboard-records';
import { DASHBOARD_FILTERS, type ListedDashboard, listDashboards } from './listed-dashboard';

/** The dashboards, last changed first. */
@Injectable()
export class DashboardListView extends Collection<ListedDashboard, 'search' | 'category'> {
  constructor() {
    // Held in a local constant because the options below need it, and this cannot be used before
    // super returns.
    const records = inject(DashboardRecords);
    super({
      noun: 'dashboard',
      records: computed(() => listDashboards(records.dashboards())),
      identify: ({ id }) => id,
      nameOf: ({ name }) => name,
      filters: DASHBOARD_FILTERS,
      pageSize: 20,
      withoutTicks: true,
      load: () => records.load(),
    });
  }
}
