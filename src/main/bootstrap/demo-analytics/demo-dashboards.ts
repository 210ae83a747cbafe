import type { DashboardDefinition } from '#shared/dashboards/definition';

import { developerAnalyticsDashboard } from './engineering/developer-analytics';
import { engineeringDeliveryDashboard } from './engineering/engineering-delivery';

/** The sample dashboards, in the order in which they are installed. A new one adds a line here. */
export const demoDashboards = (): DashboardDefinition[] => [
  engineeringDeliveryDashboard(),
  developerAnalyticsDashboard(),
];
