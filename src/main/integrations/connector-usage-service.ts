/*
 * Finds the workflows, dashboards, apps and forms whose stored JSON names a connector. It builds
 * two lists, the ways in which a connector can be named and the names found in the saved
 * definitions, and usagesOf joins them, drops duplicates and sorts. Nothing is cached, so an
 * answer reflects the tables at the time of the call.
 */
import {
  type ConnectorIdentity,
  type ConnectorUsage,
  type NamedConnectors,
  connectorsNamedIn,
  isNamed,
} from '#shared/connectors/connector-references';

import { getDb, safeParse } from '../database/client';
import { appDefinitions, appFormDefinitions } from '../database/schema/apps';
import { dashboards } from '../database/schema/dashboards';
import { apiIntegrations, databaseConnections, mcpServers } from '../database/schema/integrations';
import { workflowDefinitions } from '../database/schema/workflows';
import { connectorProvenanceService } from './connector-provenance-service';

/**
 * Its keys make up UsedKind, so a new kind of connector starts with an entry here.
 */
const TABLES = { database: databaseConnections, api: apiIntegrations, mcp: mcpServers };

export type UsedKind = keyof typeof TABLES;

/** A saved definition, with the connectors that its JSON names. */
interface Definition {
  /** Itself, or the apps of a form. */
  readonly usages: readonly ConnectorUsage[];
  readonly named: NamedConnectors;
}

/**
 * The order here is the order of kinds in the results.
 */
const KINDS: readonly ConnectorUsage['kind'][] = ['workflow', 'dashboard', 'app', 'form'];

/** Tells which saved definitions name a connector, so that none is removed under them. */
export const connectorUsageService = {
  usages: (kind: UsedKind, id: string): ConnectorUsage[] =>
    usagesOf(
      identities(kind).find((identity) => identity.id === id),
      definitions(),
    ),

  /** By the connector's id. Those that nothing uses are left out. */
  usagesByConnector(kind: UsedKind): Record<string, ConnectorUsage[]> {
    // Read once for all connectors, since this parses the JSON of all saved definitions.
    const known = definitions();
    return Object.fromEntries(
      identities(kind)
        .map((identity) => [identity.id, usagesOf(identity, known)] as const)
        .filter(([, usages]) => usages.length > 0),
    );
  },
};

function identities(kind: UsedKind): ConnectorIdentity[] {
  const connectors = getDb().list(TABLES[kind]);
  // A name that two connectors share cannot tell which one is meant. With two APIs called "Mail"
  // the group has length 2, so neither identity carries the name, and they are matched by their
  // ids alone.
  const namesakes = Map.groupBy(connectors, ({ name }) => name);
  const manifestIds = new Map(
    kind === 'api'
      ? connectorProvenanceService
          .list()
          .map(({ integrationId, connectorId }) => [integrationId, connectorId])
      : [],
  );
  return connectors.map(({ id, name }) => {
    const manifestId = manifestIds.get(id);
    return {
      id,
      ...(namesakes.get(name)?.length === 1 && { name }),
      ...(manifestId && { manifestId }),
    };
  });
}

function usagesOf(
  identity: ConnectorIdentity | undefined,
  known: readonly Definition[],
): ConnectorUsage[] {
  // An unknown id gives the same empty list as a connector that nothing uses.
  if (!identity) return [];
  const found = known
    .filter(({ named }) => isNamed(identity, named))
    .flatMap(({ usages }) => usages);
  // An app and its form may both name the connector, and both then yield the app's usage. Route
  // and id together form the key, because forms share the route `/apps`. For app 7 the key is
  // `/apps/7/edit7` both times, and one entry remains.
  return [...new Map(found.map((usage) => [usage.route + usage.id, usage])).values()].sort(
    (one, other) =>
      KINDS.indexOf(one.kind) - KINDS.indexOf(other.kind) || one.name.localeCompare(other.name),
  );
}

function definitions(): Definition[] {
  const db = getDb();
  const usage = (
    kind: ConnectorUsage['kind'],
    { id, name }: { readonly id: string; readonly name: string },
  ): ConnectorUsage => ({
    kind,
    id,
    name,
    route: kind === 'form' ? '/apps' : `/${kind}s/${id}/edit`,
  });
  // A form's fields and its layout are two texts.
  const namedIn = (...texts: (string | null)[]) =>
    connectorsNamedIn(texts.map((text) => safeParse<unknown>(text, null)));
  // Kept in a variable because the forms below look up their owners in it.
  const apps = db.list(appDefinitions);
  return [
    ...db.list(workflowDefinitions).map((row) => ({
      usages: [usage('workflow', row)],
      named: namedIn(row.jsonContent),
    })),
    ...db.list(dashboards).map((row) => ({
      usages: [usage('dashboard', row)],
      named: namedIn(row.definitionJson),
    })),
    ...apps.map((row) => ({
      usages: [usage('app', row)],
      named: namedIn(row.formJson, row.templateJson),
    })),
    ...db.list(appFormDefinitions).map((row) => {
      // A form used by two apps is reported as those two apps. It stands for itself when no app
      // refers to it.
      const owners = apps.filter(({ formId }) => formId === row.id);
      return {
        usages: owners.length > 0 ? owners.map((app) => usage('app', app)) : [usage('form', row)],
        named: namedIn(row.fieldsJson, row.layoutJson),
      };
    }),
  ];
}
