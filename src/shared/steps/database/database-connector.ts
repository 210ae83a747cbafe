/*
 * Describes database connections as connectors: how their ids are formed and read back, which
 * tools they offer, and how filter operators and SQL text are checked. The tools are built once,
 * when the module loads, from short definitions that `defineTool` expands into input names and a
 * text-only schema. Lookups and the choice for read-only connections then work on that one table.
 * Nothing here opens a connection or runs a statement.
 */
import { type TextArgumentsSchema, textArgumentsSchema } from '#shared/connectors/text-arguments';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

/** Every saved database connection is also a connector, with the tools of this table. */

export const DATABASE_CONNECTOR_PREFIX = 'orvane.database.';

/**
 * The reverse of `connectionIdFromConnector`: `DB1` becomes `orvane.database.DB1`. The id is not
 * checked, and an empty one gives the bare prefix, which reads back as undefined.
 */
export function databaseConnectorId(connectionId: string): string {
  return DATABASE_CONNECTOR_PREFIX + connectionId;
}

/** The connection behind a connector id, or undefined when it is no database connector. */
export function connectionIdFromConnector(connectorId: string): string | undefined {
  if (!connectorId.startsWith(DATABASE_CONNECTOR_PREFIX)) return undefined;
  // Cutting off the 16 characters of the prefix leaves `DB1` from `orvane.database.DB1`. An id
  // that is blank after trimming becomes undefined, so callers have a single case for "no
  // connection".
  return connectorId.slice(DATABASE_CONNECTOR_PREFIX.length).trim() || undefined;
}

/** Whether a connector step runs an operation that gives rows of a database. */
export function isDatabaseConnectorStep(step: WorkflowStep): boolean {
  // A step without a tool name gives no rows yet, and `describe-schema` lists tables and columns
  // instead. Any other name counts, the writing tools included; the name is not looked up in the
  // tool table.
  const tool = plainText(step.inputs.toolName);
  return (
    plainText(step.inputs.connectorId).startsWith(DATABASE_CONNECTOR_PREFIX) &&
    tool !== '' &&
    tool !== 'describe-schema'
  );
}

/** What follows a step's result key in the names of the single facts about its rows. */
export const DATABASE_SUFFIXES = ['Rows', 'First', 'Columns', 'Count', 'Affected'];

/**
 * The canonical operator names. The type below is derived from this list, and the tool description
 * of `filters` prints it, so both follow when an entry is added.
 */
export const DATABASE_FILTER_OPERATORS = [
  'eq',
  'neq',
  'gt',
  'gte',
  'lt',
  'lte',
  'like',
  'not-like',
  'in',
  'not-in',
  'is-null',
  'is-not-null',
] as const;
export type DatabaseFilterOperator = (typeof DATABASE_FILTER_OPERATORS)[number];

/**
 * Other spellings that conditions may use. Keys have to be lower case, because the lookup lowers
 * the word first. A Map finds only its own entries, so a word like `constructor` stays unknown.
 */
const FILTER_OPERATOR_ALIASES: ReadonlyMap<string, DatabaseFilterOperator> = new Map([
  ['not-null', 'is-not-null'],
  ['null', 'is-null'],
  ['ne', 'neq'],
  ['!=', 'neq'],
  ['<>', 'neq'],
  ['=', 'eq'],
  ['>', 'gt'],
  ['>=', 'gte'],
  ['<', 'lt'],
  ['<=', 'lte'],
]);

/** The operator that a condition means, "eq" when it names none; undefined for an unknown word. */
export function normalizeDatabaseFilterOperator(raw: unknown): DatabaseFilterOperator | undefined {
  // Trimming comes before the fallback, so a blank operator also means `eq`. ` <> ` becomes `<>`
  // and `NOT-NULL` becomes `not-null`, both of which the alias map then resolves.
  const word = plainText(raw).trim().toLowerCase() || 'eq';
  // Canonical names win over aliases. An unknown word gives undefined and not `eq`, so that a
  // misspelled operator can be told from an omitted one.
  return (
    DATABASE_FILTER_OPERATORS.find((operator) => operator === word) ??
    FILTER_OPERATOR_ALIASES.get(word)
  );
}

