/*
 * Runs the two draft makers of the connector service, one for GraphQL servers and one for API
 * descriptions, and checks the manifest text or the error that comes back. A local HTTP server
 * plays the GraphQL side: a few paths give canned replies, and any other request is executed
 * against a small real schema. The server keeps the headers of its latest request, so a test can
 * see what was sent. Drafts are also completed and put through the manifest schema.
 */
import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';

import { buildSchema, graphqlSync } from 'graphql';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { connectorManifestSchema } from '#shared/connectors/manifest/connector-manifest';
import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { connectorSdkService as sdk } from './connector-sdk-service';

const folder = useTemporaryDatabase();
// Takes the folder that the line above returns, so the database has to be set up first.
useWorkerPrograms(folder, { text: './text/entry.ts' });

const schema = buildSchema(`
  type Query { user(id: ID!): User, USER: User }
  type Mutation { "Takes it back." undo: Boolean }
  type User { name: String }
`);

const ANSWERS: Readonly<Record<string, [status: number, body: string]>> = {
  '/page': [200, '<html>'],
  '/closed': [401, '{}'],
  '/refused': [200, '{"data":{},"errors":[{"message":"Not here"}]}'],
  '/other': [200, '{"data":{}}'],
  '/empty': [200, '{"data":{"__schema":{"types":[]}}}'],
};

let lastHeaders: IncomingHttpHeaders = {};
const server = createServer((request, response) => {
  lastHeaders = request.headers;
  // The lookup uses the whole URL with its query, so `/graphql?key=hush` finds nothing here and
  // gets a real introspection result.
  const prepared = ANSWERS[request.url ?? ''];
  if (prepared) {
    response.writeHead(prepared[0]).end(prepared[1]);
    return;
  }
  void json(request).then((body) => {
    const { query } = body as { query: string };
    response.end(JSON.stringify(graphqlSync({ schema, source: query })));
  });
});
let origin = '';
beforeAll(async () => {
  // Port 0 lets the system pick a free one; the address can be read only once the server is
  // listening.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.close();
  // Connections kept alive would otherwise hold the server open after `close`.
  server.closeAllConnections();
});

const read = (text: string) => JSON.parse(text) as ConnectorManifest;
/** As its author would complete it, here where nothing is public. */
const completed = (draft: ConnectorManifest) =>
  connectorManifestSchema.parse({
    ...draft,
    baseUrl: 'https://api.example',
    permissions: { ...draft.permissions, hosts: ['api.example'] },
  });

test('drafts a connector of what a GraphQL server says', async () => {
  const headers = { authorization: 'Bearer hush' };
  const text = await sdk.draftManifestFromGraphQl(`${origin}/graphql?key=hush`, headers);
  expect(lastHeaders).toMatchObject({ ...headers, 'content-type': 'application/json' });
  // The word is both in the URL's query and in the bearer header, so this covers both ways into
  // the text.
  expect(text).not.toContain('hush');
  const draft = read(text);
  expect(completed(draft).operations).toHaveLength(3);
  // `user` and `USER` both become `query-user` in lower case; the second gets its position, 2, at
  // the end.
  expect(draft).toMatchObject({
    id: 'com.imported.127-0-0-1',
    name: '127.0.0.1 GraphQL',
    baseUrl: origin,
    permissions: { hosts: ['127.0.0.1'], methods: ['POST'] },
    auth: { type: 'bearer' },
    operations: [
      { id: 'query-user', name: 'Query: user', description: 'The user query.', path: '/graphql' },
      { id: 'query-user-2' },
      { id: 'mutation-undo', description: 'Takes it back.' },
    ],
  });
});

test.each([
  ['/page', 'not a playground page.'],
  ['/closed', 'The endpoint answered 401 Unauthorized. If it needs a token,'],
  ['/refused', 'The endpoint refused introspection: Not here.'],
  ['/other', 'That response is not a GraphQL introspection result.'],
  ['/empty', 'The schema declares no queries or mutations to import.'],
])('says why %s gives no draft', async (path, reason) => {
  // The origin is joined here and not in the table, which is built before `beforeAll` has set it.
  // `toThrow` looks for a part of the message, so the reasons may be cut short.
  await expect(sdk.draftManifestFromGraphQl(origin + path)).rejects.toThrow(reason);
});

/**
 * The first 100 paths are GET and the rest DELETE, which shows where the draft is cut. Each `q`
 * description has 2,500 characters, and the completed draft must still pass the schema.
 */
const pathsOf = (count: number) =>
  Object.fromEntries(
    Array.from({ length: count }, (_, index) => [
      `/items/{id}/${index}`,
      {
        [index < 100 ? 'get' : 'delete']: {
          operationId: index === 1 ? 'Get  Item' : index === 2 ? '2nd' : 'getItem',
          parameters: [
            { in: 'query', name: 'q', description: 'long '.repeat(500) },
            { in: 'header', name: 'Accept-Language' },
            { in: 'header', name: 'X-Api-Key' },
          ],
        },
      },
    ]),
  );

test('drafts a connector of the description of an API', async () => {
  const document = {
    swagger: '2.0',
    info: { title: 'Pets & Co' },
    host: 'Api.example',
    basePath: '/v1/',
    securityDefinitions: { key: { type: 'apiKey', in: 'query', name: 'key' } },
    paths: pathsOf(150),
  };
  const specText = JSON.stringify(document);
  const draft = read(await sdk.draftManifestFromOpenApi({ specText }));
  // The methods hold GET alone because they are gathered after the cut to 100. The host comes out
  // in lower case, and `/v1/` loses its last slash.
  expect(draft).toMatchObject({
    id: 'com.imported.pets-co',
    name: 'Pets & Co',
    category: 'Imported APIs',
    baseUrl: 'https://api.example/v1',
    permissions: { hosts: ['api.example'], methods: ['GET'] },
    auth: { type: 'api-key', queryParam: 'key' },
  });
  expect(completed(draft).operations).toHaveLength(100);
  // The double space becomes one hyphen, `2nd` gets `op-` because an id must start with a letter,
  // and the fourth repeats the first, so its position is added.
  expect(draft.operations.slice(0, 4).map(({ id }) => id)).toEqual([
    'getitem',
    'get-item',
    'op-2nd',
    'getitem-4',
  ]);
});

// In turn: no source at all, an operation without a server, and a server without operations.
test.each([
  [{}, 'Paste an API document, choose a file, or give a URL to fetch it from.'],
  [{ specText: '{"paths":{"/a":{"get":{}}}}' }, 'Could not determine a base URL'],
  [{ specText: '{"servers":[{"url":"https://a.example"}]}' }, 'No operations were found'],
])('says why %j gives no draft', async (source, reason) => {
  await expect(sdk.draftManifestFromOpenApi(source)).rejects.toThrow(reason);
});
