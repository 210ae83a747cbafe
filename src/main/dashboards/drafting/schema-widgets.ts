/*
 * Builds widgets from the schema of a database without asking a model. One main table is chosen,
 * the names that its id columns point to are joined in, and small queries find the columns with
 * few distinct values. widgetsOver then lays out a total, a chart for each dimension, a weekly
 * trend if there is a date column, and a table of the records. The charts and the total read
 * counts made by the database, and only the last widget reads plain rows.
 */
import type { DashboardWidget, DimensionField, MetricField } from '#shared/dashboards/definition';
import { createDefaultWidget } from '#shared/dashboards/new-dashboard';
import type { WidgetType } from '#shared/dashboards/widget-types';
import { qualifiedName } from '#shared/data-sources/identifiers';
import type { DatabaseColumn, DatabaseTable } from '#shared/records/data-source';

import type { PreparedData } from './prepared-data';
import { quoted, readValues, sqlSourceOf } from './sql-source';

export const RECORDS_WIDGET = 'base-records';

/**
 * Covers columns and joined names together. Columns come first, so four of them leave no chart for
 * a joined name.
 */
const MOST_DIMENSIONS = 4;
/** Fewer values tell nothing, and more make no chart. */
const FEWEST_VALUES = 2;
const MOST_VALUES = 12;

/** The column with the number of records. */
const COUNT = 'row_count';

/**
 * Matches anywhere in the type, so varchar(20) counts as text too.
 */
const TEXT_TYPE = /char|text|string|clob/i;
/**
 * Also matches within a longer name: "filename" is passed over just like "name".
 */
const FREE_TEXT = /name|title|description|email|url|note|comment/i;
const NAME_COLUMN = /^(?:name|full_name|title|label)$/i;

interface Join {
  /** The column of the result, which holds the name of what a record belongs to. */
  readonly label: string;
  readonly selected: string;
  readonly joined: string;
}

/**
 * Widgets for the table that has the most to show, made of the schema alone. The tables that the
 * drafted widgets name in their statements come first: they are what the dashboard is about.
 */
