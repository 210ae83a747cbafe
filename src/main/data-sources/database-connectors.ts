/*
 * Lets saved database connections be used through the general connector interface. A call arrives
 * with a connector id, a tool name and loose arguments; the id and the name are looked up, the
 * arguments are checked, and `requestOf` turns them into one typed request for
 * `databaseSourceService`. Describing the schema is the exception and goes to `introspect`
 * instead.
 */
import { assertTextArguments } from '#shared/connectors/text-arguments';
import { NonRetryableError } from '#shared/errors';
import type { DatabaseTable } from '#shared/records/data-source';
import {
  databaseConnectorId,
  connectionIdFromConnector,
  findDatabaseConnectorTool,
  toolsForConnection,
  type DatabaseConnectorTool,
} from '#shared/steps/database/database-connector';
import { parseExactJson, plainText } from '#shared/workflow/json-value';

import type { ConnectorSourceService, ToolCallOptions } from '../integrations/connector-source';
import { databaseSourceService } from './database-source-service';
import type { DatabaseOperationRequest, DatabaseOperationResult } from './operations/operation';
import { columnsFrom, filtersFrom, recordFrom, rowsFrom } from './operations/read-values';

type Arguments = Readonly<Record<string, unknown>>;

const YES = /^(?:true|1|yes|on)$/i;

/** Every saved connection as a connector. A read-only one offers only the tools that change nothing. */
export const databaseConnectors: ConnectorSourceService = {
  source: 'database',

  // A connection without a `readOnly` value counts as read-only here, as it does in
  // `databaseSourceService.operate`.
  list: () =>
    databaseSourceService.list().map(({ id, name, readOnly }) => ({
      id: databaseConnectorId(id),
      name,
      enabled: true,
      tools: toolsForConnection(readOnly !== false),
      status: { status: 'ready', statusLabel: 'Ready', statusDetail: '' },
    })),

  run: (connectorId, toolName, given, options) =>
    runDatabaseTool(connectorId, toolName, given, options),
};

/** What an operation gives, or else the tables of the database. */
export type DatabaseToolAnswer =
  DatabaseOperationResult | { readonly tables: readonly DatabaseTable[] };

export async function runDatabaseTool(
  connectorId: string,
  toolName: string,
  given: Arguments,
  { signal }: ToolCallOptions = {},
): Promise<DatabaseToolAnswer> {
  const connectionId = connectionIdFromConnector(connectorId);
  if (!connectionId) throw new NonRetryableError(`"${connectorId}" is not a database connector.`);
  const tool = findDatabaseConnectorTool(toolName);
  if (!tool) throw new NonRetryableError(`"${toolName}" is not a database capability.`);
  // Must come before `requestOf`, which fills in defaults for what is missing and ignores
  // arguments that it does not know.
  assertTextArguments(tool, given);
  if (tool.operation === 'describe') {
    return { tables: await databaseSourceService.introspect(connectionId, signal) };
  }
  return databaseSourceService.operate(requestOf(connectionId, tool, given), signal);
}

function requestOf(
  connectionId: string,
  { operation }: DatabaseConnectorTool,
  given: Arguments,
): DatabaseOperationRequest {
  // Only the words of `YES` turn a switch on, in any case and with spaces around them: ` Yes ` and
  // `1` do, `0` and `off` do not.
  const isOn = (name: string) => YES.test(plainText(given[name]).trim());
  const createsTable = operation === 'create-table';
  const isRow =
    operation === 'fetch' ||
    operation === 'insert' ||
    operation === 'update' ||
    operation === 'delete';
  // What is not one of the four row operations runs as `custom` SQL. Only `query` is marked as a
  // read-only statement, and `create-table` switches schema changes on by itself, whatever the
  // arguments say. A missing `limit` becomes 500.
  return {
    connectionId,
    operation: isRow ? operation : 'custom',
    table: plainText(given['table']).trim() || undefined,
    columns: plainText(given['columns'])
      .split(',')
      .map((column) => column.trim())
      .filter(Boolean),
    values: rowsFrom(jsonOf(given['values'], 'Values'), 'Values'),
    filters: filtersFrom(jsonOf(given['filters'], 'Conditions'), 'Condition'),
    limit: Number(given['limit'] ?? 500),
    sql: plainText(given['sql']) || undefined,
    parameters: recordFrom(jsonOf(given['parameters'], 'Parameters') ?? {}, 'Parameters'),
    allowAllRows: isOn('allowAllRows'),
    allowSchemaChanges: createsTable || isOn('allowSchemaChanges'),
    schemaAction: createsTable ? 'create-table' : 'sql',
    schemaColumns: columnsFrom(jsonOf(given['schemaColumns'], 'Table columns')),
    ifNotExists: isOn('ifNotExists'),
    readOnlyStatement: operation === 'query',
  };
}

/** Models and workflows give JSON as text or as it is. */
function jsonOf(value: unknown, label: string): unknown {
  // Undefined stands for not given, so that an empty text is no JSON error.
  if (value == null || value === '') return undefined;
  if (typeof value !== 'string') return value;
  // Plain JSON parsing would round 1234567890123456789 to the nearest double, 1234567890123456768,
  // and a condition on an id could then hit another row.
  const data = parseExactJson(value);
  if (data === undefined) throw new NonRetryableError(`${label} must be valid JSON.`);
  return data;
}
