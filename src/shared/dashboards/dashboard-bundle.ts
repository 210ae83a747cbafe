import type { DashboardDefinition } from '#shared/dashboards/definition';
import { withoutKeysIn } from '#shared/redaction/typed-keys';

/** What a dashboard is as a file: the marketplace keeps it like this. */
export const DASHBOARD_BUNDLE_KIND = 'orvane-dashboard-bundle';

export const dashboardBundle = (dashboard: DashboardDefinition, time = new Date()): string =>
  JSON.stringify(
    { kind: DASHBOARD_BUNDLE_KIND, version: 1, exportedAt: time.toISOString(), dashboard },
    // Whoever installs it enters keys of their own.
    (name, value: unknown) => (name === 'dataSource' ? withoutKeysIn(value) : value),
  );
