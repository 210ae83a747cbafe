/*
 * Builds the texts that a model gets when a dashboard is clarified, drafted, refined or repaired.
 * System texts hold the rules, and request texts carry the user's words, the current dashboard or
 * the broken widgets. What a widget can read is described in two ways: Orvane's own records from
 * their internal tables, and a prepared database by a source to copy and its tables. A draft gets
 * one of the two, while a refinement may get both, and several databases. Everything here returns
 * strings or plain data, and no statement runs.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';
import { quoteDatabaseIdentifier } from '#shared/data-sources/identifiers';
import { TASK_STATUSES } from '#shared/task-status';
import { describeTables } from '#shared/data-sources/table-line';
import type { DatabaseEngine, DatabaseTable } from '#shared/records/data-source';

import { bullets, json } from '../../apps/drafting/prompts/prompt-parts';
import { internalTableFields, ownTable } from '../sources/own-records';
import { OFFERED_WIDGET_TYPES, WIDGET_SCHEMA } from './answer-schema';
import type { PreparedData } from './prepared-data';
import { sqlSourceOf } from './sql-source';

/** Orvane's own records that a new dashboard may read. */
const OWN_RECORDS = ['tasks', 'projects', 'metrics', 'apps'];

export const CLARIFY_SYSTEM = [
  'You are a business intelligence and dashboard design assistant for Orvane Platform.',
  'The user describes a dashboard. Ask 1 to 3 questions that would change how it is built: the metrics to show, how to group them, or which data source to read.',
  'Use kind "select" with options where there is a small set of sensible answers, otherwise "text".',
  'Ask nothing that the description already answers. Return an empty "questions" array when it is already clear.',
].join('\n');

/**
 * The ids have to survive because readRefined finds the earlier widget by its id. From it come the
 * settings that the answer leaves out and the request headers, so a widget with a changed id would
 * lose both.
 */
const REFINE_SYSTEM = [
  'You are a dashboard refinement assistant for Orvane.',
  "Modify the provided DashboardDefinition JSON according to the user's instruction.",
  'Preserve existing widget ids and unchanged settings.',
  'Return only the modified DashboardDefinition JSON without markdown wrapping.',
].join('\n');

/**
 * Goes into the texts for drafting and for refining. By this rule a share reaches the widget as
 * 25, not as 0.25, and two minutes as 120.
 */
const VALUE_FORMATS =
  'In displayOptions.valueFormatting, "percent" shows 25 as 25 %, "duration" takes seconds, and "currency" needs its currencyCode.';

/**
 * repairWidgets accepts only an array and matches its items by id, so an answer in another form
 * mends nothing.
 */
export const REPAIR_SYSTEM = [
  'You fix dashboard widgets whose SQL does not run.',
  'Return ONLY a JSON array of the corrected widgets, with the same ids and types. Each has a working dataSource.sqlQuery, and a query whose fields are columns that the SELECT returns.',
].join('\n');

/** What the statements of widgets can read. */
export interface ReadableData {
  /**
   * Stands in the repair request, because the right syntax of a statement depends on the engine.
   */
  readonly engine: DatabaseEngine;
  readonly tables: readonly DatabaseTable[];
}

/**
 * Describes Orvane's own records as if they were an SQLite database, so that repairRequest treats
 * them like any other. workflow_definitions joins the list because OWN_STATEMENT reads the names
 * of workflows from it.
 */
export const ownData = (): ReadableData => ({
  engine: 'sqlite',
  tables: [...OWN_RECORDS, 'workflow_definitions'].map((entity) => {
    const { table, columns } = ownTable(entity);
    const types = internalTableFields(entity).map(({ dataType }) => dataType);
    // Types are matched to columns by position, so internalTableFields and ownTable have to give
    // the same order. A column beyond the end of the types counts as "string".
    const described = columns.map(({ column }, position) => ({
      name: column,
      dataType: types[position] ?? 'string',
      nullable: true,
      primaryKey: false,
    }));
    return { table, columns: described };
  }),
});

/** Who changes a dashboard must know what it can show. `databases` are those that it reads. */
export const refineSystem = (databases: readonly PreparedData[], readsOwn: boolean): string =>
  [
    REFINE_SYSTEM,
    '',
    `A new widget has this form: ${JSON.stringify(WIDGET_SCHEMA)}`,
    'Widgets lie side by side in the order of the list, each w of 12 columns wide and h rows high. To move one, move it in the list.',
    VALUE_FORMATS,
    ...(readsOwn ? [ownRecordsGuidance()] : []),
    ...databases.map((data) =>
      [
        `\nWidgets over the ${data.connection.engine} database "${data.connection.name}" use:`,
        ...databaseGuidance(data),
      ].join('\n'),
    ),
  ].join('\n');

/**
 * With a prepared database the text describes only that one, and without it only Orvane's own
 * records. A new dashboard is thus steered to one kind of source, unlike in refineSystem.
 */
export const generateSystem = (prepared: PreparedData | undefined): string =>
  [
    'You are an expert dashboard architect for Orvane Platform.',
    'Create a complete, valid JSON DashboardDefinition adhering to schemaVersion 1.',
    `The widget types you may use: ${OFFERED_WIDGET_TYPES.map((type) => `"${type}"`).join(', ')}.`,
    ...(prepared ? [] : [ownRecordsGuidance()]),
    VALUE_FORMATS,
    'Each widget must have a valid 12-column grid layout (x, y, w, h).',
    'Return only the raw JSON object of the DashboardDefinition without markdown blocks.',
    ...(prepared ? [sqlWidgetGuidance(prepared)] : []),
  ].join('\n');

