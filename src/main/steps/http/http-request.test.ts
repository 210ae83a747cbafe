/*
 * Runs the HTTP step's handler against real servers on loopback and compares what arrives there
 * with what the step was told. serve starts a server that records each request, and send executes
 * one step and returns its stored result. Connectors are written to a temporary database, since
 * the handler looks them up by id. The cases cover encoding, credentials across redirects,
 * failures, waiting and the question whether a step may be repeated.
 */
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text as readText } from 'node:stream/consumers';

import { afterEach, expect, it, vi } from 'vitest';

import { NonRetryableError } from '#shared/errors';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';
import { WorkflowCancelledError } from '#shared/workflow/errors';

import { useTemporaryDatabase } from '../../database/database.fixture';
import {
  apiIntegrationRepo,
  type ApiIntegrationInput,
} from '../../database/repos/api-integration-repo';
import { managedOAuthService } from '../../integrations/managed-oauth-service';
import { type SampleContext, sampleContext } from '../../step-kit/step-context.fixture';
import { handler } from './http-request';

useTemporaryDatabase();

/**
 * Filled by serve and emptied after each test, so no server outlives the test that started it.
 */
const cleanUp: (() => void)[] = [];
afterEach(() => {
  // splice(0) takes the entries out as it hands them over, so the next test starts with an empty
  // list.
  cleanUp.splice(0).forEach((run) => run());
});

interface Received {
  readonly request: string;
  readonly headers: IncomingHttpHeaders;
  readonly body: string;
}

/** A service on loopback, with all that it received. */
async function serve(answer: (response: ServerResponse, call: Received) => void = () => {}) {
  // Handed out as the same array that the server goes on filling, so a test sees requests that
  // arrive after serve returned.
  const received: Received[] = [];
  const server = createServer(async (request, response) => {
    const { method, url, headers } = request;
    // The body is read to its end before the answer starts, so a test can compare whole bodies.
    const call = { request: `${method} ${url}`, headers, body: await readText(request) };
    received.push(call);
    // Set before the callback runs, so that a test can replace it with a type of its own.
    response.setHeader('content-type', 'application/json');
    answer(response, call);
    // Finishes the answers of callbacks that set no more than a status. One that ended its answer
    // itself is left alone.
    if (!response.writableEnded) response.end('{"a":1}');
  });
  // Port 0 lets the system choose a free one, so several servers can run in one test.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // close alone waits for open connections, and some of these tests leave an answer unfinished.
  cleanUp.push(() => void (server.close(), server.closeAllConnections()));
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, received };
}

async function send(inputs: JsonRecord, context: SampleContext = sampleContext()) {
  await handler.execute(sampleStep('call', 'HTTP_REQUEST', inputs), context);
  // Object gives an empty object where no result was stored, so an assertion fails on its content
  // and not on undefined.
  return Object(context.bag.results.httpResponse);
}

it('renders each value once, and encodes the body as it is told', async () => {
  const { url, received } = await serve();
  // The value of q itself looks like a template. It has to arrive as written; if it were rendered
  // a second time, the secret would stand in the query.
  const params = { q: '{{ secrets.key }} & more', filled: '{"a":1,"b":null}' };
  const context = sampleContext({}, { secretsCache: { key: 's3cr3t' } });
  context.bag.input.params = params;
  const form = { method: 'post', url: `${url}/form`, bodyFormat: 'form', body: '{{ filled }}' };
  await send({ ...form, params: { q: '{{ q }}' } }, context);
  // White space alone is no body, so the server has to see an empty one.
  await send({ url, method: 'POST', body: '  ' }, context);
  // GET sends no body, whatever the step has written there.
  await send({ url, body: 'ignored', authType: 'basic', authUser: 'ada', authPass: 'pw' }, context);
  expect(received).toMatchObject([
    {
      request: 'POST /form?q=%7B%7B+secrets.key+%7D%7D+%26+more',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: 'a=1&b=',
    },
    { request: 'POST /', body: '' },
    { request: 'GET /', body: '', headers: { authorization: `Basic ${btoa('ada:pw')}` } },
  ]);
});

