import {
  normalizeConnectorReference,
  resolveInstalledConnectorId,
} from '#shared/connectors/connector-reference';
import {
  type ConnectorInventory,
  type ConnectorRequirement,
  unmetConnectorRequirements,
  type WithSources,
} from '#shared/dashboards/connector-requirements';
import type { WidgetDataSource } from '#shared/dashboards/definition';
import {
  connectorDisplayName,
  type DashboardSourceError,
  missingConnectorError,
} from '#shared/dashboards/source-error';

import { databaseSourceService } from '../../data-sources/database-source-service';
import { apiIntegrationService } from '../../integrations/api-integration-service';
import { connectorToolService } from '../../integrations/tools/connector-tool-service';

/** The connector that a widget means by its id or else by its name; null when none is installed. */
export function resolveWidgetConnectorId(
  source: WidgetDataSource,
  installed: readonly {
    readonly id: string;
    readonly name: string;
  }[] = connectorToolService.listConnectors(),
): string | null {
  const ids = [source.connectorId, source.connectorName].map((reference) =>
    resolveInstalledConnectorId(reference, installed),
  );
  return ids.find((id) => installed.some((connector) => connector.id === id)) ?? null;
}

/** Why a widget has no connector to read from. */
export function noConnector(source: WidgetDataSource): DashboardSourceError {
  const name = normalizeConnectorReference(connectorDisplayName(source) ?? '');
  const namesakes = connectorToolService
    .listConnectors()
    .filter((connector) => name && normalizeConnectorReference(connector.name) === name);
  return missingConnectorError(source, namesakes.length);
}

/** Connectors that are turned off, or have no tools yet, are installed too. */
function installedConnectorInventory(): ConnectorInventory {
  const connectors = [...connectorToolService.listConnectors(), ...apiIntegrationService.list()];
  return {
    connectors: [...new Map(connectors.map(({ id, name }) => [id, { id, name }])).values()],
    databases: databaseSourceService.list().map(({ id, name }) => ({ id, name })),
  };
}

/** What a dashboard reads from and this computer lacks. */
export const missingDashboardConnectors = (dashboard: WithSources): ConnectorRequirement[] =>
  unmetConnectorRequirements(dashboard, installedConnectorInventory());
