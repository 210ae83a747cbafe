import { DASHBOARD_CATEGORIES } from '#shared/dashboards/definition';
import type { DashboardSummary } from '#shared/records/dashboard';

import type { CollectionFilters } from '../../../kit/collection/filters';

/** A dashboard of the list, with those that it leads to. */
export interface ListedDashboard extends DashboardSummary {
  readonly subDashboards: readonly DashboardSummary[];
  /** How many of them are not listed themselves. */
  readonly hiddenCount: number;
}

/**
 * Leaves out the dashboards to which others lead, unless they are marked to be listed. They are
 * reached, and found, by those others.
 */
export function listDashboards(dashboards: readonly DashboardSummary[]): ListedDashboard[] {
  const byId = new Map(dashboards.map((dashboard) => [dashboard.id, dashboard]));
  return dashboards.filter(isListed).map((dashboard) => {
    const subDashboards = dashboard.subDashboardIds.flatMap((id) => byId.get(id) ?? []);
    const hiddenCount = subDashboards.filter((each) => !isListed(each)).length;
    return { ...dashboard, subDashboards, hiddenCount };
  });
}

const isListed = ({ showInDashboardList, parentDashboardIds }: DashboardSummary) =>
  showInDashboardList || parentDashboardIds.length === 0;

/** Those that occur: first the usual ones in their order, then the others by name. */
function categoriesOf(dashboards: readonly DashboardSummary[]): readonly string[] {
  const found = new Set(dashboards.map(({ category }) => category));
  const usual = DASHBOARD_CATEGORIES.filter((category) => found.delete(category));
  return [...usual, ...[...found].toSorted()];
}

export const DASHBOARD_FILTERS: CollectionFilters<ListedDashboard, 'search' | 'category'> = {
  search: {
    kind: 'search',
    label: 'Search dashboards',
    placeholder: 'Search dashboards...',
    text: (dashboard) =>
      [dashboard, ...dashboard.subDashboards]
        .flatMap(({ name, description }) => [name, description])
        .join('\n'),
  },
  category: {
    kind: 'choice',
    label: 'Category',
    all: 'All',
    asChips: true,
    options: (dashboards) =>
      categoriesOf(dashboards).map((category) => ({ value: category, label: category })),
    matches: ({ category }, chosen) => category === chosen,
  },
};
