import type { DashboardDefinition } from '#shared/dashboards/definition';

import { logsDashboard } from './dashboards/app-logs';
import { financeDashboard } from './dashboards/finance';
import { infrastructureDashboard } from './dashboards/infrastructure';
import { salesCrmDashboard } from './dashboards/sales-crm';
import { saudiMarketDashboard } from './dashboards/saudi-market';
import { supportDashboard } from './dashboards/support';
import { developerAnalyticsDashboard } from './engineering/developer-analytics';
import { engineeringDeliveryDashboard } from './engineering/engineering-delivery';
import { cryptoFxDashboard } from './public/crypto-fx';
import { earthquakesDashboard } from './public/earthquakes';
import { gccEconomyDashboard } from './public/gcc-economy';
import { weatherDashboard } from './public/riyadh-weather';

/** The sample dashboards, in the order in which they are installed. A new one adds a line here. */
export const demoDashboards = (): DashboardDefinition[] => [
  engineeringDeliveryDashboard(),
  developerAnalyticsDashboard(),
  saudiMarketDashboard(),
  salesCrmDashboard(),
  financeDashboard(),
  supportDashboard(),
  logsDashboard(),
  infrastructureDashboard(),
  cryptoFxDashboard(),
  weatherDashboard(),
  earthquakesDashboard(),
  gccEconomyDashboard(),
];
