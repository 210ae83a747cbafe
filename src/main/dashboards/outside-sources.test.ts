/*
 * Runs dashboard queries against sources outside the program's own records: a local HTTP server,
 * raw JSON and JSON files, SQLite files, an imported API and an MCP server run as a child process.
 * Most tests go through rowsOf or dashboardService.queryData and compare the rows, the error
 * message or the requests that the HTTP server noted. That note is emptied before each test, and
 * MCP connections are closed after each. Later tests also check what a dashboard from the
 * marketplace may read before the user allows it.
 */
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { fileURLToPath } from 'node:url';

import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';

import type { WidgetDataSource } from '#shared/dashboards/definition';

import { provideConnectorSources } from '../integrations/tools/connector-tool-service';
import { apiConnectors } from '../integrations/runtime/api-connectors';
import { apiIntegrationService } from '../integrations/api-integration-service';
import { mcpConnectors } from '../mcp/mcp-connectors';
import { mcpManager } from '../mcp/mcp-manager';
import { dashboardService } from './dashboard-service';
import { rowsOf, useDashboards } from './dashboards.fixture';
import { contentOf } from './sources/mcp-source';

const folder = useDashboards();

/**
 * Reassigned rather than cleared, so the server's handler must read this variable anew at each
 * request, as it does.
 */
let requests: string[] = [];
/**
 * Answers /text with something that is no JSON and /gone with 404. Other addresses get a record
 * that echoes the URL as it arrived, so tests can check the encoding.
 */
