/*
 * Sends each widget source to the reader for its `sourceType` and returns that reader's answer.
 * Readers do their own permission checks, and the one for internal tables is written out here.
 */
import type { WidgetDataSource } from '#shared/dashboards/definition';

import { readApi } from './api-source';
import { readJson } from './json-source';
import { readMcpTool } from './mcp-source';
import { assertAllowed } from './marketplace-widgets';
import { isRecordEntity, ownTable } from './own-records';
import type { SourceContext, SourceAnswer } from './source-answer';
import { readSqlSource } from './sql-source';

type Reader = (
  source: WidgetDataSource,
  context: SourceContext,
) => SourceAnswer | Promise<SourceAnswer>;

const READERS: Readonly<Record<string, Reader>> = {
  internal(source, context) {
    const { connectorId } = source;
    // An unknown table fails here, before permission to read it is asked for.
    const data = ownTable(connectorId);
    if (!isRecordEntity(connectorId)) {
      assertAllowed(source, context, `read the table “${connectorId}” of Orvane's own database`);
    }
    return { data };
  },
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
  // Without `hasOwn`, a type such as "constructor" would find a function that objects inherit, and
  // call it as a reader.
  const read = Object.hasOwn(READERS, sourceType) ? READERS[sourceType] : undefined;
  if (!read) throw new Error(`Unsupported source type "${sourceType}"`);
  return read(source, context);
}