it('sends all of a form, and reads what services say in their own ways', async () => {
  const { url, received } = await serve((response) => {
    response.setHeader('content-type', 'application/problem+json; charset=ISO-8859-1');
    response.writeHead(422).end(Buffer.from('{"message":"Grüße fehlen"}', 'latin1'));
  });
  // No id exists in the context of the deletions below, so the placeholder has nothing to stand
  // for.
  const id = '{{ input.params.id }}';
  // The id is missing from the path, from the query in the address and from the params. In each
  // place the request would otherwise reach more than one item.
  for (const inputs of [
    { url: `${url}/items/${id}` },
    { url: `${url}/items?id=${id}` },
    { url: `${url}/items`, params: [{ key: 'id', value: id }] },
  ]) {
    await expect(send({ ...inputs, method: 'DELETE' })).rejects.toThrow(`${id} has no value.`);
  }

  const context = sampleContext();
  // Without encoding, the & in the message would end the field and add a second one called "to".
  Object.assign(context.bag.input, { message: 'hi&to=evil', params: { id: 7 } });
  const status = (value: string) => ({ key: 'status', value });
  // No bodyFormat is given, so this header alone has to make the body a form.
  const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
  const params = [status('open'), status('pending')];
  const body = 'note={{ input.message }}';
  await expect(
    send({ url: `${url}/{{ id }}`, method: 'POST', params, headers, body }, context),
  ).rejects.toThrow('HTTP request failed with 422 Unprocessable Entity: Grüße fehlen');
  // The list holds a single request, which also proves that none of the three deletions was sent.
  expect(received).toMatchObject([
    { request: 'POST /7?status=open&status=pending', body: 'note=hi%26to%3Devil' },
  ]);
});

it('sends JSON whatever the values in its texts hold', async () => {
  const { url, received } = await serve();
  const context = sampleContext();
  // Quotes and a line break are what would break a JSON text if they were put in unescaped.
  context.bag.input.params = { said: 'She said "yes"\nand left', n: 1 };
  // The second body escapes the value itself with jsonEscape, and it must not be escaped twice.
  // Its n stands outside quotes and has to stay a number.
  for (const body of ['{ "a": "{{ said }}" }', '{ "a": "{{ jsonEscape said }}", "n": {{ n }} }']) {
    await send({ url, method: 'POST', body }, context);
  }
  const a = 'She said "yes"\nand left';
  expect(received.map(({ body }) => JSON.parse(body))).toEqual([{ a }, { a, n: 1 }]);
});

it('takes no credential along to another origin, whatever it is called', async () => {
  const other = await serve();
  // The two servers differ only in their port, which is enough to make them different origins.
  const first = await serve((response) => response.writeHead(307, { location: other.url }).end());
  const context = sampleContext({}, { secretsCache: { key: 's3cr3t' } });
  // X-Mine has a harmless name but holds a secret of the run, and Cookie is known by its name.
  // X-Trace is neither and shows that ordinary headers still go along.
  const headers = { 'X-Mine': 'Key {{ secrets.key }}', 'X-Trace': '7', Cookie: 'a=b' };
  await send(
    { url: first.url, headers, authType: 'api-key', authHeader: 'X-Pass', authToken: 't' },
    context,
  );
  // The first address must get the credentials; otherwise their absence at the second would prove
  // nothing.
  expect(first.received[0]?.headers).toMatchObject({ 'x-mine': 'Key s3cr3t', 'x-pass': 't' });
  const names = Object.keys(other.received[0]?.headers ?? {});
  expect(names).toContain('x-trace');
  expect(names.filter((name) => ['x-mine', 'x-pass', 'cookie'].includes(name))).toEqual([]);
});

it('keeps the answer that it fails with', async () => {
  const { url } = await serve((response) => response.writeHead(404));
  const context = sampleContext();
  await expect(send({ url }, context)).rejects.toThrow('HTTP request failed with 404 Not Found');
  // The result is stored although the step failed, so later steps can still read status and body.
  expect(context.bag.results.httpResponse).toMatchObject({
    ok: false,
    status: 404,
    body: { a: 1 },
  });
  // The text "False" counts as the boolean does. A 404 is not sent again, hence no retries.
  expect(await send({ url, failOnNon2xx: 'False' })).toMatchObject({ ok: false, retries: 0 });
});

it('says who broke off an answer', async () => {
  const { url } = await serve((response) => {
    // Announces 9 bytes, sends 4 and then cuts the connection.
    response.writeHead(200, { 'content-length': 9 }).write('half', () => response.destroy());
    // serve would otherwise finish the answer in the regular way before the connection is cut.
    response.end = () => response;
  });
  await expect(send({ url })).rejects.toThrow('The server broke off its answer before the end.');
});

it('refuses an answer of more than 10 MB before it has read it', async () => {
  const { url } = await serve((response) => {
    // Announces 30 MB but writes a single character, so the size in the message can come only from
    // the content-length header.
    response.writeHead(200, { 'content-length': 30 * 1024 * 1024 }).write('x');
  });
  await expect(send({ url })).rejects.toMatchObject({
    name: 'NonRetryableError',
    message:
      'HTTP response body too large (at least 30 MB); limit is 10 MB. Ask the API for fewer records or a page at a time.',
  });
});

