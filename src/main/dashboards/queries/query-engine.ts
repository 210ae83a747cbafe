import type { WidgetDataSource, WidgetQuery } from '#shared/dashboards/definition';
import type { GlobalFilterValues } from '#shared/dashboards/filters';
import type { SchemaField, SourceData } from '#shared/dashboards/query-calls';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';

import { internalTableFields, ownTable } from '../sources/own-records';
import { withTaskStatus } from '../sources/task-status-filter';
import { assertWanted } from './query-cancelled';
import { compute } from './query-thread';

export interface WidgetQueryContext {
  /** The values of the dashboard's filters, by their keys. */
  readonly globalFilterValues?: GlobalFilterValues;
  readonly abortSignal?: AbortSignal;
}

/** These show what their definition says. */
const TYPES_WITHOUT_DATA = ['markdown', 'action_bar'];

/** Reads the source of a widget and computes what the widget shows. */
export const dashboardQueryEngine = {
  async executeWidgetQuery(
    dataSource: WidgetDataSource,
    query: WidgetQuery,
    widgetType: string,
    context: WidgetQueryContext = {},
  ): Promise<WidgetQueryResult> {
    const { globalFilterValues = {}, abortSignal } = context;
    if (TYPES_WITHOUT_DATA.includes(widgetType)) {
      return { type: 'records', columns: [], rows: [], totalRows: 0, page: 1, pageSize: 0 };
    }
    assertWanted(abortSignal);
    const data = await readSource(dataSource);
    const filtered = withTaskStatus(dataSource, query, globalFilterValues);
    return compute('query', { data, query: filtered, widgetType }, abortSignal);
  },

  /** The fields that the records of a source have. */
  async discoverSchema(
    dataSource: WidgetDataSource,
  ): Promise<{ readonly fields: readonly SchemaField[] }> {
    const fields = await compute('describe', { data: await readSource(dataSource) });
    if (fields.length > 0 || dataSource.sourceType !== 'internal') return { fields };
    return { fields: internalTableFields(dataSource.connectorId) };
  },

  internalTableFields,
};

async function readSource(dataSource: WidgetDataSource): Promise<SourceData> {
  const { sourceType, connectorId } = dataSource;
  switch (sourceType) {
    case 'internal':
      return ownTable(connectorId);
    default:
      throw new Error(`Unsupported source type "${sourceType}"`);
  }
}