const server = createServer((request, response) => {
  const url = request.url ?? '';
  requests.push(`${request.method} ${url}`);
  if (url.startsWith('/text')) return void response.end('no JSON');
  if (url.startsWith('/gone')) return void response.writeHead(404, 'Not Found').end();
  // Late enough for others to ask for the same.
  setTimeout(() => response.end(JSON.stringify({ data: [{ url, place: { city: 'Ulm' } }] })), 50);
});
let base = '';
beforeAll(async () => {
  // Port 0 lets the system pick a free one, so the address is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
beforeEach(() => void (requests = []));
afterEach(() => mcpManager.disconnectAll());
afterAll(() => void server.close());

/**
 * Reads base when called. Calling it while the tests are being collected would give an address
 * without a host.
 */
const json = (requestUrl: string, rest: Partial<WidgetDataSource> = {}) => ({
  sourceType: 'json',
  requestUrl: base + requestUrl,
  ...rest,
});

test('two widgets with one address cause one request, and a cancelled one stops no other', async () => {
  const query = (requestId: string) =>
    dashboardService.queryData(json('/a'), {}, 'table', { requestId });
  // The expectation is attached before the cancelling, so that the rejection already has a handler
  // when it comes.
  const cancelled = expect(query('1')).rejects.toThrow('Query aborted by caller.');
  const other = query('2');
  expect(dashboardService.cancelQuery('1')).toEqual({ cancelled: true });
  await cancelled;
  expect(await other).toMatchObject({ rows: [{ url: '/a', 'place.city': 'Ulm' }] });
  expect(requests).toEqual(['GET /a']);
  // The second query has finished, so its id no longer stands for anything to cancel.
  expect(dashboardService.cancelQuery('2')).toEqual({ cancelled: false });
});

// Values are percent-encoded, so the & of R&D does not start another parameter. A placeholder
// without a filter, such as :other, stays as written. The list ['a', ' b ', ''] becomes 'a', 'b'
// in quotes: trimmed, and without its empty entry.
test.each([
  ['/x?q={{ filters.unit }}', '/x?q=R%26D'],
  ['/x/:unit/{unit}?q=1', '/x/R%26D/R%26D?q=1'],
  ['/x/:other', '/x/:other'],
  ['/x?from={{ period.from }}&in={{ list.list }}', '/x?from=1970-01-01&in=%27a%27%2C%20%27b%27'],
])('values arrive whole in the address %s', async (written, url) => {
  const rows = await rowsOf(json(written), { unit: 'R&D', list: ['a', ' b ', ''] });
  expect(rows).toMatchObject([{ url }]);
});

// The sources are functions because base is still unset when this table is built.
test.each([
  [() => json('/x/:id'), 'may not be ".."'],
  [() => json('/x', { requestMethod: 'delete' }), 'DELETE requests change it'],
  [() => json('/text'), /^Response from ".*\/text" is not valid JSON\./],
  [() => json('/gone'), 'HTTP Error 404: Not Found while fetching JSON'],
  [() => ({ sourceType: 'json', filePath: '/tmp/{{ path }}.json' }), 'cannot be part of a file'],
  [() => ({ sourceType: 'json' }), 'requires a valid URL, file path, or raw JSON'],
  [() => ({ sourceType: 'csv' }), 'Unsupported source type "csv"'],
])('source %# is refused', async (source, message) => {
  await expect(rowsOf(source(), { id: '..', path: '../secret' })).rejects.toThrow(message);
});

// The quotes in the name are escaped and cannot end the text they stand in, while count, written
// outside quotes, stays the number 3.
test('values in JSON stay values, in a text and elsewhere', async () => {
  const rawJson = '[{ "name": "Mr {{ name }}", "count": {{ count }} }]';
  const rows = await rowsOf({ sourceType: 'json', rawJson }, { name: '", "x": "', count: 3 });
  expect(rows).toEqual([{ name: 'Mr ", "x": "', count: 3 }]);
});

test('a timeline gets days that it can sort, a table those of the source', async () => {
  // 05/01 alone could be a day in May, but 31 cannot be a month, so both are expected to be read
  // with the day first.
  const days = ['05/01/2027', '31/01/2027'].map((date) => ({ date }));
  const source = { sourceType: 'json', rawJson: JSON.stringify(days) };
  expect(await dashboardService.queryData(source, {}, 'table')).toMatchObject({ rows: days });
  expect(await dashboardService.queryData(source, {}, 'timeline')).toMatchObject({
    rows: [{ date: '2027-01-31' }, { date: '2027-01-05' }],
  });
});

/**
 * Writes the same file each time, so the old table is dropped first. Ids run from 1 to rows; odd
 * ones are in EU, even ones in R&D, which makes 3500 of each for 7000 rows.
 */
function createDatabase(rows: number): string {
  const databasePath = join(folder, 'shop.sqlite');
  const database = new DatabaseSync(databasePath);
  database.exec('DROP TABLE IF EXISTS sales; CREATE TABLE sales (id INTEGER, region TEXT)');
  // The LIMIT inside the recursive part is what stops the counting.
  database.exec(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT ${rows})
    INSERT INTO sales SELECT i, iif(i % 2, 'EU', 'R&D') FROM n`);
  database.close();
  return databasePath;
}

test('SQL over a file binds filters, and says when it read only a part', async () => {
  const databasePath = createDatabase(7000);
  const sql = (sqlQuery: string) => ({ sourceType: 'sql', databasePath, sqlQuery });
  // The last key is no valid parameter name, and must not disturb a query that does not use it.
  const filters = { region: 'R&D', list: ['EU', 'US'], "x' OR 1": 1 };
  // The :30 inside the quoted time looks like a named parameter but has to stay text.
  const counted = `SELECT count(*) AS n, '12:30' AS time FROM sales WHERE region`;
  const answer = [{ n: 3500, time: '12:30' }];
  expect(await rowsOf(sql(`${counted} = {{ filters.region }}`), filters)).toEqual(answer);
  // Only EU of the two listed regions has rows, hence 3500 again. The closing comment must not
  // swallow anything added after the query.
  expect(await rowsOf(sql(`${counted} IN ({{ list.list }}) -- done`), filters)).toEqual(answer);
  expect(await rowsOf(sql(`${counted} = @region`), filters)).toEqual(answer);

  // Of the 7000 rows 5000 are read, and sourceRowLimit tells that the count covers just those.
  const all = await dashboardService.queryData(sql('SELECT * FROM sales;'), {}, 'kpi');
  expect(all).toMatchObject({ value: 5000, sourceRowLimit: 5000 });
  await expect(rowsOf(sql(`SELECT 1 '/*'; DELETE FROM sales --*/`))).rejects.toThrow();
  await expect(rowsOf(sql('SELECT colour FROM sales'))).rejects.toThrow('no such column: colour');
  // Without rows there are no values to describe, so the field comes from the column name and has
  // the type string.
  const { fields } = await dashboardService.discoverSchema(sql('SELECT id FROM sales WHERE 0'));
  expect(fields).toEqual([{ key: 'id', label: 'Id', dataType: 'string' }]);
});

test('finds the records of a recent time behind thousands of older ones', async () => {
  // One row for each hour, oldest first: id 7000 is now and id 1 lies 6999 hours back. The last
  // three days are the 72 rows at the end, beyond the first 5000, so they must be picked before
  // the row limit applies.
  const sqlQuery = `SELECT id, datetime('now', 'localtime', (id - 7000) || ' hours') AS at FROM sales;`;
  const source = { sourceType: 'sql', databasePath: createDatabase(7000), sqlQuery };
  const filters = [{ field: 'at', operator: 'equals', value: '3d' }] as const;
  const metricFields = [{ field: 'id', aggregation: 'count' }] as const;
  const result = await dashboardService.queryData(source, { filters, metricFields }, 'kpi');
  expect(result).toMatchObject({ value: 72 });
  expect(result).not.toHaveProperty('sourceRowLimit');
});

test('a SQLite file answers VALUES and EXPLAIN, and has all times of a day', async () => {
  const databasePath = createDatabase(3);
  const sql = (sqlQuery: string) => ({ sourceType: 'sql', databasePath, sqlQuery });
  // SQLite itself names the columns of VALUES column1, column2 and so on.
  expect(await rowsOf(sql(`VALUES ('North', 1)`))).toEqual([{ column1: 'North', column2: 1 }]);
  expect(await rowsOf(sql('EXPLAIN QUERY PLAN SELECT * FROM sales'))).toHaveLength(1);
  // The same moment written with a space and with a T. Compared as text, a space sorts before T,
  // so a start of day written with T would lose the first form. Both have to count, which gives 2.
  const stamps = `SELECT datetime('now', 'localtime') AS at UNION SELECT strftime('%Y-%m-%dT%H:%M:%S', 'now', 'localtime')`;
  const today = `SELECT count(*) AS n FROM (${stamps}) WHERE at >= {{ filters.period.start }}`;
  expect(await rowsOf(sql(today), { period: 'today' })).toEqual([{ n: 2 }]);
});

// Without databasePath the query runs on the program's own database, whose tasks table is empty
// here.
test('SQL without a file reads the records of Orvane', async () => {
  const sqlQuery = 'SELECT count(*) AS n FROM tasks';
  expect(await rowsOf({ sourceType: 'sql', sqlQuery })).toEqual([{ n: 0 }]);
});

test('a JSON file is read with a name from a filter', async () => {
  // Begins with a byte order mark, which has to go before parsing. Column b is shorter than a, so
  // its second row is filled with null.
  writeFileSync(join(folder, 'north.json'), '\uFEFF{"a":[1,2],"b":[3]}');
  const source = { sourceType: 'json', filePath: join(folder, '{{ area }}.json') };
  const rows = await rowsOf({ ...source, recordShape: 'columns' }, { area: 'north' });
  expect(rows).toEqual([
    { a: 1, b: 3 },
    { a: 2, b: null },
  ]);
});

test('an imported API gets the filters that it takes, and is found by its name', async () => {
  // The service finds connectors through what is registered here, so this comes before the first
  // query.
  provideConnectorSources([apiConnectors]);
  const parameter = (key: string) => ({ key, value: '' });
  apiIntegrationService.upsert({
    name: 'Shop',
    category: 'Sales',
    description: '',
    baseUrl: base,
    enabled: true,
    authType: 'none',
    endpoints: [
      {
        id: 'orders',
        name: 'Orders',
        method: 'GET',
        path: '/orders/{shopId}',
        params: ['region', 'state'].map(parameter),
      },
      {
        id: 'pets',
        name: 'Pets',
        method: 'GET',
        path: '/pets',
        params: [{ ...parameter('tags'), valueType: 'array', required: true }],
      },
      { id: 'cancel', name: 'Cancel', method: 'DELETE', path: '/orders', params: [] },
    ],
  });
  // The id matches nothing on this machine, so the API is found by its name, whatever the case:
  // shop for Shop.
  const source = (rest: Partial<WidgetDataSource>) => ({
    sourceType: 'api',
    connectorId: 'another machine',
    connectorName: 'shop',
    operation: 'orders',
    ...rest,
  });
  // No filter gives a state, so that parameter is left off. The region is sent although no
  // parameter asks for it, because the endpoint declares it; colour is not declared and is
  // dropped.
  const parameters = { shopId: 7, state: '{{ filters.state }}' };
  await rowsOf(source({ parameters }), { region: 'R&D', colour: 'red' });
  expect(requests).toEqual(['GET /orders/7?region=R%26D']);
  // An array parameter repeats its key for each value, and a single text counts as a list of one.
  // Discovering the schema has no filter values, so the required tags gets 1 in its place.
  const pets = source({ operation: 'pets', parameters: { tags: '{{ filters.tags }}' } });
  await rowsOf(pets, { tags: ['cat', 'dog'] });
  await rowsOf(pets, { tags: 'cat' });
  await dashboardService.discoverSchema(pets);
  expect(requests.slice(1)).toEqual([
    'GET /pets?tags=cat&tags=dog',
    'GET /pets?tags=cat',
    'GET /pets?tags=1',
  ]);

  requests = [];
  // Region is not declared as an array, so its values are joined by a comma, sent as %2C. An empty
  // list leaves the parameter off.
  await rowsOf(source({ parameters }), { region: ['EU', 'US'] });
  await rowsOf(source({ parameters }), { region: [] });
  expect(requests).toEqual(['GET /orders/7?region=EU%2CUS', 'GET /orders/7']);

  const { fields } = await dashboardService.discoverSchema(source({}));
  expect(fields.map(({ key }) => key)).toEqual(['url', 'place', 'place.city']);
  await expect(rowsOf(source({ operation: 'cancel' }))).rejects.toThrow('DELETE');
  // A value like YOUR_SHOP_HERE counts as not filled in, and the message names the parameter in
  // words.
  await expect(rowsOf(source({ parameters: { shopId: 'YOUR_SHOP_HERE' } }))).rejects.toMatchObject({
    code: 'DASHBOARD_SOURCE_NOT_CONFIGURED',
    message: expect.stringContaining('Set the shop id'),
  });
  await expect(rowsOf(source({ connectorName: 'Mail' }))).rejects.toMatchObject({
    code: 'DASHBOARD_CONNECTOR_MISSING',
    message: expect.stringContaining('Install ‘Mail’ from the Connector Gallery'),
  });
});

test('a tool of an MCP server gives the records in its answer', async () => {
  provideConnectorSources([mcpConnectors]);
  const program = fileURLToPath(
    import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js'),
  );
  // Both paths are quoted because they may contain spaces.
  const { id } = mcpManager.upsert({
    name: 'Everything',
    enabled: true,
    command: `"${process.execPath}" "${program}"`,
    arguments: ['stdio'],
    environmentVariables: { GREETING: 'good morning' },
  });
  const source = { sourceType: 'mcp', connectorId: 'EVERYTHING' };
  // Saving the server does not make its tools available to a query; the connection has to stand
  // first.
  await expect(rowsOf({ ...source, operation: 'get-env' })).rejects.toThrow('not connected');
  await mcpManager.reconnect(id);
  expect(await rowsOf({ ...source, operation: 'get-env' })).toMatchObject([
    { GREETING: 'good morning' },
  ]);
  const weather = { ...source, operation: 'get-structured-content' };
  // The source writes no parameters, so the location reaches the tool from the filter of that
  // name.
  expect(await rowsOf(weather, { location: 'Chicago', colour: 'red' })).toMatchObject([
    { temperature: expect.anything() },
  ]);
  // Marked as coming from the marketplace, so the call of a tool is refused until the user allows
  // it.
  const stranger = dashboardService.upsert({ name: 'S', definition: { fromMarketplace: true } });
  const sent = dashboardService.queryData(
    { ...source, operation: 'gzip-file-as-resource' },
    {},
    'table',
    {
      dashboardId: stranger.id,
    },
  );
  await expect(sent).rejects.toThrow(
    'call “gzip-file-as-resource” of “Everything” at each refresh',
  );
  await expect(rowsOf({ ...source, operation: 'echo' })).rejects.toThrow(/"echo"|message/);
  // The tool adds numbers, so the text 2 has to arrive as a number, like the 3 that the filter
  // puts in for b.
  const sum = { ...source, operation: 'get-sum', parameters: { a: '2', b: '{{ filters.b }}' } };
  expect(JSON.stringify(await rowsOf(sum, { b: 3 }))).toContain('The sum of 2 and 3 is 5.');
  const half = { ...sum, parameters: { a: '2' } };
  const globalFilterValues = { b: '3', region: 'EU' };
  // Argument b is named because the parameters leave it open. Argument a is written, and region is
  // no argument of the tool.
  expect(await dashboardService.queryData(half, {}, 'kpi', { globalFilterValues })).toMatchObject({
    openArguments: ['b'],
  });
});

// The records may come as one text item each or under structuredContent. When both hold them, as
// in the second result, they must not appear twice.
test('a list is found wherever MCP servers put it', () => {
  const list = [{ id: 1 }, { id: 2 }];
  const content = list.map((item) => ({ type: 'text', text: JSON.stringify(item) }));
  for (const result of [{ content }, { content, structuredContent: { result: list } }]) {
    expect(contentOf(result, 'list')).toEqual(list);
  }
});

test('a dashboard from the marketplace, or a copy, asks before it reaches for more', async () => {
  const id = 'DS1';
  const definition = { widgets: [] };
  dashboardService.upsert({ id, name: 'Figures', definition }, { byMarketplace: true });
  // Saving under the same id without the marketplace option does not lift the restriction, and a
  // duplicate inherits it.
  const edited = dashboardService.upsert({ id, name: 'Mine', definition });
  const copy = dashboardService.duplicate(edited.id);
  const own = dashboardService.upsert({ name: 'Own', definition });
  writeFileSync(join(folder, 'salaries.json'), '[{"a":1}]');
  const ask = (dataSource: object, dashboardId: string) =>
    dashboardService.queryData(dataSource, {}, 'table', { dashboardId });

  // Each key is a part of the message that the refusal of its source has to contain.
  const wanted = {
    'read the file “': { sourceType: 'json', filePath: join(folder, 'salaries.json') },
    'with your conversations': { sourceType: 'sql', sqlQuery: 'SELECT * FROM settings' },
    'read the table “settings”': { sourceType: 'internal', connectorId: 'settings' },
    'send a POST request to': json('/refund', { requestMethod: 'POST' }),
  };
  for (const [message, source] of Object.entries(wanted)) {
    const refusal = {
      code: 'DASHBOARD_SOURCE_NOT_ALLOWED',
      message: expect.stringContaining(message),
    };
    await expect(ask(source, id)).rejects.toMatchObject(refusal);
    await expect(ask(source, copy.id)).rejects.toMatchObject(refusal);
    await expect(dashboardService.discoverSchema(source, undefined, id)).rejects.toThrow(message);
    // The refusal comes before anything is sent.
    expect(requests).toEqual([]);
    await ask(source, own.id);
    requests = [];
    // Permission holds for this dashboard and this source; the copy is still refused afterwards.
    dashboardService.allowSource(id, source);
    await ask(source, id);
    await expect(ask(source, copy.id)).rejects.toMatchObject(refusal);
    // The allowed POST was noted too, and would fail the check for no requests in the next round.
    requests = [];
  }
  // A plain GET and the program's own tasks need no permission, even in the copy.
  await ask(json('/a'), copy.id);
  await ask({ sourceType: 'internal', connectorId: 'tasks' }, copy.id);
});
