import { once } from 'node:events';
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';

import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

import { NonRetryableError } from '#shared/errors';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';

import { databaseSourceService } from '../../data-sources/database-source-service';
import { apiIntegrationService } from '../../integrations/api-integration-service';
import { provideConnectorSources } from '../../integrations/tools/connector-tool-service';
import { mcpManager } from '../../mcp/mcp-manager';
import { CONNECTOR_SOURCES } from '../../startup/connector-sources';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { LOGIN, useGitRun } from '../git/git-steps.fixture';
import { getStepHandler } from '../handlers';
import { useTemporaryDatabase } from '../../database/database.fixture';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, {
  sqlite: 'sqlite/entry.ts',
  text: 'text/entry.ts',
  git: 'git/entry.ts',
});
const run = useGitRun();

const received: string[] = [];
const server = createServer(async (request, response) => {
  const { method, url, headers } = request;
  received.push(`${method} ${url} ${headers.authorization} ${await text(request)}`.trim());
  response.writeHead(Number(/status=(\d+)/.exec(url ?? '')?.[1] ?? 200)).end('{"id":7}');
});
beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
});
afterAll(() => void server.close());

beforeEach(() => {
  provideConnectorSources(CONNECTOR_SOURCES);
  received.length = 0;
  apiIntegrationService.upsert({
    name: 'Shop',
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    authType: 'bearer',
    authValue: 'stored',
    endpoints: [
      {
        id: 'order',
        name: '',
        method: 'GET',
        path: '/orders/{id}',
        params: [{ key: 'status', value: '' }],
      },
      { id: 'add', name: '', method: 'POST', path: '/orders', bodyTemplate: '{}' },
      { id: 'drop', name: '', method: 'DELETE', path: '/orders' },
    ],
  });
});

const call = async (inputs: JsonRecord, context = run.context, more = {}) => {
  const handler = await getStepHandler('MCP_TOOL');
  await handler.execute(sampleStep('step', 'MCP_TOOL', inputs, more), context);
  return context.bag.results;
};
const failure = (inputs: JsonRecord) => call(inputs).catch((error: unknown) => error);

it('calls an API with values of the run, and with a sign-in for this one step', async () => {
  const context = sampleContext({ order: { id: 'a/b' }, note: '", "x": "{{ secrets.KEY }}' });
  const shop = { connectorId: ' shop ', outputKey: 'order2' };
  const results = await call(
    {
      ...shop,
      toolName: 'order',
      arguments: '{ "id": "{{ results.order.id }}" }',
      queryParameters: '{ "page": 2 }',
      authentication: '{ "type": "Bearer", "token": "once" }',
    },
    context,
  );
  expect(results['order2']).toEqual({ status: 200, ok: true, body: { id: 7 } });
  const body = '{ "body": { "note": "{{ results.note }}" } }';
  await call({ ...shop, toolName: 'add', arguments: body }, context);
  expect(received).toEqual([
    'GET /orders/a%2Fb?page=2 Bearer once',
    'POST /orders Bearer stored {"note":"\\", \\"x\\": \\"{{ secrets.KEY }}"}',
  ]);
});

it.each([
  ['order', undefined, false],
  ['add', undefined, true],
  ['add', 0, true],
  ['add', 3, false],
])(
  'repeats a call of "%s" only when nothing is written twice',
  async (toolName, retryCount, once) => {
    const neverRepeat = vi.fn();
    const context = sampleContext({}, {}, { neverRepeat });
    const inputs = {
      connectorId: 'Shop',
      toolName,
      arguments: toolName === 'order' ? { id: 1 } : '',
    };
    await call(inputs, context, { retryCount });
    expect(neverRepeat).toHaveBeenCalledTimes(once ? 1 : 0);
  },
);

it.each<[number, JsonRecord, unknown]>([
  [404, {}, NonRetryableError],
  [503, {}, Error],
  [429, {}, Error],
  [503, { failOnHttpError: 'False' }, undefined],
])('keeps the answer when the service says %i', async (status, more, kind) => {
  const inputs = { connectorId: 'Shop', toolName: 'order', arguments: { id: 1, status } };
  const error = await call({ ...inputs, ...more }).then(
    () => undefined,
    (reason: Error) => reason,
  );
  expect(error?.constructor).toBe(kind);
  expect(error?.message).toBe(kind && `Shop · order returned HTTP ${status}.`);
  expect(run.context.bag.results['mcpResult']).toMatchObject({ ok: false, status });
});

