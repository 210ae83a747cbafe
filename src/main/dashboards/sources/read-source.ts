import type { WidgetDataSource } from '#shared/dashboards/definition';
import type { GlobalFilterValues } from '#shared/dashboards/filters';
import type { SourceData } from '#shared/dashboards/query-calls';

import { readApi } from './api-source';
import { readJson } from './json-source';
import { readMcpTool } from './mcp-source';
import { ownTable } from './own-records';
import { readSqlSource } from './sql-source';

export interface SourceContext {
  /** The values of the dashboard's filters, by their keys. */
  readonly filterValues: GlobalFilterValues;
  readonly signal?: AbortSignal | undefined;
  /**
   * Only the fields are of interest: a few records do, and what has no value gets one where nothing
   * can come of it.
   */
  readonly isProbe?: boolean;
}

export interface SourceAnswer {
  readonly data: SourceData;
  /** The source held more records than these. */
  readonly rowLimit?: number | undefined;
  /** The arguments of a tool that filters with their names fill in. */
  readonly openArguments?: readonly string[];
  /** The names of the fields, for the case that there are no records. */
  readonly columns?: readonly string[];
}

type Reader = (
  source: WidgetDataSource,
  context: SourceContext,
) => SourceAnswer | Promise<SourceAnswer>;

const READERS: Readonly<Record<string, Reader>> = {
  internal: ({ connectorId }) => ({ data: ownTable(connectorId) }),
  api: readApi,
  mcp: readMcpTool,
  sql: readSqlSource,
  json: readJson,
};

/** Reads what a widget's source holds, whatever kind of source it is. */
export async function readSource(
  source: WidgetDataSource,
  context: SourceContext,
): Promise<SourceAnswer> {
  const { sourceType } = source;
  const read = Object.hasOwn(READERS, sourceType) ? READERS[sourceType] : undefined;
  if (!read) throw new Error(`Unsupported source type "${sourceType}"`);
  return read(source, context);
}
