/*
 * Checks how endpoints become tools: which names they get, how arguments that would clash are told
 * apart, what the input schema says and what a method is permitted to do. The helper fills in a
 * bare GET endpoint, so a case states just the fields it is about.
 */
import { expect, it } from 'vitest';

import type { ApiEndpoint } from '#shared/records/api-endpoint';

import { toolForEndpoint, toolNamesForEndpoints, toolsForIntegration } from './endpoint-tools';

const endpoint = (changes: Partial<ApiEndpoint>): ApiEndpoint => ({
  id: 'x',
  name: '',
  method: 'GET',
  path: '/',
  ...changes,
});

it.each([
  ['list list list', 'list list-2 list-3'],
  // No tool takes the name that another endpoint has by itself.
  ['list list list-2', 'list list-3 list-2'],
  ['get_user/{id} ---', 'get_user-id operation'],
])('names the tools of %s', (ids, names) => {
  // Ids are split on spaces, so one row is a whole list of endpoints, in the order in which they
  // are named.
  const endpoints = ids.split(' ').map((id) => endpoint({ id }));
  expect(toolNamesForEndpoints(endpoints)).toEqual(names.split(' '));
});

it('gives every parameter an argument of its own', () => {
  const parameter = { key: 'id', value: '' };
  // The path takes id first, so the query and header parameters with that key become query_id and
  // header_id. The query parameter called body gives way because the endpoint has a body.
  const [tool] = toolsForIntegration({
    endpoints: [
      endpoint({
        id: '',
        method: 'PATCH',
        path: '/users/{id}/:team',
        params: [
          { ...parameter, valueType: 'integer', required: true },
          { key: 'body', value: '' },
        ],
        headers: [{ ...parameter, style: 'form' }],
        cookies: [{ ...parameter, key: ' ' }],
        bodyTemplate: '{"name":"Rex","tags":[{"id":1}]}',
      }),
    ],
  });
  expect(tool).toMatchObject({
    name: 'PATCH-users-id-team',
    description: 'PATCH /users/{id}/:team',
    permission: 'write',
    inputSchema: {
      properties: {
        id: { type: 'string', description: 'Path parameter "id".' },
        team: {},
        query_id: {
          type: 'integer',
          description: 'Query parameter "id" (tool argument "query_id").',
        },
        query_body: {},
        header_id: {},
        body: {
          type: 'object',
          description: 'Request body.',
          properties: {
            name: { type: 'string' },
            tags: {
              type: 'array',
              items: { type: 'object', properties: { id: { type: 'number' } } },
            },
          },
        },
      },
      required: ['id', 'team', 'query_id'],
    },
  });
  // Two from the path, two from the query and one header. The cookie with a blank key is left out.
  expect(tool?.http.parameters).toHaveLength(5);
  // The last one is the header, and form is no style for a header.
  expect(tool?.http.parameters.at(-1)).not.toHaveProperty('style');
});

it.each([
  ['DELETE', 'destructive'],
  ['HEAD', 'read'],
  ['POST', 'write'],
] as const)('knows what %s may do', (method, permission) => {
  expect(toolForEndpoint(endpoint({ method })).permission).toBe(permission);
});
