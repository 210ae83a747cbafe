import type { WidgetDataSource } from '#shared/dashboards/definition';
import { DashboardSourceError } from '#shared/dashboards/source-error';

import { sha256 } from '../../core/crypto';
import { dashboardRepo } from '../../database/repos/dashboard-repo';
import { installationReceiptForResource } from '../../records/installation-receipts';
import { marketplacePermissions } from '../../records/marketplace-permissions';
import type { SourceContext } from './source-answer';

// A dashboard from the marketplace runs by itself, with the powers of the user. So its widgets read
// what dashboards are there for, and the user allows the rest, on this computer.

/** Fails unless the dashboard is the user's own, or the user has allowed it. `deed` follows "to". */
export function assertAllowed(
  source: WidgetDataSource,
  { dashboardId }: SourceContext,
  deed: string,
): void {
  if (!dashboardId || !isFromMarketplace(dashboardId)) return;
  if (marketplacePermissions.has(dashboardId, reachOf(source))) return;
  throw new DashboardSourceError(
    'DASHBOARD_SOURCE_NOT_ALLOWED',
    `This Marketplace widget wants to ${deed}.`,
  );
}

export const allowSource = (dashboardId: string, source: WidgetDataSource): void =>
  marketplacePermissions.add(dashboardId, reachOf(source));

export function isFromMarketplace(dashboardId: string): boolean {
  const isMarked = dashboardRepo.definition(dashboardId)?.fromMarketplace === true;
  return isMarked || installationReceiptForResource(dashboardId, 'DASHBOARD') !== undefined;
}

/** Who may read a file may read all of it. A call is another one with each other value. */
function reachOf(source: WidgetDataSource): string {
  const { sqlQuery: _, jsonPath: __, sheetColumns: ___, recordShape: ____, ...reach } = source;
  return sha256(JSON.stringify(reach));
}