/**
 * Without answers the second part is the empty string itself, so no "Clarifications" heading
 * stands over nothing.
 */
export const generateRequest = (prompt: string, answers: string): string =>
  `User request: ${prompt}\n${answers && `Clarifications:\n${answers}`}`;

/**
 * Writes out the dashboard as it is given. Request headers must be gone by then, and
 * withoutHeaders makes such a copy.
 */
export const refineRequest = (dashboard: DashboardDefinition, instruction: string): string =>
  `Current Dashboard:\n${json(dashboard)}\n\nInstruction:\n${instruction}`;

/**
 * The example in ownRecordsGuidance. julianday counts in days, so a difference of 0.25 times 86400
 * gives 21600 seconds, the unit that the "duration" format takes. Tasks without completed_at are
 * left out, since their duration would be null.
 */
const OWN_STATEMENT = {
  sourceType: 'sql',
  connectorId: 'internal',
  operation: 'query',
  sqlQuery:
    'SELECT w.name AS workflow, (julianday(t.completed_at) - julianday(t.started_at)) * 86400 AS seconds FROM tasks t JOIN workflow_definitions w ON w.id = t.workflow_id WHERE t.completed_at IS NOT NULL',
};

/** `broken` are the widgets with what is wrong with each. */
export const repairRequest = (
  { engine, tables }: ReadableData,
  broken: readonly (readonly [widget: DashboardDefinition['widgets'][number], problem: string])[],
): string => {
  const widgets = broken.map(([{ id, type, title, dataSource, query }, problem]) => {
    // Only the statement is taken from the source. The connector and any request headers are not
    // sent, and the repaired widget keeps them from the old one.
    const { sqlQuery } = dataSource;
    return `${JSON.stringify({ id, type, title, dataSource: { sqlQuery }, query })}\nError: ${problem}`;
  });
  return [
    `Engine: ${engine}`,
    `Tables:\n${describeTables(tables)}\n`,
    `Broken widgets and their errors:\n${widgets.join('\n\n')}`,
  ].join('\n');
};

/**
 * Offers two ways to the same records: a list whose queries use the keys of fields, and a SELECT
 * for what no field holds. The two name things differently, so the last sentence leads from fields
 * to columns and from "apps" to its table.
 */
function ownRecordsGuidance(): string {
  const fields = OWN_RECORDS.map((entity) => {
    const described = internalTableFields(entity).map(({ key, dataType }) => `${key} ${dataType}`);
    return `"${entity}" (${described.join(', ')})`;
  });
  return [
    `For internal data (sourceType "internal", operation "list"), the connectorId can be one of these. Queries use only the fields in parentheses:\n${bullets(fields)}`,
    `The status of a task is one of ${TASK_STATUSES.join(', ')}.`,
    `What these fields do not hold, such as a duration or the name of a workflow, one SQLite SELECT gives. Its columns have the names of the fields with underscores, and "apps" is the table app_definitions:\n  ${JSON.stringify(OWN_STATEMENT)}`,
  ].join('\n');
}

/**
 * Serves new dashboards, where one database feeds every data widget. refineSystem calls
 * databaseGuidance directly, because there the advice on layout and on a single source would not
 * fit.
 */
function sqlWidgetGuidance(prepared: PreparedData): string {
  const { engine, name } = prepared.connection;
  return [
    '',
    `The data source for EVERY data widget is the ${engine} database "${name}". Use:`,
    ...databaseGuidance(prepared),
    'Layout: a row of KPIs, then distribution charts (status, priority, owner), a trend over time, and a detailed table of the records.',
  ].join('\n');
}

/**
 * Returns lines instead of one text, so that each caller can put its own heading above them.
 */
function databaseGuidance({ connection, tables }: PreparedData): string[] {
  // JSON.stringify drops keys that are undefined. The model therefore sees neither the connector's
  // name nor an empty parameters object, which would sit badly with the rule below that forbids
  // parameters.
  const source = {
    ...sqlSourceOf(connection),
    connectorName: undefined,
    parameters: undefined,
    sqlQuery: '<one SELECT>',
  };
  // The last line limits the advice to aggregate in the widget. With 12,000 records, a widget that
  // counts plain rows would arrive at 5,000 at most, whereas a grouped SELECT returns a few rows
  // with the full numbers.
  return [
    `  ${JSON.stringify(source)}`,
    'Tables:',
    describeTables(tables),
    'Rules for sqlQuery:',
    bullets([
      'One read-only SELECT that uses only the tables and columns above. JOINs are allowed.',
      'It returns plain rows with readable column names. Give joined names an alias, as in members.name AS assignee.',
      `Names with capitals or blanks stand in quotes, as ${quoteDatabaseIdentifier(connection.engine, 'FullName')}.`,
      'No parameters, no placeholders, no semicolons.',
    ]),
    'Aggregation happens in the widget, not in SQL:',
    bullets([
      'query.metricFields, as in {"field":"id","aggregation":"count","alias":"Tasks"}',
      'query.dimensionFields, as in {"field":"status"} or {"field":"due_date","dateBucket":"week"}',
      'Every field named in the query must be a column that the SELECT returns.',
      'A table that lists the records themselves has empty metricFields and dimensionFields.',
    ]),
    'A widget reads at most 5,000 rows. Where a table may hold more, the SELECT sums and groups, and the widget takes its columns.',
  ];
}