export async function schemaDashboardWidgets(
  prepared: PreparedData,
  statements: readonly string[],
  signal?: AbortSignal,
): Promise<DashboardWidget[]> {
  // A table with a single column has nothing to group by, and one whose name cannot be quoted
  // cannot stand in a statement.
  const tables = prepared.tables.filter(
    (table) => table.columns.length > 1 && quoted(prepared, qualifiedName(table)),
  );
  // All words of the statements in lower case, so "FROM Tasks t" gives from, tasks and t. Without
  // any word, match returns null and the set is empty.
  const names = new Set(
    statements
      .join(' ')
      .toLowerCase()
      .match(/[\w$#]+/g),
  );
  const isRead = ({ table }: DatabaseTable) => Number(names.has(table.toLowerCase()));
  // Being named outweighs size: a named table with 5 columns goes before an unnamed one with 30.
  const [main] = tables.toSorted(
    (a, b) => isRead(b) - isRead(a) || b.columns.length - a.columns.length,
  );
  if (!main) return [];
  // The position makes each alias unique. Two columns that point to the same table thus get a join
  // each, such as j2 and j5.
  const joins = main.columns.flatMap(
    (column, position) => joinFor(column, `j${position}`, main, tables, prepared) ?? [],
  );
  const sqlQuery = [
    `SELECT ${['m.*', ...joins.map(({ selected }) => selected)].join(', ')}`,
    `FROM ${quoted(prepared, qualifiedName(main))} m`,
    ...joins.map(({ joined }) => joined),
  ].join(' ');
  const dimensions = [
    ...(await categoricalColumns(main, prepared, signal)),
    ...joins.map(({ label }) => label),
  ].slice(0, MOST_DIMENSIONS);
  // Of a long table, a widget would see only the first rows, so the database counts them.
  const counting = (field?: string): string => {
    const column = field && `q.${quoted(prepared, field)}`;
    const selected = [...(column ? [column] : []), `COUNT(*) AS ${COUNT}`].join(', ');
    // For "status" this selects the status and its COUNT(*) from the joined query, one row for
    // each status. Without a field there is no GROUP BY, and a single row holds the total.
    return `SELECT ${selected} FROM (${sqlQuery}) q${column ? ` GROUP BY ${column}` : ''}`;
  };
  // The check must be for null alone, because undefined comes from the total and asks for a count.
  return widgetsOver(main, dimensions, (groupedBy) => ({
    ...sqlSourceOf(prepared.connection),
    sqlQuery: groupedBy === null ? sqlQuery : counting(groupedBy),
  }));
}

function widgetsOver(
  main: DatabaseTable,
  dimensions: readonly string[],
  /** Reads the records themselves for null, or else their number, of each group or of all. */
  sourceOf: (groupedBy?: string | null) => DashboardWidget['dataSource'],
): DashboardWidget[] {
  const entity = labelFor(main.table);
  // The rows arrive already counted, so the widget has to sum them. With 40 open and 60 closed
  // records the sum is 100, whereas counting the rows would give 2. In the trend, the same sum
  // adds up the dates of a week.
  const counted = { field: COUNT, aggregation: 'sum', alias: entity } as const;
  const widget = (
    id: string,
    type: WidgetType,
    title: string,
    [x, y, w, h]: readonly [x: number, y: number, w: number, h: number],
    dimensionFields: readonly DimensionField[] = [],
    metricFields: readonly MetricField[] = [counted],
  ): DashboardWidget => {
    const empty = createDefaultWidget(type, title);
    return {
      ...empty,
      id,
      layout: { ...empty.layout, x, y, w, h },
      dataSource: sourceOf(metricFields.length > 0 ? dimensionFields[0]?.field : null),
      query: { ...empty.query, metricFields, dimensionFields },
      displayOptions: {},
    };
  };
  // The first date column in the table's own order carries the trend.
  const date = main.columns.find(isDate);
  // The total takes the first 2 rows of the grid, and the charts stand in pairs, each 4 high.
  // Three dimensions need two such rows, so what follows starts at 2 + 4 * 2 = 10.
  const below = 2 + 4 * Math.ceil(dimensions.length / 2);
  return [
    widget('base-total', 'kpi', `Total ${entity.toLowerCase()}`, [0, 0, 3, 2]),
    ...dimensions.map((field, position) =>
      widget(
        `base-by-${field}`,
        position === 0 ? 'pie_donut' : 'bar_chart',
        `${entity} by ${labelFor(field).toLowerCase()}`,
        [position % 2 === 0 ? 0 : 6, 2 + 4 * Math.floor(position / 2), 6, 4],
        [{ field }],
      ),
    ),
    ...(date
      ? [
          widget(
            'base-trend',
            'line_chart',
            `${entity} over time`,
            [0, below, 12, 4],
            [{ field: date.name, dateBucket: 'week' }],
          ),
        ]
      : []),
    widget(
      RECORDS_WIDGET,
      'table',
      `All ${entity.toLowerCase()}`,
      [0, date ? below + 4 : below, 12, 6],
      [],
      [],
    ),
  ];
}

/** Brings in the name of what a column such as "project_id" points to. */
function joinFor(
  { name }: DatabaseColumn,
  alias: string,
  main: DatabaseTable,
  tables: readonly DatabaseTable[],
  prepared: PreparedData,
): Join | undefined {
  // "project_id" gives "project". A column that is just "id" gives nothing and gets no join.
  const base = /^(.+)_id$/.exec(name.toLowerCase())?.[1];
  const parent = base && parentTable(base, main, tables);
  if (!parent || parent === main) return undefined;
  const label = base.replace(/_+/g, '_');
  // The result already holds every column of the main table through m.*, so an equal label would
  // appear in it twice.
  if (main.columns.some((column) => column.name.toLowerCase() === label)) return undefined;
  const [key, title, own, as] = [
    parent.columns.find((column) => column.name.toLowerCase() === 'id')?.name,
    parent.columns.find((column) => NAME_COLUMN.test(column.name))?.name,
    name,
    label,
  ].map((part) => part && quoted(prepared, part));
  // The parent needs both an id and a column for its name, and all four names must be quotable.
  // Otherwise the reference gets no chart, though its column still comes with m.*.
  if (!key || !title || !own || !as) return undefined;
  const table = quoted(prepared, qualifiedName(parent));
  // A LEFT JOIN keeps records that point to nothing, so the totals still include them.
  return {
    label,
    selected: `${alias}.${title} AS ${as}`,
    joined: `LEFT JOIN ${table} ${alias} ON ${alias}.${key} = m.${own}`,
  };
}

/**
 * Exact names go first, in the order of the list: "category" finds "categories" through its third
 * form. Failing that, a leading "assigned_" or "owner_" is dropped and the first other table whose
 * singular ends in the rest is taken, so "assigned_user" finds "app_users".
 */
function parentTable(
  base: string,
  main: DatabaseTable,
  tables: readonly DatabaseTable[],
): DatabaseTable | undefined {
  const names = [`${base}s`, `${base}es`, base.replace(/y$/, 'ies'), base];
  const role = base.replace(/^(?:assigned|owner)_/, '');
  return (
    names
      .map((name) => tables.find(({ table }) => table.toLowerCase() === name))
      .find((table) => table !== undefined) ??
    tables.find((table) => table !== main && singular(table.table.toLowerCase()).endsWith(role))
  );
}

/**
 * The endings go in this order: "categories" becomes "category", "boxes" becomes "box" and "tasks"
 * becomes "task".
 */
const singular = (name: string): string =>
  name
    .replace(/ies$/, 'y')
    .replace(/(s|x|ch|sh)es$/, '$1')
    .replace(/s$/, '');

/** The columns whose values make groups, such as a status. */
async function categoricalColumns(
  main: DatabaseTable,
  prepared: PreparedData,
  signal: AbortSignal | undefined,
): Promise<string[]> {
  const found: string[] = [];
  for (const column of main.columns) {
    const { name, dataType } = column;
    if (found.length === MOST_DIMENSIONS) break;
    // Type and name are tested first because they cost nothing, while each column that passes
    // costs a query.
    if (!TEXT_TYPE.test(dataType) || FREE_TEXT.test(name) || isDate(column)) continue;
    const count = await distinctValues(name, main, prepared, signal);
    if (count >= FEWEST_VALUES && count <= MOST_VALUES) found.push(name);
  }
  return found;
}

/**
 * COUNT(DISTINCT) skips nulls, so a column with one value and some nulls gives 1 and makes no
 * chart. A failed query or an unquotable name gives 0, which is below FEWEST_VALUES, so the column
 * is passed over without an error.
 */
async function distinctValues(
  name: string,
  main: DatabaseTable,
  prepared: PreparedData,
  signal: AbortSignal | undefined,
): Promise<number> {
  const column = quoted(prepared, name);
  if (!column) return 0;
  const table = quoted(prepared, qualifiedName(main));
  const sql = `SELECT COUNT(DISTINCT ${column}) AS n FROM ${table}`;
  const [count] = await readValues(prepared, sql, 1, signal);
  return Number(count ?? 0);
}

/** SQLite keeps dates as texts. */
const isDate = ({ name, dataType }: DatabaseColumn): boolean =>
  /date|time/i.test(dataType) || /_(?:at|date|on)$/i.test(name);

/**
 * Turns "due_date" into "Due date".
 */
function labelFor(name: string): string {
  const words = name.replaceAll('_', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}
