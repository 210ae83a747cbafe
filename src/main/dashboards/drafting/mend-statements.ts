/*
 * Checks the SQL that a model put into a dashboard, database by database, and puts the repaired
 * widgets back in their old places. databasesOf finds and describes the connections first, and its
 * result serves both the prompt and the later repair. Widgets that are not new or whose database
 * is not known stay as they are.
 */
import type { DashboardDefinition, DashboardWidget } from '#shared/dashboards/definition';
import { connectionIdFromConnector } from '#shared/steps/database/database-connector';

import type { AskModel } from '../../apps/drafting/ask-model';
import { createLogger } from '../../core/logger';
import { databaseSourceService as sources } from '../../data-sources/database-source-service';
import { alignFilterValues } from './align-filter-values';
import type { PreparedData } from './prepared-data';
import { ownData } from './prompts';
import { inTurn, repairWidgets } from './repair-widgets';

const log = createLogger('dashboard-data-generation');

/** The saved connections that the widgets read, with their tables. One that fails is left out. */
export async function databasesOf(
  { widgets }: DashboardDefinition,
  signal?: AbortSignal,
): Promise<readonly PreparedData[]> {
  // A set, so a connection shared by several widgets is described once. Widgets without a
  // connection give an empty id, which is skipped below.
  const ids = new Set(widgets.map(connectionOf));
  const found = await inTurn([...ids], async (id) => {
    const connection = id ? sources.get(id) : null;
    if (!connection) return [];
    try {
      return [{ connection, tables: await sources.introspect(connection.id, signal) }];
    } catch (error) {
      // A cancelled request must stop the whole run and not pass for a database that cannot be
      // reached.
      signal?.throwIfAborted();
      log.warn('A database could not be described', { id, error });
      return [];
    }
  });
  return found.flat();
}

/**
 * Tries the statements that a model wrote into a dashboard, and has it mend once what fails. A widget
 * that still fails says why in its place.
 */
export async function withMendedStatements(
  dashboard: DashboardDefinition,
  ask: AskModel,
  {
    before,
    databases = [],
    signal,
  }: {
    readonly before?: DashboardDefinition;
    readonly databases?: readonly PreparedData[];
    readonly signal?: AbortSignal | undefined;
  },
): Promise<DashboardDefinition> {
  // Without an earlier dashboard the set is empty, and all SQL widgets count as new.
  const known = new Set(before?.widgets.map(statementOf));
  const written = dashboard.widgets.filter(
    (widget) => widget.dataSource.sourceType === 'sql' && !known.has(statementOf(widget)),
  );
  const mended = new Map<string, DashboardWidget>();
  // Grouped because a repair request describes one set of tables, and widgets of another database
  // would not fit it.
  for (const [id, widgets] of Map.groupBy(written, connectionOf)) {
    const prepared = databases.find(({ connection }) => connection.id === id);
    const data = prepared && { engine: prepared.connection.engine, tables: prepared.tables };
    // An id without a description means that there are no tables to show the model, so these
    // widgets are left untried. An empty id stands for Orvane's own records, which need no
    // connection.
    if (id && !data) continue;
    const tried = await repairWidgets(widgets, dashboard, data ?? ownData(), ask, signal);
    for (const { widget } of tried) {
      const aligned = prepared ? await alignFilterValues(widget, prepared, signal) : widget;
      // Keyed by widget id, so ids have to be unique within the dashboard, or one widget would
      // take the place of another.
      mended.set(widget.id, aligned);
    }
  }
  return {
    ...dashboard,
    widgets: dashboard.widgets.map((widget) => mended.get(widget.id) ?? widget),
  };
}

/**
 * The id may be stored in its connector form or plain. Both lead to the same key, which has to
 * equal the id of the connection for the lookup above.
 */
const connectionOf = ({ dataSource: { connectionId = '' } }: DashboardWidget): string =>
  connectionIdFromConnector(connectionId) ?? connectionId;

/**
 * Covers what decides the result. A new title or position does not make a widget new, but a
 * changed filter does, even with the same SQL.
 */
const statementOf = ({ dataSource, query }: DashboardWidget): string =>
  JSON.stringify([dataSource.connectionId, dataSource.sqlQuery, query]);
