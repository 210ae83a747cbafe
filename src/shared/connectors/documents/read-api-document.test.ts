/*
 * Checks the import from the text of a document to the finished endpoints, through
 * `readApiDocument` alone. The cases cover both kinds of description, OpenAPI with Swagger and
 * Postman, and the limits on examples that would otherwise grow without end. Several of them also
 * pin down that a tag such as `{{secrets.KEY}}` comes out as an input of the caller. The last ones
 * check the texts that are refused.
 */
import { expect, it } from 'vitest';

import { readApiDocument } from './read-api-document';

/**
 * No `kind` is passed, so these documents also test that the kind is recognised by shape.
 */
const read = (document: object, address?: string) =>
  readApiDocument({ text: JSON.stringify(document), ...(address && { address }) });

/**
 * Much of this is odd on purpose. The first security scheme is of a type that is not known and the
 * second has no name, `Put` is in mixed case, `Pet` refers to itself, and the body has a JSON type
 * other than the plain one.
 */
const PETS = `
openapi: 3.0.0
info: { title: Pets, version: 2020-01-01 }
servers: [{ url: '/api/{version}', variables: { version: { default: v3 } } }]
components:
  securitySchemes:
    odd: { type: mutualTLS }
    key: { type: apiKey, in: header }
  schemas:
    Pet:
      properties:
        name: { type: string }
        age: { type: integer, example: 0 }
        tags: { type: array, items: { type: string } }
        parent: { $ref: '#/components/schemas/Pet' }
        note: { example: 'see {{ secrets.KEY }} {{#if secrets}}' }
paths:
  /pets/{petId}:
    summary: Pets
    parameters: [{ in: path, name: petId, required: true }, { in: query, name: q }]
    trace: {}
    Put:
      parameters: [{ in: query, name: q, example: '{{secrets.KEY}}', schema: { type: integer } }]
      requestBody:
        required: true
        content: { application/vnd.api+json: { schema: { $ref: '#/components/schemas/Pet' } } }
      responses:
        '201': { description: Nothing }
        '202': { content: { application/json: { schema: { type: array } } } }
`;

it('reads an OpenAPI document, and lets nothing of it name a secret', () => {
  const parsed = readApiDocument({ text: PETS, address: 'https://pets.example/docs/api.yaml' });
  expect(parsed).toMatchObject({
    name: 'Pets',
    baseUrl: 'https://pets.example/api/v3',
    authType: 'api-key',
    authHeader: 'x-api-key',
  });
  expect(parsed.endpoints).toHaveLength(1);
  // The body is taken out to be compared as parsed JSON, apart from its layout. The default
  // satisfies the type checker if the list were empty.
  const [{ bodyTemplate = '', ...endpoint } = { path: '' }] = parsed.endpoints;
  // `toMatchObject` wants arrays of equal length, so the single `q` also proves that the
  // operation's parameter replaced the one of the path item. The 201 has no schema, so the shape
  // comes from the 202, whose array without `items` is filled with `item`.
  expect(endpoint).toMatchObject({
    id: 'Put--pets-petId',
    method: 'PUT',
    path: '/pets/{{ input.params.petId }}',
    pathParameters: [{ key: 'petId', required: true }],
    params: [{ key: 'q', value: '{{ input.params.secrets.KEY }}', valueType: 'integer' }],
    bodyRequired: true,
    bodyType: 'object',
    responseShape: JSON.stringify(['{{ input.params.item }}'], null, 2),
  });
  // The example 0 is kept because its presence counts, not its truth. `parent` stops at a
  // placeholder since `Pet` was already followed on the way there, and `tags` names its item in
  // the singular. In `note`, `#if secrets` becomes `if_secrets`, so a block tag cannot survive
  // either.
  expect(JSON.parse(bodyTemplate)).toEqual({
    name: '{{ input.params.name }}',
    age: 0,
    tags: ['{{ input.params.tag }}'],
    parent: '{{ input.params.parent }}',
    note: 'see {{ input.params.secrets.KEY }} {{ input.params.if_secrets }}',
  });
  // Without its own address, it cannot say where the API is.
  expect(readApiDocument({ text: PETS }).baseUrl).toBe('');
});

it('reads a Swagger 2 document', () => {
  // `multi` is the Swagger 2 way to repeat the name for each value, which is `form` with
  // `explode`.
  const tags = { in: 'query', name: 'tags', type: 'array', collectionFormat: 'multi' };
  const parsed = read({
    swagger: '2.0',
    host: 'pets.example',
    basePath: '/v2',
    securityDefinitions: { login: { type: 'basic' } },
    paths: { '/pets': { post: { parameters: [tags, { in: 'body', name: 'pet', schema: {} }] } } },
  });
  expect(parsed).toMatchObject({ baseUrl: 'https://pets.example/v2', authType: 'basic' });
  expect(parsed.endpoints).toMatchObject([
    { params: [{ key: 'tags', valueType: 'array', style: 'form', explode: true }] },
  ]);
});

