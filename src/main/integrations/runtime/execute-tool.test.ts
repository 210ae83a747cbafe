/*
 * Runs connector tools end to end against two local HTTP servers, and checks both the answer a
 * caller gets and the request that went over the wire. The servers share one listener that records
 * what arrives in `received`: the first plays the connector's own address, the second a foreign
 * origin that a redirect leads to. `call` stores a connector built from `ENDPOINTS` and runs one
 * of its tools, while the last tests speak to the service directly. `received` starts empty in
 * each test, so an index into it counts from that test's first request.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

import type { ApiEndpoint } from '#shared/records/api-endpoint';

import { getRawDb } from '../../database/client';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { secretsRepo } from '../../database/repos/secrets-repo';
import { apiIntegrationService as service } from '../api-integration-service';
import type { ApiIntegrationChange } from '../records/integration-change';
import type { ApiToolCallOptions } from './execute-tool';

useTemporaryDatabase();

interface Received extends Pick<IncomingMessage, 'method' | 'url' | 'headers'> {
  readonly body: string;
}
let received: Received[] = [];
/**
 * Kept as raw JSON text, because a JavaScript number literal for this id would be rounded before
 * it was ever sent.
 */
const ANSWERS: Readonly<Record<string, string>> = {
  '/pets/long':
    '{"id": 1234567890123456789, "born": 1700000000000000, "name": "-1234567890123456789"}',
  '/pets/nothing': 'null',
};
const answer: RequestListener = async (request, response) => {
  const { method, url = '', headers } = request;
  // The body is read to its end before anything is answered, so a request is recorded whole by the
  // time its caller sees the response.
  received.push({ method, url, headers, body: await text(request) });
  // Only the head is written here, and `response.end` below finishes the answer. A 307 asks the
  // client to repeat the same method and body at the new address.
  if (url === '/moved') response.writeHead(307, { location: `${elsewhere}/new` });
  if (url === '/refused') response.writeHead(429);
  // Plays a list of three pages: page 1 gives ["1"], page 2 gives ["2"], and page 3 gives [],
  // which ends it. Without a page the answer is the text "plain".
  const page = new URL(url, api).searchParams.get('page');
  const { pathname } = new URL(url, api);
  // A pathname starts with a slash, so `in` cannot hit an inherited name such as `toString`.
  if (pathname in ANSWERS) response.end(ANSWERS[pathname]);
  else response.end(page ? JSON.stringify(page === '3' ? [] : [page]) : 'plain');
};
const servers = [createServer(answer), createServer(answer)];
let [api, elsewhere] = ['', ''];
beforeAll(async () => {
  const origins = servers.map(async (server) => {
    // Port 0 lets the system pick a free port, so the address can only be read once the server is
    // listening.
    await once(server.listen(0, '127.0.0.1'), 'listening');
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  // `Promise.all` keeps the order of `servers`, so the first origin is the connector's and the
  // second the foreign one.
  [api = '', elsewhere = ''] = await Promise.all(origins);
});
beforeEach(() => void (received = []));
afterAll(() => {
  for (const server of servers) {
    // `close` alone waits for open connections, and a client may keep some alive, so they are
    // ended as well.
    server.close();
    server.closeAllConnections();
  }
});

const parameter = { value: 'example' };
/**
 * The first endpoint has "get-pet" as its description and stands ahead of the real one. A lookup
 * that let a description win over an id would send a DELETE to /all.
 */
const ENDPOINTS: readonly ApiEndpoint[] = [
  { id: 'remove', name: '', method: 'DELETE', path: '/all', description: 'get-pet' },
  {
    id: 'get-pet',
    name: '',
    method: 'GET',
    path: '/pets/{id}',
    params: [
      { ...parameter, key: 'tags', valueType: 'array' },
      { ...parameter, key: 'near', allowReserved: true },
    ],
    headers: [{ ...parameter, key: 'X-Trace' }],
    cookies: [{ ...parameter, key: 'theme' }],
  },
  {
    id: 'list',
    name: '',
    method: 'GET',
    path: '/list?fields=a,b',
    pagination: { type: 'page', parameter: 'page', start: 1, maxPages: 9, maxItems: 99 },
  },
  { id: 'add', name: '', method: 'POST', path: '/pets', bodyTemplate: '{"id":1}' },
  {
    id: 'weigh',
    name: '',
    method: 'POST',
    path: '/pets',
    bodyTemplate: '{"kg": {{ input.params.kg }}, "note": "{{ input.params.note }}"}',
  },
  {
    id: 'pet-query',
    name: '',
    method: 'POST',
    path: '/graphql',
    bodyTemplate:
      '{"query":"query($id: Int) {}","variables":{"id":"{{ input.id }}","q":"{{ input.q }}"}}',
  },
  {
    id: 'all-pets',
    name: '',
    method: 'POST',
    path: '/graphql',
    bodyTemplate: '{"query":"{ pets }","variables":{}}',
    bodyRequired: true,
  },
  {
    id: 'rename',
    name: '',
    method: 'POST',
    path: '/rename',
    // For steps, which know what it stands for.
    headers: [{ key: 'X-Run', value: '{{ task.id }}' }],
    bodyTemplate: 'name={{ input.params.name }}',
    bodyFormat: 'form',
  },
  { id: 'moved', name: '', method: 'POST', path: '/moved', bodyTemplate: '{}' },
  { id: 'refused', name: '', method: 'GET', path: '/refused' },
  {
    id: 'drop',
    name: '',
    method: 'DELETE',
    path: '/pets/{ids}',
    pathParameters: [{ ...parameter, key: 'ids', valueType: 'array' }],
  },
];

/**
 * Must be called from within a test, because `api` gets its port in `beforeAll` and is still empty
 * while the module loads.
 */
function connector(changes: Partial<ApiIntegrationChange> = {}): ApiIntegrationChange {
  return {
    id: 'AI1',
    name: 'Pets',
    baseUrl: api,
    authType: 'bearer',
    authValue: 'key',
    endpoints: ENDPOINTS,
    ...changes,
  };
}

/**
 * The secret is set after the connector is saved, so the header "is {{ secrets.team }}" has to be
 * filled in when the request is built. Calling this twice in one test stores the same id again.
 */
function call(tool: string, given: Record<string, unknown> = {}, options?: ApiToolCallOptions) {
  service.upsert(connector({ headers: [{ key: 'X-Team', value: 'is {{ secrets.team }}' }] }));
  secretsRepo.set('team', 'red');
  return service.executeTool('AI1', tool, given, options);
}

test('puts each argument in its place, and signs in', async () => {
  // The slash in the id must be encoded to stay within one path segment, and the JSON text of
  // `tags` becomes two query values. `near` allows reserved characters and keeps its comma, while
  // the semicolon of the cookie is encoded because it would end the value.
  const given = { id: 'a/b', tags: '["x","y z"]', near: '1,2', 'X-Trace': 7, theme: 'dark;' };
  expect(await call('get-pet', given)).toEqual({ status: 200, ok: true, body: 'plain' });
  expect(received).toMatchObject([
    {
      method: 'GET',
      url: '/pets/a%2Fb?tags=x&tags=y+z&near=1,2',
      headers: {
        authorization: 'Bearer key',
        'x-team': 'is red',
        'x-trace': '7',
        cookie: 'theme=dark%3B',
      },
    },
  ]);
});

test('leaves out what stayed empty', async () => {
  // Empty text differs from an absent argument: the parameter is dropped, and the endpoint's own
  // value "example" does not step in for it.
  await call('get-pet', { id: '1', tags: '', near: '' });
  expect(received).toMatchObject([{ url: '/pets/1' }]);
});

test('sends what was typed for an endpoint, and the fields of a form as one', async () => {
  await call('get-pet', { id: '1' });
  await call('rename', { body: { name: 'Tom & Co', tags: ['a', 'b'] } });
  expect(received).toMatchObject([
    { headers: { 'x-trace': 'example' } },
    {
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: 'name=Tom+%26+Co&tags=a&tags=b',
    },
  ]);
  // Nothing gives `task.id` a value in a tool call, so the header is left out whole instead of
  // being sent with its braces.
  expect(received[1]?.headers).not.toHaveProperty('x-run');
});

// `born` lies below 9007199254740991, the largest integer a number holds exactly along with its
// neighbours, so it stays a number, while the longer id arrives as text. A `name` that was text
// already keeps its form, and the JSON null arrives as null, not as the word.
test.each([
  // As a number, the id would be that of another pet.
  [
    'long',
    { id: '1234567890123456789', born: 1_700_000_000_000_000, name: '-1234567890123456789' },
  ],
  ['nothing', null],
])('gives an answer as it was meant: %s', async (id, body) => {
  expect(await call('get-pet', { id })).toMatchObject({ ok: true, body });
});

test('follows a list, and leaves the rest of its address as it is written', async () => {
  // "List" finds the id "list" despite its capital. Three pages are counted for two items, since
  // the empty third page was fetched too.
  expect(await call('List')).toMatchObject({ body: ['1', '2'], pagination: { pages: 3 } });
  // The comma in `fields=a,b` must not turn into %2C when the page number is added.
  expect(received[1]?.url).toBe('/list?fields=a,b&page=2');
  // A refusal by the API is an answer with its status, not a thrown error.
  expect(await call('refused')).toMatchObject({ ok: false, status: 429 });
});

// A body given as text goes out untouched, so its 20 digits survive. An empty `kg` takes its field
// along, while `note`, quoted in the template, stays as empty text. For `pet-query` the quoted
// placeholder becomes the number 2 and the absent `q` drops out, but a given body replaces the
// template altogether. With no arguments `add` sends nothing, whereas `all-pets`, whose body is
// required, sends its template.
test.each([
  ['add', {}, ''],
  ['add', { body: '{"id": 12345678901234567890}' }, '{"id": 12345678901234567890}'],
  ['add', { body: { id: 2 } }, '{"id":2}'],
  ['weigh', { body: { kg: '', note: '' } }, '{"note":""}'],
  ['pet-query', { id: 2 }, '{"query":"query($id: Int) {}","variables":{"id":2}}'],
  ['pet-query', { id: 2, body: {} }, '{}'],
  ['all-pets', {}, '{"query":"{ pets }","variables":{}}'],
])('sends the body of %s with %j', async (tool, given, body) => {
  await call(tool, given);
  expect(received[0]?.body).toBe(body);
});

test('nothing of a connector goes on to another address', async () => {
  await call('moved', { body: {} }, { runtimeRequest: { headers: { 'X-Own': 'mine' } } });
  expect(received.map(({ url }) => url)).toEqual(['/moved', '/new']);
  expect(received[0]?.headers).toMatchObject({ authorization: 'Bearer key', 'x-own': 'mine' });
  // One header from each source: the credential, the connector's settings and this single call.
  for (const header of ['authorization', 'x-team', 'x-own']) {
    expect(received[1]?.headers).not.toHaveProperty(header);
  }
});

// The ampersand in "k&" has to be encoded, or it would end the query parameter.
test.each<[object, object, string]>([
  [{ type: 'none' }, {}, '/pets/1'],
  [{ type: 'bearer', token: 'own' }, { authorization: 'Bearer own' }, '/pets/1'],
  [{ type: 'api-key', in: 'query', name: 'key', value: 'k&' }, {}, '/pets/1?key=k%26'],
  [
    { type: 'basic', username: 'ada', password: 'x' },
    { authorization: 'Basic YWRhOng=' },
    '/pets/1',
  ],
])('a call can bring its own credential: %j', async (authentication, headers, url) => {
  await call('get-pet', { id: 1 }, { runtimeRequest: { authentication } });
  expect(received[0]?.url).toBe(url);
  // For an empty `headers` this expects undefined, which proves that the connector's stored bearer
  // key did not go along with the call's own choice.
  expect(received[0]?.headers.authorization).toBe(Object.values(headers)[0]);
});

// The reason serves both as the title and as the text that the error must contain. An id of one
// space counts as missing, and ".." is refused because URL resolution would climb out of /pets.
test.each<[reason: string, tool: string, given: Record<string, unknown>, request?: object]>([
  ['has no tool named "none"', 'none', {}],
  ['does not accept: ids', 'get-pet', { ids: 1 }],
  ['requires the path parameter "id"', 'get-pet', { id: ' ' }],
  // It would mean all pets.
  ['requires the path parameter "ids"', 'drop', { ids: [] }],
  ['would lead to another address', 'get-pet', { id: '..' }],
  ['Argument "tags" must be array.', 'get-pet', { id: 1, tags: 'x' }],
  ['controls HTTP routing', 'get-pet', { id: 1 }, { headers: { Host: 'x' } }],
  ['invalid name or value', 'get-pet', { id: 1 }, { headers: { a: 'x\ny' } }],
  ['no path parameter named "x"', 'get-pet', { id: 1 }, { pathParameters: { x: 1 } }],
  ['"constructor" is not allowed', 'get-pet', { id: 1 }, { queryParameters: { constructor: 1 } }],
  ['unsupported type', 'get-pet', { id: 1 }, { authentication: { type: 'toString' } }],
])('sends nothing when a call %s', async (reason, tool, given, runtimeRequest = {}) => {
  await expect(call(tool, given, { runtimeRequest })).rejects.toThrow(reason);
  expect(received).toEqual([]);
});

test('sends nothing when the credential can no longer be read', async () => {
  service.upsert(connector());
  const token = Buffer.alloc(40, 'made with another key').toString('base64');
  // Written straight into the table, past the service, so that a credential is present but cannot
  // be turned back into its value.
  getRawDb().prepare('UPDATE api_integrations SET auth_value = ?').run(token);
  // With `authValue` null the edited connector falls back on the stored credential, so trying an
  // endpoint must fail just as a tool call does.
  const tried = { integration: connector({ authValue: null }), endpointId: 'refused' };
  await expect(service.executeTool('AI1', 'List', {})).rejects.toThrow('Enter it again');
  await expect(service.testEndpoint(tried)).rejects.toThrow('Enter it again');
  expect(received).toEqual([]);
});

test('tries an endpoint as it is in the editor, and shows no secret', async () => {
  const integration = connector({
    authType: 'api-key',
    authQueryParam: 'k',
    headers: [{ key: 'X-Team', value: 'a' }],
  });
  const pathParams = [{ key: 'id', value: 'a b' }];
  const tried = { integration, endpointId: 'get-pet', pathParams };
  // The reported address has the key replaced by "[redacted]" in encoded form, while the server
  // below receives the real one. The 5 bytes are those of "plain".
  expect(await service.testEndpoint(tried)).toMatchObject({
    ok: true,
    url: `${api}/pets/a%20b?tags=example&near=example&k=%5Bredacted%5D`,
    bodyPreview: 'plain',
    bodyBytes: 5,
  });
  expect(received[0]?.url).toBe('/pets/a%20b?tags=example&near=example&k=key');
  // The connector was passed in directly and must not have been saved by trying it.
  expect(service.list()).toEqual([]);
  await expect(service.testEndpoint({ ...tried, pathParams: [] })).rejects.toThrow(
    'Path variable "id" needs a sample value',
  );
  // A trial brings no tool arguments, so `input.id` in this template has nothing to fill it.
  await expect(service.testEndpoint({ ...tried, endpointId: 'pet-query' })).rejects.toThrow(
    'Body template contains unresolved variables.',
  );
});
