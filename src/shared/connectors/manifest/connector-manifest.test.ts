/*
 * Changes one part of a minimal manifest and compares all the faults that the schema then reports,
 * as texts of path and message. Exact lists and counts are used in most places, so a rule that
 * reports too much fails here just like one that is silent. Hosts, paths and template tokens have
 * tables of their own, and the last table covers the remaining rules and how they combine.
 */
import { expect, test } from 'vitest';

import { connectorManifestSchema } from './connector-manifest';
import { listing, minimalManifest } from './manifest.fixture';

/** All that is wrong with a manifest, each as "path: message". */
function faultsOf(changes: object): string[] {
  // Uses safeParse, which returns the error instead of throwing it. A valid manifest has none and
  // gives an empty list.
  const { error } = connectorManifestSchema.safeParse({ ...minimalManifest, ...changes });
  return (error?.issues ?? []).map(({ path, message }) => `${path.join('.')}: ${message}`);
}

/**
 * Replaces the list with a single operation, so the faults have the path operations.0.
 */
const inOperation = (changes: object) => ({ operations: [{ ...listing, ...changes }] });
/**
 * Permits POST alone. Together with the standard listing, which uses GET, this is itself a fault.
 */
const posting = { permissions: { hosts: ['api.example.com'], methods: ['POST'] } };
const pair = (key: string, value = '', more = {}) => ({ key, value, ...more });

test('fills in what a short manifest leaves out', () => {
  // Written out as undefined to take away what the listing may have set, so the schema's defaults
  // have to fill it.
  const operations = [{ ...listing, description: undefined, pagination: undefined }];
  expect(connectorManifestSchema.parse({ ...minimalManifest, operations })).toMatchObject({
    category: 'Community Connectors',
    description: '',
    auth: { type: 'none' },
    advisories: [],
    operations: [{ description: '', query: [], headers: [], bodyTemplate: '' }],
  });
});

const PRIVATE = 'Published connectors may not target local, private, or cloud-metadata hosts.';

test.each([
  ['[::1]', true],
  ['[::ffff:127.0.0.1]', true],
  ['[fc00::1]', true],
  ['localhost.', true],
  ['api.localhost', true],
  ['172.31.0.1', true],
  ['0.0.0.0', true],
  ['172.32.0.1', false],
  ['100.64.0.1', false],
])('whether %s is no place for others: %s', (host, isPrivate) => {
  const faults = faultsOf({ baseUrl: `https://${host}/` });
  // Looks for this one fault and not for the whole list, because a changed host is also missing
  // from the host permissions.
  expect(faults.includes(`baseUrl: ${PRIVATE}`)).toBe(isPrivate);
});

// Dots matter only where they make up a whole segment, so a.b in a query is fine. The row with a
// tab is refused because URL parsers drop tabs, which turns it into two dots. %2E is the encoded
// form of a dot.
test.each([
  ['/api/items?q=a.b', true],
  ['/items/{{ input.id }}/{{input}}?since={{ results.first.id }}', true],
  ['api/items', false],
  ['//other', false],
  ['/\\other', false],
  ['/api/../admin', false],
  ['/a/./b', false],
  ['/api/..?x', false],
  ['/api/%2E%2e/admin', false],
  ['/api/.\t./admin', false],
])('whether %j stays below the base address: %s', (path, stays) => {
  const fault = 'Operation paths must be absolute-path references without traversal.';
  expect(faultsOf(inOperation({ path }))).toEqual(stays ? [] : [`operations.0.path: ${fault}`]);
});

// The bare word results is refused although input alone is allowed. The last token opens a second
// pair of braces inside the first and is read as one token, up to the closing braces.
test.each(['env.HOME', 'inputs.x', 'results', '#if secrets.KEY', 'input.a {{ secrets.KEY'])(
  'no connector may read {{ %s }}',
  (token) => {
    const fault = `Template token "${token}" is not allowed. Connectors may read only input.* and results.*.`;
    for (const place of ['query', 'headers', 'pathParameters', 'cookies']) {
      const faults = faultsOf(inOperation({ [place]: [pair('a', `x{{ ${token} }}`)] }));
      // The fault is reported on the operation and not on the pair, whichever of the four lists
      // holds the token.
      expect(faults).toEqual([`operations.0: ${fault}`]);
    }
  },
);

// Each row gives changes and a part of every expected message. The row with nowhere expects one
// fault although posting does not permit GET: comparing stops at a base address that cannot be
// read. The token URL of the bearer row breaks four rules at once, and all four are told.
test.each<[object, string[]]>([
  [{ baseUrl: 'http://me@api.example.com' }, ['HTTPS', 'embed credentials']],
  [{ baseUrl: 'https://api.example.com/v1?' }, ['may not contain a query']],
  [{ baseUrl: 'https://other.example' }, ['explicitly include the baseUrl hostname']],
  [{ baseUrl: 'nowhere', ...posting }, ['Write a whole address']],
  [{ operations: [listing, listing] }, ['operations.1.id: Duplicate operation id: list-items.']],
  [posting, ['GET is not declared in connector permissions.']],
  [inOperation({ bodyTemplate: '  ' }), []],
  [inOperation({ bodyTemplate: '{}' }), ['GET operations may not declare a request body.']],
  [
    {
      ...posting,
      ...inOperation({ method: 'POST', pagination: { type: 'page', parameter: 'p' } }),
    },
    ['only for GET operations'],
  ],
  [
    inOperation({ pagination: { type: 'page', parameter: 'p', pageSize: 5 } }),
    ['declared together'],
  ],
  [
    inOperation({ pagination: { type: 'cursor', parameter: 'c', cursorPath: 'a.__proto__.b' } }),
    ['Data paths may not access prototype properties.'],
  ],
  [
    inOperation({ query: [pair('Page'), pair('page')], headers: [pair('page')] }),
    ['operations.0.query.1.key: Duplicate query key: page.'],
  ],
  [
    inOperation({ headers: [pair('AUTHORIZATION'), pair('X-A', 'a\r\nB: c')] }),
    ['Credential header AUTHORIZATION must', 'header values may not contain line breaks'],
  ],
  [
    inOperation({ headers: [pair('a', '', { style: 'form', allowReserved: true })] }),
    ['Style "form" is not valid for a header parameter.', 'valid only for query parameters'],
  ],
  [inOperation({ query: [pair('a', '', { style: 'deepObject', allowReserved: true })] }), []],
  [{ auth: { type: 'api-key' } }, ['auth: API-key auth requires']],
  [{ auth: { type: 'api-key', queryParam: 'key' } }, []],
  [{ auth: { type: 'oauth2' } }, []],
  [
    {
      auth: {
        type: 'bearer',
        oauth2: {
          authorizationUrl: 'https://example.com/',
          tokenUrl: 'http://me@10.0.0.1/#a',
          clientId: 'c',
        },
      },
    },
    [
      'only valid when auth.type is oauth2',
      'auth.oauth2.tokenUrl: Token URL must use HTTPS.',
      'embed credentials',
      'URL fragment',
      'cloud-metadata host',
    ],
  ],
  // What is too long, badly written or unknown hides nothing else.
  [
    { version: '1.0', extra: 1, name: 'n'.repeat(121), ...posting },
    ['version:', 'name:', 'extra', 'GET is not declared'],
  ],
])('%j', (changes, expected) => {
  const faults = faultsOf(changes);
  // The count comes first, so a fault that the row does not mention fails the test. The order of
  // the faults is left open.
  expect(faults).toHaveLength(expected.length);
  for (const message of expected) {
    expect(faults).toContainEqual(expect.stringContaining(message));
  }
});
