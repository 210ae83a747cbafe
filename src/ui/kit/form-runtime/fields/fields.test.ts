/*
 * Tests the plain functions behind the action, API and diagram fields, without rendering a
 * component. They cover how answers are put into a request and taken from its response, how
 * endpoints and service names are read from an API description, and how a mermaid source becomes
 * an image or an error. Nothing goes over the network: responses, descriptions and the renderer
 * are plain objects made here.
 */
import type { HttpActionResult } from '#shared/records/http-action';

import { type HttpAction, actionRequest, valuesOfAnswer } from './action/action-request';
import { withEntries } from './api/api-services';
import { deriveServiceName, listSwaggerEndpoints } from './api/swagger-endpoints';
import { renderMermaidSource } from './diagram/mermaid-drawing';

describe('a request of a form', () => {
  // The values hold characters with a meaning of their own in addresses, form bodies and JSON, so
  // a missing escape shows up in the result.
  const scope = { id: '../a b&c=1', note: 'say "hi"', people: [{ name: 'Ada' }], value: 'x' };
  const request = (more: Partial<HttpAction>) =>
    actionRequest({ buttonLabel: '', method: 'POST', url: 'https://x.test', ...more }, scope);

  // The same answer is written differently by place: percent-encoded in an address or form body,
  // with escaped quotes in JSON, and untouched in pairs. A pair whose key is blank is dropped, and
  // {{gone}} in a query becomes empty.
  it.each<[string, Partial<HttpAction>, object]>([
    [
      'an address',
      { url: 'https://x.test/p/{{ id }}?q={{$.people.0.name}}{{gone}}' },
      { url: 'https://x.test/p/..%2Fa%20b%26c%3D1?q=Ada' },
    ],
    ['JSON', { body: '{"note":"{{note}}"}' }, { body: '{"note":"say \\"hi\\""}' }],
    [
      'form fields',
      { body: 'id={{id}}', headers: [{ key: 'Content-Type', value: 'x-www-form-urlencoded' }] },
      { body: 'id=..%2Fa%20b%26c%3D1' },
    ],
    [
      'pairs',
      {
        params: [
          { key: ' {{value}} ', value: ' {{id}} ' },
          { key: ' ', value: 'lost' },
        ],
      },
      { params: { x: ' ../a b&c=1 ' } },
    ],
  ])('has what was typed as data in %s', (_place, action, expected) => {
    // toMatchObject compares only the parts named in a row; the rest of the request may be
    // anything.
    expect(request(action)).toMatchObject(expected);
  });

  it('is not sent to the address of a whole list when its record is missing', () => {
    // Unlike the query above, the missing key is a whole segment of the path here. Left empty, it
    // would turn the address of one item into that of all items.
    const url = 'https://x.test/items/{{ gone }}';
    expect(() => request({ method: 'DELETE', url })).toThrow('Fill in "gone" first');
  });

  it('fills other fields with parts of the answer', () => {
    // The target keys are padded with spaces, while the results below expect them trimmed.
    const bindings = (...paths: string[]) => ({
      buttonLabel: '',
      method: 'GET' as const,
      url: '',
      responseBindings: paths.map((path) => ({ path, targetKey: ` ${path} ` })),
    });
    const answer: HttpActionResult = {
      ok: true,
      status: 201,
      statusText: '',
      headers: {},
      body: 'plain',
      json: null,
    };
    // Without JSON, body gives the plain text. A path that finds nothing, or is empty, adds no key
    // at all.
    expect(valuesOfAnswer(bindings('status', 'body', 'gone', ''), answer)).toEqual({
      status: 201,
      body: 'plain',
    });
    // With JSON, $ is the whole of it. A null that is found is kept, whereas items.0.x leads into
    // the string 'a', finds nothing and is left out.
    const json = { items: ['a', null] };
    expect(
      valuesOfAnswer(bindings('$', 'items.length', 'items.1', 'items.0.x'), { ...answer, json }),
    ).toEqual({ $: json, 'items.length': 2, 'items.1': null });
  });
});