// Seconds are used as given up to an hour, so 7200 becomes 3600. An unreadable or missing header
// means 60. The last row stands for a date, which the hour does not limit.
it.each([
  ['2', 2],
  ['7200', 3600],
  ['soon', 60],
  [undefined, 60],
  ['in 90 days', 7_776_000],
])('after "retry-after: %s" it waits %i s, and ends with the run', async (retryAfter, seconds) => {
  const { url, received } = await serve((response) => {
    // Made when the request arrives and precise to the second, which is why the comparison below
    // allows a difference of a few seconds.
    const date = new Date(Date.now() + seconds * 1000).toUTCString();
    const value = retryAfter === 'in 90 days' ? date : retryAfter;
    response.writeHead(429, value === undefined ? {} : { 'retry-after': value });
  });
  const run = new AbortController();
  const context = sampleContext(
    {},
    {},
    { signal: run.signal, isCancelled: () => run.signal.aborted },
  );
  // Set up before the abort, so that the rejection already has somebody waiting for it.
  const ended = expect(send({ url }, context)).rejects.toThrow(WorkflowCancelledError);
  const waits = /waiting (\d+)s before retry 1\/3/;
  // The warning is logged before the pause begins. Once it is there, the test can abort instead of
  // sitting through the wait.
  await expect.poll(() => context.lines.some((line) => waits.test(line))).toBe(true);
  const waited = Number(context.lines.map((line) => waits.exec(line)?.[1]).find(Boolean));
  expect(Math.abs(waited - seconds)).toBeLessThan(3);
  run.abort();
  await ended;
  // An aborted pause must not lead to another request.
  expect(received).toHaveLength(1);
});

/**
 * A stored connector with one endpoint, to be varied by each test. Its credential looks like a
 * template on purpose: it has to be sent as it is and not rendered.
 */
const connector = (more: Partial<ApiIntegrationInput>): ApiIntegrationInput => ({
  id: 'AI1',
  name: 'Shop',
  baseUrl: '',
  authType: 'api-key',
  authQueryParam: 'pass',
  authValue: '{{ key }}',
  headers: [{ key: 'X-Shop', value: '1' }],
  endpoints: [{ id: 'order', name: 'Order', method: 'GET', path: '/orders/{id}' }],
  ...more,
});

const order = { sourceMode: 'integration', integrationId: 'AI1', endpointId: 'order' };

it('asks again with another token after a managed sign-in was refused', async () => {
  // What the mocked service hands out. Renewing changes it, and the server below accepts nothing
  // but the new one.
  let token = 'old';
  // The real function is kept before the spy takes its place; calling it through the service
  // inside the mock would never end.
  const { status } = managedOAuthService;
  vi.spyOn(managedOAuthService, 'status').mockImplementation((id) => ({
    ...status(id),
    configured: true,
    state: 'connected',
  }));
  vi.spyOn(managedOAuthService, 'getAccessToken').mockImplementation(async () => token);
  vi.spyOn(managedOAuthService, 'renewAccessToken').mockImplementation(async () => {
    token = 'new';
    return true;
  });
  const { url, received } = await serve((response, { headers }) => {
    if (headers.authorization !== 'Bearer new') response.statusCode = 401;
  });
  // Leaves authValue out, so the access token comes from the mocked sign-in.
  const { authValue: _, ...signedIn } = connector({ baseUrl: url, authType: 'oauth2' });
  apiIntegrationRepo.upsert(signedIn);
  expect(await send({ ...order, pathParams: { id: '7' } })).toMatchObject({ status: 200 });
  // One refused request and one repeated with the new token, and no third.
  expect(received).toHaveLength(2);
  vi.restoreAllMocks();
});

it('calls the endpoint of a connector with its credential, which no log shows', async () => {
  const { url, received } = await serve();
  apiIntegrationRepo.upsert(connector({ baseUrl: `${url}/v1/` }));
  const context = sampleContext();
  // The space in the id has to be encoded within its path segment, and the step's X-Shop has to
  // win over the connector's value 1.
  await send({ ...order, pathParams: { id: 'a b' }, headers: { 'X-Shop': '2' } }, context);
  expect(received).toMatchObject([
    { request: 'GET /v1/orders/a%20b?pass=%7B%7B+key+%7D%7D', headers: { 'x-shop': '2' } },
  ]);
  // %5Bredacted%5D is "[redacted]" in encoded form: the log keeps the parameter's name and loses
  // its value.
  expect(context.lines[0]).toContain('pass=%5Bredacted%5D');
});