/** Why a statement is refused, or undefined when it holds no template. */
export function sqlTemplateError(sql: string): string | undefined {
  const start = sql.indexOf('{{');
  // The search starts after the opening braces, so only a `}}` that follows them counts. In
  // `SELECT 1 -- }} {{` the opening is at 15, the search begins at 17 and finds nothing, and the
  // text passes as free of templates.
  const end = start < 0 ? -1 : sql.indexOf('}}', start + 2);
  if (end < 0) return undefined;
  // Adding 2 keeps the closing braces. For `SELECT {{ a }}, {{ b }}` start is 7 and end is 12, so
  // the slice from 7 to 14 is `{{ a }}`. Later templates are not reported until this one is gone.
  const template = sql.slice(start, end + 2);
  // `JSON.stringify` adds the quotes and escapes those within the template, so the example can be
  // copied into `parameters` as it is.
  return `The SQL contains the template ${template}. Workflow values are never written into SQL text, because that would let a value change the statement. Replace it with a placeholder such as :value and pass the value in "parameters", e.g. {"value": ${JSON.stringify(template)}}.`;
}

/**
 * Wording shared by the descriptions of both SQL tools, so that they explain placeholders alike.
 */
export const NAMED_PARAMETER_SYNTAX = ':name (a colon, then letters, digits or underscores)';

/**
 * One tool as callers see it. The definitions in the table give the first five fields;
 * `defineTool` derives the other three from the inputs, which keeps names, JSON inputs and schema
 * in agreement.
 */
export interface DatabaseConnectorTool {
  readonly name: string;
  readonly description: string;
  readonly operation:
    'fetch' | 'query' | 'insert' | 'update' | 'delete' | 'custom' | 'create-table' | 'describe';
  readonly permission: 'read' | 'write' | 'destructive';
  /**
   * Decides whether a read-only connection offers the tool. It is set apart from `permission`, and
   * the two have to agree: the tools marked `read` have false here, the others true.
   */
  readonly writes: boolean;
  readonly inputNames: readonly string[];
  /** The inputs that are given as JSON text. */
  readonly jsonInputs: readonly string[];
  readonly inputSchema: TextArgumentsSchema;
}

/**
 * The short form in which the table describes an input. Leaving out `json` means plain text.
 */
interface ToolInput {
  readonly description: string;
  readonly json?: true;
}

/** Every input is text, as all step inputs are; a JSON input is declared as the text it comes in. */
export function defineTool(
  definition: Omit<DatabaseConnectorTool, 'inputNames' | 'jsonInputs' | 'inputSchema'>,
  inputs: Readonly<Record<string, ToolInput>>,
  required: readonly string[],
): DatabaseConnectorTool {
  // The order in which the inputs are written is kept. For `update-rows` the names become `table`,
  // `values`, `filters`, `allowAllRows`, and the JSON inputs `values` and `filters`. The flag
  // itself is not passed on to the schema; it shows there only as the added sentence "Supply as
  // JSON text."
  const entries = Object.entries(inputs);
  return {
    ...definition,
    inputNames: Object.keys(inputs),
    jsonInputs: entries.filter(([, input]) => input.json).map(([name]) => name),
    inputSchema: textArgumentsSchema(
      Object.fromEntries(
        entries.map(([name, { description, json }]) => [
          name,
          json ? `${description} Supply as JSON text.` : description,
        ]),
      ),
      required,
    ),
  };
}

/**
 * This input and the two after it are shared by several tools. They have to stand above the table,
 * which reads them while the module loads.
 */
const table = { description: 'Table name, optionally schema-qualified.' };
const filters: ToolInput = {
  description: `Rows to match, as [{"column":"status","operator":"eq","value":"open"}]. Operators: ${DATABASE_FILTER_OPERATORS.join(', ')}.`,
  json: true,
};
const parameters: ToolInput = {
  description: 'Values to bind, as an object keyed by placeholder name (without the colon).',
  json: true,
};

/**
 * The third argument of each definition lists the required inputs, by the same names as the keys
 * of the second. Switches such as `allowAllRows` and `ifNotExists` are text like the rest, so
 * their descriptions ask for "true" in quotes. `query-sql` and `run-sql` take the same two main
 * inputs, but only the first is marked as reading, so it alone remains on a read-only connection.
 */