it.each<[string, JsonRecord]>([
  ['Select a connector', { connectorId: '', serverId: 'Shop', toolName: 'order' }],
  ['Select a tool', { serverId: 'Shop' }],
  ['Tool "none" is not available', { connectorId: 'Shop', toolName: 'none' }],
  ['Dynamic headers must be valid JSON', { toolName: 'pull', headers: '{' }],
  [
    'Dynamic path parameters must resolve to a JSON object',
    { toolName: 'pull', pathParameters: '[]' },
  ],
  ['unsafe key "Constructor"', { toolName: 'pull', arguments: '{ "a": { "Constructor": 1 } }' }],
  ['256 KB safety limit', { toolName: 'pull', arguments: { remote: 'x'.repeat(300_000) } }],
  ['authentication type must be', { toolName: 'pull', authentication: '{ "type": "x" }' }],
  ['"in" to be "header" or "query"', { toolName: 'pull', authentication: { type: 'api-key' } }],
  ['Tick "Allow destructive operations"', { connectorId: 'Shop', toolName: 'drop' }],
  ['"read-workspace-file" requires: path.', { toolName: 'read-workspace-file' }],
  [
    'does not accept: encoding. Accepted: path.',
    { toolName: 'read-workspace-file', arguments: { path: 'a', encoding: 'b' } },
  ],
])('ends at once: %s', async (message, inputs) => {
  const error = await failure({ connectorId: 'orvane.git', ...inputs });
  expect(error).toBeInstanceOf(NonRetryableError);
  expect(error).toMatchObject({ message: expect.stringContaining(message) });
});

it('works on a database, whose SQL no value can change', async () => {
  const filePath = join(folder, 'shop.db');
  writeFileSync(filePath, '');
  databaseSourceService.upsert({ name: 'Stock', engine: 'sqlite', filePath, readOnly: false });
  const stock = (toolName: string, given: JsonRecord) =>
    call({ connectorId: 'Stock', toolName, arguments: JSON.stringify(given) });
  run.context.bag.results['note'] = '", "id": 9, "x": "';

  await stock('create-table', {
    table: 't',
    schemaColumns: '[{ "name": "id", "type": "integer" }, { "name": "note", "type": "text" }]',
  });
  await stock('insert-rows', { table: 't', values: '{ "id": 1, "note": "{{ results.note }}" }' });
  const found = { sql: 'SELECT * FROM t WHERE id = :id', parameters: { id: '1' } };
  expect(await stock('query-sql', found)).toMatchObject({
    mcpResultFirst: { id: 1, note: '", "id": 9, "x": "' },
    mcpResultCount: 1,
  });
  const change = { table: 't', values: '{ "note": "{{ results.gone }}" }', allowAllRows: 'true' };
  await expect(stock('update-rows', change)).rejects.toThrow('{{ results.gone }} has no value.');
  expect(await stock('describe-schema', {})).toMatchObject({ mcpResult: [{ table: 't' }] });
  await expect(stock('query-sql', { sql: 'SELECT {{ results.note }}' })).rejects.toThrow(
    'contains the template',
  );
  const disguised = '{ "sql": "SELECT {{ results.word }}", "parameters": {{ results.none }}{} }';
  run.context.bag.results['word'] = '1';
  await expect(
    call({ connectorId: 'Stock', toolName: 'query-sql', arguments: disguised }),
  ).rejects.toThrow('must be valid JSON before');
});

