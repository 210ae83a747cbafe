/*
 * Checks how loosely written endpoints become stored ones, then how connectors are compared by the
 * text made from them.
 */
import { expect, it } from 'vitest';

import { connectorStructure, normalizeEndpoints } from './normalize-endpoints';

it('brings endpoints into one form', () => {
  // "yes" is not true, so "required" is dropped, while an "explode" of false is a real choice and
  // stays.
  const pair = { key: ' a ', value: ' b ', required: 'yes', explode: false };
  const [endpoint] = normalizeEndpoints([
    {
      method: 'post',
      path: 'users ',
      extra: 1,
      headers: [{ ...pair, style: 'form' }, { key: ' ' }, null],
      pathParameters: [{ ...pair, style: 'label' }],
      pagination: { type: 'page', parameter: 'page', pageSize: 5, maxPages: 80, itemsPath: 'a..b' },
    },
  ]);
  // The style "form" does not fit a header and goes; "label" fits a path and stays. "maxPages"
  // falls from 80 to 50, and the malformed "itemsPath" disappears without taking the paging along.
  expect(endpoint).toEqual({
    id: 'endpoint-1',
    name: 'post users ',
    method: 'POST',
    path: '/users',
    description: '',
    headers: [{ key: 'a', value: ' b ', explode: false }],
    params: [],
    pathParameters: [{ key: 'a', value: ' b ', explode: false, style: 'label' }],
    cookies: [],
    bodyTemplate: '',
    bodyRequired: false,
    responseShape: null,
    pagination: { type: 'page', parameter: 'page', maxPages: 50, maxItems: 10_000, start: 1 },
  });
});

// Without a usable parameter or cursor path, the paging goes as a whole.
it.each([
  [{ type: 'cursor', parameter: 'c', cursorPath: 'a.__proto__' }],
  [{ type: 'page', parameter: ' ' }],
])('drops the paging settings %j', (pagination) => {
  expect(normalizeEndpoints([{ pagination }])[0]).not.toHaveProperty('pagination');
});

it('compares what makes a connector', () => {
  const source = { name: 'A', baseUrl: 'https://a.example/', authType: 'basic' } as const;
  const login = { key: 'Authorization', value: 'x' };
  const structure = connectorStructure({ ...source, endpoints: [{ path: 'x', name: 'X' }] }, []);
  // Differs by a space, a slash and a login header, none of which count with basic sign-in.
  const same = { name: 'X ', path: '/x', headers: [login] };
  expect(connectorStructure({ ...source, name: 'A ', endpoints: [same] }, [login])).toBe(structure);
  // The number of endpoints does count.
  expect(connectorStructure({ ...source, endpoints: [same, same] }, [])).not.toBe(structure);
});