export const DATABASE_CONNECTOR_TOOLS: readonly DatabaseConnectorTool[] = [
  defineTool(
    {
      name: 'fetch-rows',
      description:
        'Read rows from a table with optional column selection, conditions and a row limit.',
      operation: 'fetch',
      permission: 'read',
      writes: false,
    },
    {
      table,
      columns: { description: 'Comma-separated columns to return. Defaults to every column.' },
      filters,
      limit: { description: 'Maximum rows to return. Defaults to 500.' },
    },
    ['table'],
  ),
  defineTool(
    {
      name: 'query-sql',
      description: `Run one read-only SELECT (or WITH … SELECT) query the builder cannot express. It runs in a read-only session, so it is available on read-only connections. Values are bound through ${NAMED_PARAMETER_SYNTAX} placeholders, never interpolated. Large results are truncated.`,
      operation: 'query',
      permission: 'read',
      writes: false,
    },
    {
      sql: {
        description: `The SELECT or WITH query, with a ${NAMED_PARAMETER_SYNTAX} placeholder for every value.`,
      },
      parameters,
    },
    ['sql'],
  ),
  defineTool(
    {
      name: 'insert-rows',
      description: 'Insert one row, or many, into a table.',
      operation: 'insert',
      permission: 'write',
      writes: true,
    },
    {
      table,
      values: {
        description: 'One object, or an array of objects, keyed by column name.',
        json: true,
      },
    },
    ['table', 'values'],
  ),
  defineTool(
    {
      name: 'update-rows',
      description: 'Update the rows matching a set of conditions.',
      operation: 'update',
      permission: 'write',
      writes: true,
    },
    {
      table,
      values: {
        description: 'Columns to set, as an object keyed by column name.',
        json: true,
      },
      filters,
      allowAllRows: {
        description: 'Set to "true" to update every row when no conditions are given.',
      },
    },
    ['table', 'values'],
  ),
  defineTool(
    {
      name: 'delete-rows',
      description: 'Delete the rows matching a set of conditions.',
      operation: 'delete',
      permission: 'destructive',
      writes: true,
    },
    {
      table,
      filters,
      allowAllRows: {
        description: 'Set to "true" to delete every row when no conditions are given.',
      },
    },
    ['table'],
  ),
  defineTool(
    {
      name: 'run-sql',
      description:
        'Run a parameterised statement the builder cannot express. Parameters are bound, never interpolated.',
      operation: 'custom',
      permission: 'destructive',
      writes: true,
    },
    {
      sql: {
        description: `The statement, with a ${NAMED_PARAMETER_SYNTAX} placeholder for every value.`,
      },
      parameters,
      allowSchemaChanges: {
        description: 'Set to "true" to permit DDL (CREATE, ALTER, DROP).',
      },
    },
    ['sql'],
  ),
  defineTool(
    {
      name: 'create-table',
      description:
        "Create a table from portable column definitions, translated to the connected engine's own types.",
      operation: 'create-table',
      permission: 'write',
      writes: true,
    },
    {
      table: { description: 'Name of the table to create, optionally schema-qualified.' },
      schemaColumns: {
        description:
          'Columns, as [{"name":"id","type":"bigint","primaryKey":true,"autoIncrement":true},{"name":"title","type":"string","nullable":true}]. Types: string, text, integer, bigint, decimal, boolean, date, timestamp, json, uuid, binary.',
        json: true,
      },
      ifNotExists: {
        description: 'Set to "true" to succeed without changes when the table already exists.',
      },
    },
    ['table', 'schemaColumns'],
  ),
  defineTool(
    {
      name: 'describe-schema',
      description:
        'List the tables and columns this connection exposes, so a query can be written against what is actually there.',
      operation: 'describe',
      permission: 'read',
      writes: false,
    },
    {},
    [],
  ),
];

/**
 * The name has to match exactly, including case: `Update-Rows` finds nothing.
 */
export function findDatabaseConnectorTool(name: string): DatabaseConnectorTool | undefined {
  return DATABASE_CONNECTOR_TOOLS.find((tool) => tool.name === name);
}

/** A read-only connection offers only the tools that change nothing. */
export function toolsForConnection(readOnly: boolean): readonly DatabaseConnectorTool[] {
  // Three of the eight tools remain when `readOnly` is true. Otherwise the shared table itself is
  // returned, not a copy, which is why the return type is readonly.
  return readOnly
    ? DATABASE_CONNECTOR_TOOLS.filter((tool) => !tool.writes)
    : DATABASE_CONNECTOR_TOOLS;
}
