// What the trial model answers when it is asked to write or change a dashboard. Over a database it sums
// up the first table that the request names, or else the first with a date. A dashboard "with mistakes"
// has a widget without a table, until the model is asked to mend it.

import type { Answer } from './model-server';
import type { ChatRequest } from './wire-formats';

const json = (value: unknown) => JSON.stringify(value, null, 2);

/**
 * The second question has neither id nor kind, so whoever reads the answer has to cope with both
 * forms.
 */
const QUESTIONS = [
  { id: 'period', label: 'Which period?', kind: 'select', options: ['This year', 'All'] },
  { label: 'What matters most?', required: false },
];

/** Whoever asks what is still unclear sends the request alone. */
export const answerAsAnalyst = ({ messages }: ChatRequest): Answer | undefined =>
  messages[0]?.text.startsWith('You are a business intelligence and dashboard design assistant')
    ? json({ questions: /ask me/i.test(messages.at(-1)?.text ?? '') ? QUESTIONS : [] })
    : undefined;

const count = { field: 'id', aggregation: 'count', alias: 'Tasks' };
const dataSource = { sourceType: 'internal', connectorId: 'tasks', operation: 'list' };

/**
 * The fixed answer for requests whose system message lists no tables.
 */
const OVER_TASKS = {
  name: 'Tasks at a glance',
  sections: [{ id: 'all', title: 'All tasks' }],
  widgets: [
    {
      type: 'kpi',
      title: 'Tasks',
      layout: { x: 0, y: 0, w: 3, h: 2 },
      dataSource,
      query: { metricFields: [count] },
    },
    {
      type: 'bar_chart',
      title: 'Tasks by status',
      layout: { x: 0, y: 2, w: 6, h: 4 },
      dataSource,
      query: { metricFields: [count], dimensionFields: [{ field: 'status' }] },
    },
    {
      type: 'line_chart',
      title: 'Tasks over time',
      layout: { x: 6, y: 2, w: 6, h: 4 },
      dataSource,
      query: {
        metricFields: [count],
        dimensionFields: [{ field: 'createdAt', dateBucket: 'day' }],
      },
    },
  ],
};

interface Column {
  readonly name: string;
  readonly type: string;
}

/**
 * Reads lines such as "- public.orders (id integer, paid_at timestamp with time zone)". The first
 * word of a column is its name and the rest its type, so types of several words stay whole.
 */
const readTables = (system: string) =>
  [...system.matchAll(/^- ([\w.]+) \((.+)\)$/gm)].map(([, table = '', columns = '']) => ({
    table,
    columns: columns.split(', ').map((column): Column => {
      const [name = '', ...type] = column.split(' ');
      return { name, type: type.join(' ') };
    }),
  }));

function overDatabase(request: string, system: string) {
  const tables = readTables(system);
  // The name counts too, so that "created_at" is a date even where it is stored as text.
  const isDate = ({ name, type }: Column) => /date|time/i.test(type) || /_(?:at|date)$/.test(name);
  // The table's name has to stand in the request as it is listed, apart from upper and lower case.
  // At least one table must have been read.
  const { table, columns } =
    tables.find((one) => request.toLowerCase().includes(one.table.toLowerCase())) ??
    tables.find((one) => one.columns.some(isDate)) ??
    tables[0]!;
  const date = columns.find(isDate);
  // Adding up keys makes no sense, so "id" and "customer_id" are left out although they are
  // integers.
  const numbers = columns.filter(
    ({ name, type }) => /dec|num|real|double|float|int/i.test(type) && !/id$/i.test(name),
  );
  // Of "quantity" and "total_price" this takes "total_price", even if it comes second; with no
  // such name the first number will do.
  const amount =
    numbers.find(({ name }) => /amount|value|price|total|budget/i.test(name)) ?? numbers[0];
  // A table without numbers still gets a figure: the count of its first column.
  const metric = amount
    ? { field: amount.name, aggregation: 'sum', alias: amount.name }
    : { field: columns[0]!.name, aggregation: 'count', alias: table };
  const sqlQuery = `SELECT * FROM ${table}`;
  // `from` is joined straight to the table name: "SELECT * FROM orders" and "_of_nobody" ask for
  // the table "orders_of_nobody".
  const widget = (type: string, title: string, dimensionFields: readonly object[], from = '') => ({
    type,
    title,
    dataSource: { sourceType: 'sql', sqlQuery: sqlQuery + from },
    query: { metricFields: [metric], dimensionFields },
  });
  // Groups the bars by a text that is likely to repeat, such as a status, rather than by a name or
  // title.
  const group = columns.find(
    (column) =>
      /char|text/i.test(column.type) && !isDate(column) && !/name|title|key/i.test(column.name),
  );
  // Only the line chart carries the suffix, so the mistake needs a table with a date.
  const mistake = /with mistakes/i.test(request) ? '_of_nobody' : '';
  return {
    name: `All about ${table}`,
    widgets: [
      widget('kpi', `${metric.alias} in all`, []),
      ...(date
        ? [widget('line_chart', 'By month', [{ field: date.name, dateBucket: 'month' }], mistake)]
        : []),
      ...(group ? [widget('bar_chart', `By ${group.name}`, [{ field: group.name }])] : []),
    ],
  };
}

/** Adds a figure with the words of the instruction. */
function change(dashboard: string, instruction: string): string {
  const { name, widgets } = JSON.parse(dashboard);
  const title = instruction.trim().split('\n', 1)[0]!.slice(0, 60);
  // Known widgets are sent back as id and type alone.
  const known = widgets.map(({ id, type }: { id: string; type: string }) => ({ id, type }));
  // The new widget takes over the data source and query of the first. JSON.stringify leaves out
  // the undefined id, so it does not pass for the old one.
  const added = { ...widgets[0], id: undefined, type: 'kpi', title };
  return json({ name, widgets: [...known, added] });
}

/**
 * Expects one widget as JSON on each line. Other lines, such as those with the errors, are
 * dropped, and the mended widgets come back as an array.
 */
const mend = (widgets: string): string =>
  json(
    widgets
      .replaceAll('_of_nobody', '')
      .split('\n')
      .filter((line) => line.startsWith('{'))
      .map((line) => JSON.parse(line)),
  );

/**
 * The parts are the groups of the pattern, without the whole match. [^] also matches line breaks,
 * so a group can span many lines.
 */
export const ANALYSIS_RULES: readonly (readonly [
  lastMessage: RegExp,
  answer: (parts: readonly string[], chat: ChatRequest) => string,
])[] = [
  [
    /^User request: ([^]*)/,
    ([request = ''], { messages }) => {
      // The tables are in the system message, not in the request that the pattern matches.
      const system = messages[0]?.text ?? '';
      return json(system.includes('\nTables:\n') ? overDatabase(request, system) : OVER_TASKS);
    },
  ],
  [
    /^Current Dashboard:\n([^]+?\n\})\n\nInstruction:\n([^]*)/,
    ([dashboard = '', instruction = '']) => change(dashboard, instruction),
  ],
  [
    /^Engine: \w+\nTables:\n[^]*\nBroken widgets and their errors:\n([^]*)/,
    ([widgets = '']) => mend(widgets),
  ],
];
