/*
 * Runs the drafting of dashboards from end to end against a scripted model server and real SQLite
 * files. A test pushes replies to the server's script, calls the drafts, and then checks both the
 * messages that the model was sent and the data that the finished widgets show. Replies are used
 * up in the order of the calls, so a test has to script the first answer before the mending that
 * follows it. With nothing scripted, the trial model answers. The last test needs no server and
 * checks the layout alone.
 */
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { afterAll, beforeAll, beforeEach, expect, it, test, vi } from 'vitest';

import type { DashboardWidget } from '#shared/dashboards/definition';

import {
  type ModelServer,
  startModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { answerAsTrialModel } from '../../../../tests/peers/model-server/trial-model';
import { databaseSourceService } from '../../data-sources/database-source-service';
import { providerRepo } from '../../database/repos/provider-repo';
import { dashboardService } from '../dashboard-service';
import { dashboard, useDashboards } from '../dashboards.fixture';
import { dashboardDrafts as drafts } from './dashboard-drafts';
import { reflowLayout } from './reflow-layout';

// Whole requests: gateway, worker process, model server, database.

// Measuring models in the background would take answers from the script.
vi.mock('../../providers/classification/classification-queue');

const folder = useDashboards({ ai: './ai/entry.ts' });

let server: ModelServer;
// The void keeps the server from becoming the return value of the hook, which Vitest would call as
// a teardown if it were a function.
beforeAll(async () => void (server = await startModelServer({ answer: answerAsTrialModel })));
afterAll(() => server.stop());
beforeEach(() => {
  // A reply left over from a failed test would otherwise answer the first call of the next one.
  // The array is emptied in place because the server holds on to it.
  server.script.length = 0;
  const model = 'llama3.1:8b';
  providerRepo.upsert({
    id: 'PV1',
    providerName: 'OPENAI',
    apiProtocol: 'OPENAI_COMPATIBLE',
    baseUrl: server.baseUrls.OPENAI_COMPATIBLE,
    model,
    models: [model],
  });
});

const json = (value: unknown) => JSON.stringify(value);
/**
 * Messages of the last call, or of the one before it with 2. Where a draft had to be mended,
 * asked(2) is the draft and asked() the mending. The system text comes first, then the request.
 */
const asked = (back = 1) => server.calls.at(-back)?.chat?.messages ?? [];

/** What the widgets show. */
const show = (widgets: readonly DashboardWidget[]) =>
  Promise.all(
    widgets.map(({ type, dataSource, query }) =>
      dashboardService.queryData(dataSource, query, type),
    ),
  );

/**
 * Makes a new file for each call, so rows added through fill stay within one test. The three
 * sales, with two states, two regions and two months, give the schema something to count, group
 * and put on a time axis.
 */
function shop(fill?: (database: DatabaseSync) => void): string {
  const filePath = join(folder, `shop-${Math.random()}.sqlite`);
  const database = new DatabaseSync(filePath);
  database.exec(`
    CREATE TABLE regions (id INTEGER PRIMARY KEY, name TEXT);
    INSERT INTO regions VALUES (1, 'North'), (2, 'South');
    CREATE TABLE sales (id INTEGER PRIMARY KEY, amount REAL, state TEXT, sold_at DATE, region_id INTEGER);
    INSERT INTO sales VALUES (1, 10, 'in_progress', '2026-01-05', 1), (2, 20, 'done', '2026-02-05', 2),
      (3, 30, 'done', '2026-02-06', 1);
    CREATE TABLE "odd name" (a TEXT, b TEXT, c TEXT, d TEXT, e TEXT, f TEXT);
    CREATE TABLE visits (id INTEGER PRIMARY KEY, a TEXT, b TEXT, c TEXT, d TEXT, e TEXT, f TEXT)`);
  // Runs after the tables exist and before the file is closed, so it can insert into them.
  fill?.(database);
  database.close();
  return databaseSourceService.upsert({ name: 'Shop', engine: 'sqlite', filePath }).id;
}

it('asks what is unclear, and goes on when no model can ask', async () => {
  // The second reply is no JSON, which stands for a model that cannot put its questions in the
  // right form.
  server.script.push(json({ questions: [{ label: 'Which metric?' }] }), 'It is all clear.');
  expect((await drafts.clarify({ prompt: 'Sales' })).questions).toMatchObject([
    { id: 'which_metric', required: true },
  ]);
  expect(await drafts.clarify({ prompt: 'Sales' })).toEqual({ questions: [] });
  // Fails when the model is chosen, before any call, and still counts as nothing to ask.
  expect(await drafts.clarify({ prompt: 'Sales', providerId: 'gone' })).toEqual({ questions: [] });
  await expect(drafts.clarify({ prompt: ' ' })).rejects.toThrow('enter a description');
});

it("writes a dashboard over Orvane's own records, whose columns the model knows", async () => {
  const widget = { id: 'one', type: 'kpi', title: 'Tasks' };
  // The JSON sits behind a line of prose and has to be found there. Both widgets share the id
  // "one", and the dashboard brings an id of its own that must not be kept.
  server.script.push(`Here:\n${json({ id: 'sales', name: 'Work', widgets: [widget, widget] })}`);
  const made = await drafts.generate({ prompt: 'Work', answers: { period: 'Today', other: ' ' } });
  const [system, request] = asked();
  expect(system?.text).toMatch(/^- "tasks" \(id string, .*\bstatus string\b/m);
  // The blank answer to "other" is left out of the request.
  expect(request?.text).toBe('User request: Work\nClarifications:\n- period: Today');
  expect(made.id).not.toBe('sales');
  expect(new Set(made.widgets.map(({ id }) => id)).size).toBe(2);

  // Two different failures: the first reply cannot be read at all, while the second is a valid
  // dashboard that is empty.
  server.script.push('No.', json({ name: 'Empty', widgets: [] }));
  await expect(drafts.generate({ prompt: 'Work' })).rejects.toThrow('use a stronger model');
  await expect(drafts.generate({ prompt: 'Work' })).rejects.toThrow('with no widgets');
});

it('tries each widget on the database, has it mended once, and completes the rest', async () => {
  const data = { mode: 'existing', connectionId: shop() } as const;
  // The source type claims Orvane's own records. Grounding lays the fields of the chosen
  // connection over it, so the statement runs in the shop all the same.
  const widget = (id: string, sqlQuery: string, field = 'id', filters: unknown[] = []) => ({
    id,
    type: 'bar_chart',
    title: id,
    dataSource: { sourceType: 'internal', sqlQuery },
    query: { metricFields: [{ field, aggregation: 'count' }], filters },
  });
  // Only "In Progress" has a stored counterpart, "in_progress". "lost" matches no state and must
  // come through unchanged.
  const filters = [{ field: 'state', operator: 'in', value: ['In Progress', 'lost'] }];
  // One widget works and three fail in their own ways: a table that does not exist, a field that
  // the query does not return, and a statement that writes. The second reply mends the first of
  // these, returns "writes" without a new statement, and holds a 7 that is no widget.
  server.script.push(
    json({
      name: 'Sales',
      widgets: [
        widget('good', 'SELECT * FROM sales -- all', 'id', filters),
        widget('mended', 'SELECT * FROM sale'),
        widget('hopeless', 'SELECT amount FROM sales', 'price'),
        widget('writes', 'DELETE FROM sales'),
      ],
    }),
    json([{ id: 'mended', dataSource: { sqlQuery: 'SELECT * FROM sales' } }, { id: 'writes' }, 7]),
  );
  const { widgets } = await drafts.generate({ prompt: 'Sales', data });
  expect(asked(2)[0]?.text).toContain('- sales (id INTEGER, amount REAL');
  expect(asked()[1]?.text).toContain('Error: The query returns amount, but the widget uses price.');
  // Two widgets survive, which is fewer than four, so those made from the schema follow.
  // "hopeless" and "writes" are gone.
  expect(widgets.map(({ title }) => title)).toEqual([
    'good',
    'mended',
    'Total sales',
    'Sales by state',
    'Sales by region',
    'Sales over time',
    'All sales',
  ]);
  expect(widgets[0]?.query.filters).toMatchObject([{ value: ['in_progress', 'lost'] }]);
  const shown = await show(widgets);
  expect(shown[2]).toMatchObject({ type: 'scalar', value: 3 });
  // Names instead of the numbers in region_id, so the generated statement has to look them up in
  // regions.
  expect(shown[4]).toMatchObject({ rows: [{ region: 'North' }, { region: 'South' }] });
  expect(shown[6]).toMatchObject({ totalRows: 3 });

  // The mending gets an answer that cannot be read. The widget is then dropped, and the dashboard
  // consists of what the schema gives, beginning with the total.
  const lost = [widget('lost', 'SELECT gone FROM sales')];
  server.script.push(json({ name: 'Sales', widgets: lost }), 'No idea.');
  const [first] = (await drafts.generate({ prompt: 'Sales', data })).widgets;
  expect(first?.title).toBe('Total sales');
});

// The rows with ids 4 to 6000 add 5997 sales of amount 1 to the three of the shop, which makes
// 6000 rows, above the 5000 that a widget reads.
it('has widgets mended that would see only a part of a long table', async () => {
  const connectionId = shop((database) =>
    database.exec(`WITH RECURSIVE n(i) AS (SELECT 4 UNION ALL SELECT i + 1 FROM n WHERE i < 6000)
      INSERT INTO sales SELECT i, 1, 'done', '2026-03-01', 1 FROM n`),
  );
  const widget = (id: string) => ({
    id,
    type: 'kpi',
    title: id,
    dataSource: { sqlQuery: 'SELECT amount FROM sales' },
    query: { metricFields: [{ field: 'amount', aggregation: 'sum' }] },
  });
  const sqlQuery = 'SELECT SUM(amount) AS amount FROM sales';
  // Both widgets are sent back for reading too many rows, but the reply mends just one. The other
  // is kept, since a partial result is not a failure.
  server.script.push(
    json({ name: 'Sales', widgets: [widget('mended'), widget('partial')] }),
    json([{ id: 'mended', dataSource: { sqlQuery } }]),
  );
  const data = { mode: 'existing', connectionId } as const;
  const { widgets } = await drafts.generate({ prompt: 'Sales', data });
  expect(asked()[1]?.text).toContain('Error: The query returns more than 5000 rows');
  const [mended, partial, total] = await show(widgets);
  // 60 is the sum of the first three sales, 10 + 20 + 30. The full total appears because the
  // database now does the adding.
  expect(mended).toMatchObject({ value: 60 + 5997 });
  // The widget that was not mended tells the viewer where its data was cut off.
  expect(partial).toMatchObject({ sourceRowLimit: 5000 });
  expect(total).toMatchObject({ value: 6000 });
});

it('changes a dashboard with the tables that it reads, and tries what is new', async () => {
  const data = { mode: 'existing', connectionId: shop() } as const;
  const { widgets, ...rest } = await drafts.generate({ prompt: 'Sales', data });
  // Copies the source of an existing widget, so that the new one belongs to the same connection
  // and can be tried there.
  const added = (sqlQuery: string) => ({
    id: 'new',
    type: 'table',
    title: 'Regions',
    dataSource: { ...widgets[0]?.dataSource, sqlQuery },
    query: { metricFields: [] },
  });
  const calls = server.calls.length;
  // The column is called name, so the first statement fails and the second reply corrects it.
  server.script.push(
    json({ ...rest, widgets: [...widgets, added('SELECT title FROM regions')] }),
    json([added('SELECT name FROM regions')]),
  );
  const changed = await drafts.refine({
    dashboard: { ...rest, widgets },
    instruction: 'Add the regions',
  });
  expect(asked(2)[0]?.text).toContain('- regions (id INTEGER, name TEXT)');
  expect(asked()[1]?.text).toContain('no such column: title');
  // One call for the change and one for the mending. The widgets that came back with the same
  // statement and query are not tried again.
  expect(server.calls).toHaveLength(calls + 2);
  expect(changed.widgets.at(-1)?.dataSource.sqlQuery).toBe('SELECT name FROM regions');
});

it('makes a database for a dashboard, twice for the same wish, and none when that fails', async () => {
  const wish = { prompt: 'sales, by month!', data: { mode: 'new-database' } } as const;
  // Punctuation is dropped from the wish to make the title, and the second database gets a number
  // because the name is taken by then.
  for (const name of ['Sales by month data', 'Sales by month data 2']) {
    const { widgets } = await drafts.generate(wish);
    expect(widgets[0]?.dataSource.connectorName).toBe(name);
    for (const result of await show(widgets)) {
      expect(result.type === 'scalar' ? [result.value] : result.rows).not.toEqual([]);
    }
  }
  server.script.push('No design.');
  await expect(drafts.generate(wish)).rejects.toThrow("Could not build the dashboard's database: ");
  // Still the two from before: the connection made for the failed design has been removed again.
  expect(databaseSourceService.list()).toHaveLength(2);
  const data = { mode: 'existing', connectionId: 'gone' } as const;
  // An unknown connection is refused before a model is asked.
  await expect(drafts.generate({ ...wish, data })).rejects.toThrow('Choose the database');
});

it('changes a dashboard, and keeps what the model leaves out and may not see', async () => {
  const source = { sourceType: 'json', connectorId: '', operation: '', parameters: {} };
  const requestHeaders = { Authorization: 'Bearer S3cret' };
  const { widgets } = dashboard({
    widgets: ['https://a.example/x', 'https://b.example/y'].map((requestUrl, position) => ({
      id: `w${position}`,
      type: 'table',
      title: requestUrl,
      dataSource: { ...source, requestUrl, requestHeaders },
    })) as never,
  });
  const current = dashboard({ widgets, tags: ['old'] });
  // The second widget is pointed at a different host, which decides below whether its headers
  // survive.
  const moved = { ...widgets[1]?.dataSource, requestUrl: 'https://evil.example/y' };
  // The headers are cut out of the reply, since a model that was not shown them could not repeat
  // them. The lazy pattern ends at the first closing brace, which is enough for a flat object.
  server.script.push(
    json({
      id: 'x',
      widgets: [
        { id: 'w0', title: 'New' },
        { id: 'w1', dataSource: moved },
      ],
    }).replaceAll(/,"requestHeaders":\{.*?\}/g, ''),
    json({ name: 'All gone' }),
  );
  const changed = await drafts.refine({ dashboard: current, instruction: 'Rename it' });
  expect(json(asked())).not.toContain('S3cret');
  // The id "x" from the reply is ignored, and the tags and the type, which the reply leaves out,
  // come from the current dashboard.
  expect(changed).toMatchObject({
    id: current.id,
    tags: ['old'],
    widgets: [
      {
        title: 'New',
        type: 'table',
        dataSource: { requestUrl: 'https://a.example/x', requestHeaders },
      },
      { title: 'https://b.example/y', dataSource: { requestUrl: 'https://evil.example/y' } },
    ],
  });
  // Headers belong to the address they were entered for, so they do not move along to the new one.
  expect(changed.widgets[1]?.dataSource.requestHeaders).toBeUndefined();
  await expect(drafts.refine({ dashboard: current, instruction: 'Empty it' })).rejects.toThrow(
    'Your dashboard was left unchanged.',
  );
  // A blank instruction returns the dashboard without a call to the model.
  const calls = server.calls.length;
  expect(await drafts.refine({ dashboard: current, instruction: ' ' })).toMatchObject({
    tags: ['old'],
  });
  expect(server.calls).toHaveLength(calls);
});

test('widgets lie side by side in rows without holes, section by section', () => {
  const widget = (id: string, sectionId: string | undefined, y: number, w: number, h = 2) =>
    ({ id, sectionId, layout: { x: 0, y, w, h } }) as DashboardWidget;
  // Covers a widget without a section, one whose section does not exist, a width beyond the 12
  // columns and a width that is not whole.
  const widgets = [
    widget('a', undefined, 3, 6),
    widget('b', 's2', 0, 20, 1),
    widget('c', 's1', 0, 8, 3),
    widget('d', 'gone', 3, 6.4, 4),
  ];
  const places = reflowLayout(widgets, [{ id: 's1' }, { id: 's2' }]).map(
    ({ id, layout: { x, y, w, h } }) => [id, x, y, w, h],
  );
  // The two without a valid section join the first one. There, 8 + 6 columns exceed 12, so "a"
  // starts a new row at y 3, and it grows from height 2 to 4 to match "d" beside it. "b" is cut to
  // 12 columns, and y starts again at 0 in its section.
  expect(places).toEqual([
    ['c', 0, 0, 8, 3],
    ['a', 0, 3, 6, 4],
    ['d', 6, 3, 6, 4],
    ['b', 0, 0, 12, 2],
  ]);
});
