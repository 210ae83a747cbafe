import { resolveInstalledConnectorId } from '#shared/connectors/connector-reference';
import type { WidgetDataSource } from '#shared/dashboards/definition';
import { connectorDisplayName, listWords } from '#shared/dashboards/source-error';
import { connectionIdFromConnector } from '#shared/steps/database/database-connector';

/** What has to be installed for a widget to have data. */
export interface ConnectorRequirement {
  /** An API or an MCP server, or a saved connection to a database. */
  readonly kind: 'connector' | 'database';
  readonly reference: string;
  readonly name: string | null;
}

interface Installed {
  readonly id: string;
  readonly name: string;
}

export interface ConnectorInventory {
  readonly connectors: readonly Installed[];
  readonly databases: readonly Installed[];
}

interface WithSource {
  readonly dataSource?: Partial<WidgetDataSource>;
}

/** A dashboard, or only the widgets of one. */
export interface WithSources {
  readonly widgets?: readonly WithSource[];
  readonly globalFilters?: readonly WithSource[];
}

function requirementOf(source: Partial<WidgetDataSource> = {}): ConnectorRequirement | null {
  const { sourceType, connectorId = '', connectorName, connectionId = '' } = source;
  if ((sourceType === 'api' || sourceType === 'mcp') && connectorId.trim()) {
    return {
      kind: 'connector',
      reference: connectorId.trim(),
      name: connectorDisplayName(source),
    };
  }
  const connection = connectionId.trim();
  if (sourceType !== 'sql' || !connection) return null;
  return {
    kind: 'database',
    reference: connectionIdFromConnector(connection) ?? connection,
    name: connectorName?.trim() || null,
  };
}

/** Each once, in the order in which widgets and then filters ask for them. */
export function dashboardConnectorRequirements({
  widgets = [],
  globalFilters = [],
}: WithSources): ConnectorRequirement[] {
  const requirements = new Map<string, ConnectorRequirement>();
  for (const { dataSource } of [...widgets, ...globalFilters]) {
    const requirement = requirementOf(dataSource);
    const key = `${requirement?.kind}:${requirement?.reference}`;
    if (requirement && !requirements.has(key)) requirements.set(key, requirement);
  }
  return [...requirements.values()];
}

/** What a dashboard needs and is not installed. */
export const unmetConnectorRequirements = (
  dashboard: WithSources,
  { connectors, databases }: ConnectorInventory,
): ConnectorRequirement[] =>
  dashboardConnectorRequirements(dashboard).filter(({ kind, reference, name }) => {
    const installed = kind === 'database' ? databases : connectors;
    return ![reference, name].some((candidate) => {
      const id = resolveInstalledConnectorId(candidate, installed);
      return installed.some((one) => one.id === id);
    });
  });

/** For a sentence, such as "‘Sheets’ and ‘Mail’". */
export const describeRequirements = (requirements: readonly ConnectorRequirement[]): string =>
  listWords(requirements.map(({ name, reference }) => `‘${name ?? reference}’`));