it('works on the files of the workspace, and on no others', async () => {
  const { workspaceDir } = run.context;
  const files = async (toolName: string, given: JsonRecord) =>
    (await call({ connectorId: 'orvane.git', toolName, arguments: given }))['mcpResult'];
  const written = { path: 'a/b/c.txt', content: 'One\r\nTWO two\n' };
  expect(await files('write-workspace-file', written)).toEqual({
    path: 'a/b/c.txt',
    sizeBytes: 13,
  });
  expect(await files('read-workspace-file', { path: join(workspaceDir, 'a/b/c.txt') })).toEqual({
    path: 'a/b/c.txt',
    sizeBytes: 13,
    content: written.content,
  });
  writeFileSync(join(workspaceDir, 'picture'), 'two\0');
  mkdirSync(join(workspaceDir, 'node_modules'));
  symlinkSync(folder, join(workspaceDir, 'out'));

  const list = { recursive: 'true', maxEntries: '' };
  expect(await files('list-workspace-files', list)).toEqual({
    root: '.',
    entries: expect.toSatisfy((entries: { path: string }[]) => {
      const paths = entries.map(({ path }) => path).sort();
      return paths.join() === 'a,a/b,a/b/c.txt,picture';
    }),
  });
  expect(await files('list-workspace-files', { recursive: true, maxEntries: '-3' })).toMatchObject({
    entries: { length: 1 },
  });
  const match = { path: 'a/b/c.txt', line: 2, text: 'TWO two' };
  const search = (more: JsonRecord) => files('search-workspace-files', { query: 'Two', ...more });
  expect(await search({})).toEqual({ query: 'Two', matches: [match], truncated: false });
  expect(await search({ path: 'a', maxMatches: 1 })).toMatchObject({ truncated: true });
  expect(await search({ caseSensitive: 'yes' })).toMatchObject({ matches: [] });

  await expect(files('read-workspace-file', { path: 'out/shop.db' })).rejects.toThrow('outside');
  await expect(files('read-workspace-file', { path: '../x' })).rejects.toThrow('escapes');
  const hook = { path: '.git/hooks/pre-commit', content: 'x' };
  await expect(files('write-workspace-file', hook)).rejects.toThrow('Only git itself');
  const large = { path: 'large', content: '{{ results.large }}' };
  run.context.bag.results['large'] = 'x'.repeat(2 ** 21 + 1);
  await expect(files('write-workspace-file', large)).rejects.toThrow('limit');
});

it('runs a step in place of a git tool, which reads each value once', async () => {
  const { username, token } = LOGIN;
  const repositoryUrl = run.server.repository.replace('://', `://${username}:${token}@`);
  await run.clone({ repositoryUrl });
  const { context } = run;
  context.bag.results['note'] = 'Add {{ secrets.KEY }}';
  context.bag.results['all'] = { commitMessage: 'Add {{ secrets.KEY }} again' };
  const push = (given: unknown) =>
    call({
      connectorId: 'orvane.git',
      toolName: 'commit-and-push',
      arguments: given,
      outputKey: 'out',
    });
  const repository = String((context.bag.results['primaryRepository'] as JsonRecord)['repoDir']);
  const messages = () => run.shell(repository, 'git log --format=%s -2');

  writeFileSync(join(repository, 'one.txt'), '1');
  expect(await push('{ "commitMessage": "{{ results.note }}" }')).toMatchObject({
    out: { pushed: true, files: ['one.txt'] },
    gitPush: { pushed: true },
  });
  writeFileSync(join(repository, 'two.txt'), '2');
  await push('{{ results.all }}');
  expect(messages()).toBe('Add {{ secrets.KEY }} again\nAdd {{ secrets.KEY }}\n');
});

it('calls a connected MCP server, and fails when its tool does', async () => {
  const server = fileURLToPath(
    import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js'),
  );
  const command = `"${process.execPath}" "${server}"`;
  mcpManager.upsert({ name: 'Everything', command, enabled: true });
  // As after a restart: the run does not wait for it.
  void mcpManager.connectEnabled();
  const sum = { connectorId: 'everything', toolName: 'get-sum' };
  try {
    const { mcpResult } = await call({ ...sum, arguments: { a: 2, b: 3 } });
    expect(JSON.stringify(mcpResult)).toContain('5');
    expect(await failure({ ...sum, arguments: { a: 'two' } })).toMatchObject({
      message: expect.stringMatching(/^Everything · get-sum failed: .*a/),
    });
  } finally {
    await mcpManager.disconnectAll();
  }
});
