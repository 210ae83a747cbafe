/*
 * Runs the webhook server on a local port and sends it real HTTP requests, while a spy takes the
 * place of `handleIncoming`. So the tests cover routing, body limits and the wording of answers,
 * and not what becomes of a delivery. The tests share one server: the last one stops it and has to
 * leave it running again.
 */
import { createServer } from 'node:http';
import { once } from 'node:events';

import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

import * as incoming from './deliveries/handle-incoming';
import { webhookServer } from './webhook-server';

/** Not the port of the application, which may be running. */
const PORT = 42_801;
const BASE = `http://127.0.0.1:${PORT}`;

const handled = vi.spyOn(incoming, 'handleIncoming');

beforeAll(() => webhookServer.start(PORT));
afterAll(() => webhookServer.stop());
beforeEach(() => {
  // Also drops the calls recorded so far, so `toHaveBeenCalledOnce` counts only those of its own
  // test.
  handled.mockReset().mockResolvedValue({ ok: true, created: true, taskName: 'Deploy' });
});

const post = (path: string, body: string, type = 'application/json') =>
  fetch(BASE + path, { method: 'POST', body, headers: { 'content-type': type } });

it('hands over what is sent to an address of triggers', async () => {
  // Only the path is matched, so a query does no harm. One closing slash is allowed, two are not,
  // and a dot is no character of a token.
  for (const [path, status] of [
    ['/hooks/abc', 200],
    ['/hooks/abc/?a=1', 200],
    ['/hooks/abc//', 404],
    ['/hooks/a.b', 404],
    ['/hooks/', 404],
  ] as const) {
    expect((await post(path, '{}')).status, path).toBe(status);
  }
  expect((await fetch(`${BASE}/hooks/abc`)).status).toBe(404);
  await post('/hooks/abc', '{"a":1}', 'text/plain');
  await post('/hooks/abc', '{"a":1', 'application/json');
  // The loop above was recorded too, hence the last two calls. A body that is not declared as
  // JSON, or is broken, arrives as null with its raw text intact.
  const bodies = handled.mock.calls.map(([, { body, raw }]) => [body, raw]);
  expect(bodies.slice(-2)).toEqual([
    [null, '{"a":1}'],
    [null, '{"a":1'],
  ]);
});

it('says so when a body is too large', async () => {
  // Exactly the limit of 262,144 bytes still passes; the larger body never reaches
  // `handleIncoming`.
  expect((await post('/hooks/abc', 'x'.repeat(262_144))).status).toBe(200);
  const answer = await post('/hooks/abc', 'x'.repeat(5_000_000));
  expect([answer.status, await answer.text()]).toEqual([413, 'Payload too large']);
  expect(handled).toHaveBeenCalledOnce();
});

it('answers trial calls and commands as the services want it', async () => {
  const answerTo = async (body: object) => (await post('/hooks/abc', JSON.stringify(body))).json();
  expect(await answerTo({ type: 'url_verification', challenge: 'x' })).toEqual({ challenge: 'x' });
  expect(await answerTo({ type: 1 })).toEqual({ type: 1 });
  const command = { type: 2, application_id: '7', data: { name: 'deploy' } };
  expect(await answerTo(command)).toMatchObject({ type: 4, data: { content: expect.any(String) } });
  const typed = 'command=%2Forvane&text=deploy&response_url=https%3A%2F%2Fslack.test';
  const slack = () => post('/hooks/abc', typed, 'application/x-www-form-urlencoded');
  expect(await (await slack()).json()).toEqual({ text: 'Orvane is working on it: Deploy' });
  const reason = 'Webhook signature is missing or invalid.';
  // With a refusal, each special answer gives way to the result itself, under its own status code.
  handled.mockResolvedValue({ ok: false, created: false, reason, statusCode: 401 });
  for (const body of [command, { type: 1 }, { type: 'url_verification', challenge: 'x' }]) {
    expect(await answerTo(body)).toMatchObject({ reason });
  }
  expect((await slack()).status).toBe(401);
});

it('tries its port again when another program held it', async () => {
  webhookServer.stop();
  const other = createServer();
  // Listening is tried repeatedly, as the port may not be free at once after `stop`.
  await vi.waitFor(() => once(other.listen(PORT, '127.0.0.1'), 'listening'));
  expect(await webhookServer.start(PORT)).toBe(false);
  expect(webhookServer.isRunning()).toBe(false);
  other.close();
  // The port must be free before the next `start`, which works because the failed one forgot its
  // server.
  await once(other, 'close');
  expect(await webhookServer.start(PORT)).toBe(true);
});
