/*
 * Tests the import of API documents through the service, against a temporary database and a small
 * local server. The server has one good document, one answer that claims to be too large, and 404
 * for the rest. Together the tests follow a document from preview to stored connector, and check
 * the messages for those that cannot be read or say too little.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterAll, beforeAll, expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { apiIntegrationService as service } from '../api-integration-service';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { text: './text/entry.ts' });

/**
 * The server address is relative and the path parameter id is not declared, so both have to be
 * worked out by the reader.
 */
const PETS = `
info: { title: Pets }
servers: [{ url: /v3 }]
components: { securitySchemes: { key: { type: apiKey, name: X-Key } } }
paths:
  /pets/{id}: { get: { parameters: [{ in: query, name: q }] }, delete: {} }
`;

const server = createServer((request, response) => {
  // Only the header claims 12 MB and no body follows: the refusal has to come from the declared
  // length.
  if (request.url === '/large') response.writeHead(200, { 'content-length': 12 * 1024 * 1024 });
  else response.writeHead(request.url === '/docs/pets.yaml' ? 200 : 404);
  response.end(request.url === '/docs/pets.yaml' ? PETS : undefined);
});
let origin = '';
beforeAll(async () => {
  // Port 0 lets the system pick a free one, which is known only after 'listening'.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.close();
  // Connections that are kept alive would otherwise hold the server open after close.
  server.closeAllConnections();
});

test('shows what an import would create, then creates it', async () => {
  const source = { sourceType: 'openapi', sourceUri: `${origin}/docs/pets.yaml` } as const;
  expect(await service.previewSpec(source)).toMatchObject({
    name: 'Pets',
    baseUrl: `${origin}/v3`,
    requiresCredential: true,
    permissions: { read: 1, write: 0, destructive: 1 },
    tools: [{ requiredArguments: ['id'], optionalArguments: ['q'] }, {}],
    warnings: [],
  });
  // The preview must not have stored anything.
  expect(service.list()).toEqual([]);
  // A name of blanks counts as none, so the document's own name is used.
  const { id } = await service.importSpec({ ...source, name: ' ' });
  expect(service.getForRenderer(id)).toMatchObject({
    name: 'Pets',
    category: 'Imported APIs',
    authHeader: 'X-Key',
    endpoints: [{ method: 'GET' }, { method: 'DELETE' }],
  });
});

test.each([
  ['/none', 'Could not load API document: 404 Not Found'],
  ['/large', 'API document is too large (over 12 MB). Import a document under 5 MB.'],
])('says why %s cannot be imported', async (path, reason) => {
  const source = { sourceType: 'openapi', sourceUri: `${origin}${path}` } as const;
  await expect(service.previewSpec(source)).rejects.toThrow(reason);
});

test('warns of a document that says too little', async () => {
  const { warnings } = await service.previewSpec({ sourceType: 'openapi', specText: '{}' });
  // One is for the missing server address, the other for the missing operations.
  expect(warnings).toHaveLength(2);
  await expect(service.previewSpec({ sourceType: 'openapi', specText: ' ' })).rejects.toThrow(
    'Paste an OpenAPI',
  );
});