it('keeps examples small, however the schemas refer to each other', () => {
  // Ten schemas that each hold all ten would grow tenfold with every level.
  const names = Array.from({ length: 10 }, (_, index) => `Thing${index}`);
  const properties = Object.fromEntries(
    names.map((name) => [name, { $ref: `#/components/schemas/${name}` }]),
  );
  const schemas = Object.fromEntries(names.map((name) => [name, { properties }]));
  const post = { requestBody: { content: { 'application/json': { schema: { properties } } } } };
  const { endpoints } = read({ components: { schemas }, paths: { '/': { post } } });
  const body = endpoints[0]?.bodyTemplate ?? '';
  // The budget of 2000 is shared out on the way down: about 199 for each property, then 19, then
  // 1, where placeholders take over. The top level still has all its names.
  expect(Object.keys(JSON.parse(body))).toEqual(names);
  expect(body.length).toBeLessThan(500_000);

  // Each name holds the one before ten times; the last also holds itself.
  const aliases = 'bcdefghij'.replace(/./g, (name, index: number) => {
    const before = `*${'abcdefghi'[index]}`;
    return `  ${name}: &${name} [${Array(10).fill(before).join()}]\n`;
  });
  const text = `x:\n  a: &a [1]\n${aliases}  k: &k [*k]
paths: { /: { post: { requestBody: { schema: { properties: { all: { example: *j }, self: { example: *k } } } } } } }`;
  // Both examples are too large for their share, so each property falls back to its open value.
  expect(JSON.parse(readApiDocument({ text }).endpoints[0]?.bodyTemplate ?? '')).toEqual({
    all: '{{ input.params.all }}',
    self: '{{ input.params.self }}',
  });
});

it('reads a Postman collection with its folders and variables', () => {
  // The same name for each request shows that ids come from the position, not from the name.
  const request = (url: string, more = {}) => ({ name: 'List', request: { url, ...more } });
  const parsed = read({
    info: { name: 'Shop' },
    item: [
      { name: 'Users', item: [{ name: 'Admin', item: [request('https://shop.example/a b?q=x')] }] },
      request('https://shop.example/orders/{{orderId}}/:line', {
        method: 'propfind',
        header: [
          { key: 'authorization', value: 'Bearer {{token}}' },
          { key: 'x-debug', value: '1', disabled: true },
        ],
        body: { raw: '{"a":{"id":{{orderId}}}}' },
      }),
      { ...request('{{base}}/{{secrets.KEY}}', { method: 'post' }), name: '' },
      { request: 'https://other.example' },
    ],
  });
  expect(parsed).toMatchObject({ name: 'Shop', baseUrl: 'https://shop.example' });
  // The single header proves that the disabled one is left out, and `propfind` falls back to GET.
  // The raw body is not JSON before its values are filled in, yet it is carried over as text.
  expect(parsed.endpoints).toMatchObject([
    { id: 'pm-1', name: 'Users / Admin / List', method: 'GET', path: '/a%20b?q=x' },
    {
      method: 'GET',
      path: '/orders/{{ input.params.orderId }}/:line',
      headers: [{ value: 'Bearer {{ input.params.token }}' }],
      bodyTemplate: '{"a":{"id":{{ input.params.orderId }}}}',
    },
    { id: 'pm-3', method: 'POST', path: '/{{ input.params.secrets.KEY }}' },
  ]);
});

it('reads numbers and forms as the API wants them, and says which bodies are missing', () => {
  const schema = {
    properties: { name: { type: 'string' }, age: { type: 'integer' }, ok: { type: 'boolean' } },
  };
  const post = (type: string) => ({ post: { requestBody: { content: { [type]: { schema } } } } });
  const { endpoints } = read({
    openapi: '3.0.0',
    paths: {
      '/json': post('application/json'),
      '/form': post('application/x-www-form-urlencoded'),
      '/file': post('multipart/form-data'),
    },
  });
  // Numbers and booleans stand without quotes, which `JSON.parse` would refuse, so the text itself
  // is compared, without its whitespace.
  expect(endpoints[0]?.bodyTemplate?.replaceAll(/\s/g, '')).toBe(
    '{"name":"{{input.params.name}}","age":{{input.params.age}},"ok":{{input.params.ok}}}',
  );
  expect(endpoints.slice(1)).toMatchObject([
    {
      bodyFormat: 'form',
      bodyTemplate:
        'name={{ input.params.name }}&age={{ input.params.age }}&ok={{ input.params.ok }}',
    },
    { bodyFormat: 'upload' },
  ]);
  // The mode is `formdata` and there is no raw text, so the request must be named as one whose
  // body is missing.
  const request = { url: 'https://a.test/b', body: { mode: 'formdata', formdata: [] } };
  expect(read({ info: {}, item: [{ name: 'Send', request }] }).withoutBody).toEqual(['Send']);
});

it('puts the address of a Postman request together from its parts', () => {
  const url = {
    protocol: 'https',
    host: ['shop', 'example'],
    path: ['pets', '{{petId}}'],
    query: [
      { key: 'full', value: 'yes' },
      { key: 'old', value: '1', disabled: true },
    ],
  };
  // Host and path may also be plain texts instead of lists. This host is a variable, so the base
  // address comes from the other request alone.
  const ofVariable = { host: '{{baseUrl}}', path: 'pets' };
  const item = [url, ofVariable].map((each) => ({ name: 'Pets', request: { url: each } }));
  expect(read({ info: { name: 'Shop' }, item })).toMatchObject({
    baseUrl: 'https://shop.example',
    endpoints: [{ path: '/pets/{{ input.params.petId }}?full=yes' }, { path: '/pets' }],
  });
});

// `[1]` is valid JSON, and `just words` is valid YAML for a single text, so both parse and are
// refused for their shape. `a: [` fails in both formats.
it.each([
  ['[1]', 'is not an object'],
  ['just words', 'is not an object'],
  ['a: [', 'could not read this document as JSON or YAML: '],
])('refuses %s', (text, reason) => {
  expect(() => readApiDocument({ text })).toThrow(reason);
});