describe('the APIs of a document', () => {
  // The schema refers to itself through next, so expanding it has to stop somewhere; the result
  // below has "any" at that place.
  const order = {
    type: 'object',
    properties: { id: { type: 'string' }, next: { $ref: '#/order' } },
  };
  // Parameters stand both on the path and on the operation, and the head method and the path with
  // a number for its content must yield no endpoint.
  const document = {
    order,
    paths: {
      '/orders/{id}': {
        parameters: [{ in: 'header', name: 'X-Shop' }],
        post: {
          parameters: [{ in: 'header', name: 'X-Trace' }],
          requestBody: { content: { 'application/json': { schema: { $ref: '#/order' } } } },
          responses: { 404: {}, 200: { headers: { ETag: {} }, schema: { type: 'integer' } } },
        },
        get: { summary: '', operationId: 'readOrder' },
        head: {},
      },
      '/broken': 7,
    },
  };

  it('are found with what they take and give', () => {
    // GET comes first although the document names post before get.
    const [read, write, ...others] = listSwaggerEndpoints(document);
    expect(others).toEqual([]);
    expect(read).toMatchObject({ method: 'GET', apiName: 'readOrder' });
    expect(write).toMatchObject({ method: 'POST', apiName: 'POST /orders/{id}' });
    // Headers of the path precede those of the operation, and the response is that of status 200,
    // not 404.
    expect(write?.details()).toEqual({
      requestHeaders: 'X-Shop, X-Trace',
      responseHeaders: 'ETag',
      request: '{"id":"string","next":"any"}',
      response: '"integer"',
    });
    expect(listSwaggerEndpoints('paths: {}')).toEqual([]);
  });

  // The title wins. Without one, the address gives the name, passing over parts such as api, v1
  // and swagger.json, and the host is used when nothing else is left.
  it.each([
    [{ info: { title: 'IBAN Service' } }, 'https://x.test/a', 'iban-service'],
    [{}, 'https://x.test/api/v1/cards/swagger.json', 'cards'],
    [{}, 'https://x.test/swagger/v1/swagger.json', 'x-test'],
  ])('name the service of %j at %s', (described, address, name) => {
    expect(deriveServiceName(described, address)).toBe(name);
  });

  it('join the service of that name', () => {
    const services = [{ name: 'Orders', apis: [] }];
    // The name matches regardless of case, and the service keeps its own spelling while the entry
    // records the given one.
    const [joined, ...others] = withEntries(services, 'orders', [{ path: '/a' }]);
    expect(joined).toMatchObject({ name: 'Orders', apis: [{ path: '/a', provider: 'orders' }] });
    expect(others).toEqual([]);
    expect(withEntries(services, 'new', [])).toHaveLength(2);
  });
});

/**
 * The br without an end and the &nbsp; are fine in HTML but not in XML, which an SVG image has to
 * be.
 */
const DRAWN = '<svg viewBox="0 0 40 20"><foreignObject><p>a<br>b&nbsp;</p></foreignObject></svg>';

it('draws a diagram as an image that can stand alone, or says why not', async () => {
  const asked: string[] = [];
  // Has just the two methods that renderMermaidSource calls; render records the text it was given.
  const mermaid = {
    parse: async (text: string) => {
      if (text.includes('broken')) throw new Error('Line 2 is wrong.\n---^');
      return { diagramType: 'flowchart', config: {} };
    },
    render: async (_id: string, text: string) => {
      asked.push(text);
      return { diagramType: 'x', svg: DRAWN };
    },
  } as unknown as Parameters<typeof renderMermaidSource>[0];
  const { image } = await renderMermaidSource(mermaid, '---\ntitle: T\n---\nA --> B');
  // The front matter stays on top, and the setup shares a line with the source so that line
  // numbers in errors hold.
  expect(asked[0]).toMatch(/^---\ntitle: T\n---\n%%\{init: .*\}%%A --> B$/);
  // The width of 40 comes from the viewBox.
  expect(decodeURIComponent(image)).toMatch(/width="40".*<br ?\/>b\u00a0/);
  expect(await renderMermaidSource(mermaid, 'broken')).toEqual({
    image: '',
    error: 'Line 2 is wrong.',
  });
});