it('keeps the headers of a connector from the address that it is redirected to', async () => {
  const other = await serve();
  const { url } = await serve((response) => response.writeHead(307, { location: other.url }));
  apiIntegrationRepo.upsert(connector({ baseUrl: url }));
  // X-Shop carries the step's own value here. It is still withheld, because the headers of a call
  // to a connector belong to its address.
  await send({ ...order, pathParams: { id: '1' }, headers: { 'X-Shop': '2' } });
  expect(other.received).toHaveLength(1);
  expect(other.received[0]?.headers).not.toHaveProperty('x-shop');
});

// Each row changes one thing about a valid call. The last four give no id either, so their
// failures have to be reported in place of the missing path variable.
it.each<[failure: string, inputs: JsonRecord, changes?: Partial<ApiIntegrationInput>]>([
  ['HTTP integration path variable "id" is required.', {}],
  ['HTTP integration path variable "id" may not be "..".', { pathParams: { id: '..' } }],
  ["This step's URL points at https://else.test", { urlOverride: 'https://else.test/' }],
  ['HTTP integration "AI1" is not available or is disabled.', {}, { enabled: false }],
  ['Connector "Shop" has no credential configured.', {}, { authValue: null }],
  ['HTTP integration endpoint "order" was not found.', {}, { endpoints: [] }],
])('sends nothing: %s', async (failure, inputs, changes) => {
  const { url, received } = await serve();
  apiIntegrationRepo.upsert(connector({ baseUrl: url, ...changes }));
  await expect(send({ ...order, ...inputs })).rejects.toThrow(failure);
  // The failure has to come before the request, not after an answer.
  expect(received).toEqual([]);
});

// The last column says whether the step itself may run again. A POST that met a 503 is final
// unless retryCount asks for more, while a GET may be repeated. A 403 stays final even with
// retries left, and 425 does not.
it.each([
  ['an order, unless it is told otherwise', 'POST', undefined, 503, true],
  ['an order without retries', 'POST', 0, 503, true],
  ['an order that may be placed twice', 'POST', 2, 503, false],
  ['a question', 'GET', undefined, 503, false],
  ['a question that is refused', 'GET', 2, 403, true],
  ['a question that came too early', 'GET', 2, 425, false],
])('repeats %s, or not', async (_what, method, retryCount, status, isFinal) => {
  const { url, received } = await serve((response) => response.writeHead(status));
  const neverRepeat = vi.fn();
  const context = sampleContext({}, {}, { neverRepeat });
  // Turns off the repeats inside the exchange, so that a single request is sent and only the
  // step's own retries are in question.
  const inputs = { url, method, retryOn5xx: false };
  const sent = handler.execute(sampleStep('call', 'HTTP_REQUEST', inputs, { retryCount }), context);
  const error = await sent.catch((failure: unknown) => failure);
  // A step can be made final in two ways: through the context's neverRepeat or through the type of
  // its error. Either one counts.
  expect(neverRepeat.mock.calls.length > 0 || error instanceof NonRetryableError).toBe(isFinal);
  expect(received).toHaveLength(1);
});

it('sends no field, path or broken JSON that a value brings along', async () => {
  const { url, received } = await serve();
  // The name would close its JSON string and add a role, and the id would climb out of /users/ if
  // its slashes were not encoded.
  const context = sampleContext({ name: 'x","role":"admin', id: '../../admin', n: 3 });
  const body = '{ "name": "{{ results.name }}", "n": {{ results.n }} }';
  await send({ url: `${url}/users/{{ results.id }}`, method: 'POST', body }, context);
  await send(
    { url, method: 'POST', bodyFormat: 'form', body: 'a={{ results.name }}&b=1' },
    context,
  );
  // The whole id has to stay one segment of the path, with each slash as %2F.
  expect(received.map(({ request }) => request)).toEqual(['POST /users/..%2F..%2Fadmin', 'POST /']);
  expect(JSON.parse(received[0]?.body ?? '')).toEqual({ name: 'x","role":"admin', n: 3 });
  expect(new URLSearchParams(received[1]?.body).get('role')).toBeNull();
  // The comma before the brace is in the step's own text, which no escaping of values can mend.
  await expect(send({ url, method: 'POST', body: '{ "a": 1, }' })).rejects.toThrow(
    'The body of this request is no valid JSON, so nothing was sent',
  );
  // bodyFormat is missing, which means JSON by default. The content type has to keep this body
  // from being checked as such.
  const xml = { method: 'POST', body: '<a/>', headers: { 'Content-Type': 'text/xml' } };
  await send({ url, ...xml });
  expect(received.map(({ body }) => body).at(-1)).toBe('<a/>');
});
