/*
 * Answers the queries of widgets by reading their source and handing the records to the worker
 * thread that computes the result. Filters take part twice: readSource gets their values and the
 * start of a recent period, and the computation then applies the query's filters to what was read.
 * The engine can also announce widgets ahead of their queries and describe the fields of a source.
 */
import type {
  DashboardWidget,
  WidgetDataSource,
  WidgetFilter,
  WidgetQuery,
} from '#shared/dashboards/definition';
import { resolveDynamicFilterValue, resolveRelativeDateRange } from '#shared/dashboards/date-range';
import { humanizeFieldName } from '#shared/dashboards/field-name';
import type { GlobalFilterValues } from '#shared/dashboards/filters';
import type { SchemaField } from '#shared/dashboards/query-calls';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { isStaticWidget } from '#shared/dashboards/widget-types';

import { internalTableFields, ownTable } from '../sources/own-records';
import { readSource } from '../sources/read-source';
import type { RecentTime } from '../sources/source-answer';
import { withTaskStatus } from '../sources/task-status-filter';
import { assertWanted } from './query-cancelled';
import { compute, computeWidget, expectWidget } from './query-thread';

export interface WidgetQueryContext {
  /** The values of the dashboard's filters, by their keys. */
  readonly globalFilterValues?: GlobalFilterValues | undefined;
  readonly abortSignal?: AbortSignal | undefined;
  /** The stored dashboard that the widget is in. */
  readonly dashboardId?: string | undefined;
}

/** Reads the source of a widget and computes what the widget shows. */
export const dashboardQueryEngine = {
  async executeWidgetQuery(
    dataSource: WidgetDataSource,
    query: WidgetQuery,
    widgetType: string,
    { globalFilterValues = {}, abortSignal: signal, dashboardId }: WidgetQueryContext = {},
  ): Promise<WidgetQueryResult> {
    // Static widgets have no data, so they get an empty result before any source is touched.
    if (isStaticWidget(widgetType)) {
      return { type: 'records', columns: [], rows: [], totalRows: 0, page: 1, pageSize: 0 };
    }
    assertWanted(signal);
    // The recent period goes along because a source may stop at a row limit. With records sorted
    // oldest first, the wanted ones could otherwise lie beyond it.
    const { data, rowLimit, openArguments } = await readSource(dataSource, {
      filterValues: globalFilterValues,
      signal,
      dashboardId,
      recent: recentTime(query),
    });
    const filtered = withTaskStatus(dataSource, query, globalFilterValues);
    const result = await computeWidget({ data, query: filtered, widgetType }, signal);
    // Both keys are added only when they are set, so callers can take the presence of
    // sourceRowLimit as a sign of a partial read.
    return {
      ...result,
      ...(rowLimit !== undefined && { sourceRowLimit: rowLimit }),
      ...(openArguments && { openArguments }),
    };
  },

  /** Gets ready for a dashboard whose widgets ask one after the other. */
  expectWidgets(widgets: readonly DashboardWidget[]): void {
    for (const { dataSource, query, filterBindings, type } of widgets) {
      const { sourceType, connectorId } = dataSource;
      // An unknown table has no fields and is skipped here; its error appears when the widget
      // itself asks.
      const isOwn = sourceType === 'internal' && internalTableFields(connectorId).length > 0;
      if (!isOwn || isStaticWidget(type)) continue;
      // The values of the dashboard's filters are not known yet. These filters name the fields
      // that will be needed, so that the early pass over the table covers them.
      const bound = filterBindings.map(({ targetFieldKey: field }): WidgetFilter => ({
        field,
        operator: 'equals',
        value: '',
      }));
      const filters = [...query.filters, ...bound];
      expectWidget({
        data: ownTable(connectorId),
        query: { ...query, filters },
        widgetType: type,
      });
    }
  },

  /** The fields that the records of a source have. Fails as a widget would that reads it. */
  async discoverSchema(
    dataSource: WidgetDataSource,
    signal?: AbortSignal,
    dashboardId?: string,
  ): Promise<{ readonly fields: readonly SchemaField[] }> {
    const { sourceType, connectorId, parameters } = dataSource;
    // Those that take their values from filters have none here.
    const written = Object.entries(parameters).filter(([, value]) => !/\{\{/.test(String(value)));
    // Written parameters double as filter values: { shopId: 7, state: '{{ filters.state }}' }
    // leaves { shopId: 7 }.
    const { data, columns = [] } = await readSource(dataSource, {
      filterValues: Object.fromEntries(written),
      signal,
      dashboardId,
      isProbe: true,
    });
    const fields = await compute('describe', { data }, signal);
    if (sourceType !== 'internal') {
      // A source that answers without records may still name its columns, which then become fields
      // without samples.
      return { fields: fields.length > 0 ? fields : columns.map(fieldWithoutValue) };
    }
    // Orvane knows its own fields, also those that the first records leave empty.
    const samples = new Map(fields.map(({ key, sampleValue }) => [key, sampleValue]));
    return {
      fields: internalTableFields(connectorId).map((field) =>
        samples.has(field.key) ? { ...field, sampleValue: samples.get(field.key) } : field,
      ),
    };
  },

  internalTableFields,
};

/**
 * Finds the first filter that asks for a relative period, such as equals 3d on the field at, and
 * gives that field with the start of the period. Negated and text operators are passed over, since
 * they can also match records from before the start. The period all has no start to narrow by.
 */
function recentTime({ filters = [] }: Partial<WidgetQuery>): RecentTime | undefined {
  for (const { field, operator, value } of filters) {
    const range = resolveRelativeDateRange(resolveDynamicFilterValue(value));
    const isTime = !['not_equals', 'contains', 'not_contains'].includes(operator);
    if (isTime && range && range !== 'all') return { field, start: range.start };
  }
  return undefined;
}

/**
 * With no value to judge by, the type is string: id becomes the label Id with dataType string.
 */
const fieldWithoutValue = (key: string): SchemaField => ({
  key,
  label: humanizeFieldName(key),
  dataType: 'string',
});
