/*
 * Runs pulls against small HTTP servers on the loopback address and checks what a caller sees of
 * them: progress reports, failures and cancellation. Most tests script the answer to `/api/pull`
 * through `runtimeThat`, whose answer to other requests lists one model, `there:latest`. A pull of
 * `tiny` that ends early therefore fails, while one of `there` passes. The cancel test uses the
 * shared model server instead, because it must count the calls and see how the first one ended.
 */
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';

import { expect, it, onTestFinished, vi } from 'vitest';

import { startModelServer } from '../../../tests/peers/model-server/model-server';

import { cancelPull, pullModel } from './pull-model';

/** A runtime that answers every pull like this, and has no models. */
async function runtimeThat(answer: RequestListener): Promise<string> {
  const server = createServer((request, response) => {
    if (request.url === '/api/pull') answer(request, response);
    else response.end('{"models":[{"name":"there:latest","size":1}]}');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.close();
    // `close` only stops new connections. The silent answer further down is never ended, so its
    // connection has to be cut here.
    server.closeAllConnections();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

const SOME = '{"status":"downloading","completed":50,"total":200}\n';

it('tells how far a pull has come, in whatever pieces that arrives', async () => {
  const baseUrl = await runtimeThat(async (_, response) => {
    // The pieces hold a readable line, one that is not JSON, an empty one and a line cut after 20
    // characters. Only the readable ones may be reported, and 50 of 200 gives 25.
    response.write(`{"status":"pulling manifest"}\n<html>\n\n${SOME.slice(0, 20)}`);
    await delay(20);
    response.end(`${SOME.slice(20)}{"status":"success"}`);
  });
  const tell = vi.fn<Parameters<typeof pullModel>[2]>();
  await pullModel('tiny', baseUrl, tell, {});
  expect(tell.mock.calls.map(([{ tag, status, percent }]) => [tag, status, percent])).toEqual([
    ['tiny', 'pulling manifest', null],
    ['tiny', 'downloading', 25],
    ['tiny', 'success', null],
  ]);
});

it.each<[what: string, answer: RequestListener, failure: string]>([
  [
    'an error without a line feed',
    (_, response) =>
      void response.end(`${SOME}{"error":"pull model manifest: file does not exist"}`),
    'pull model manifest: file does not exist',
  ],
  [
    'a broken connection',
    (_, response) => void response.write(SOME, () => response.destroy()),
    'The connection to Ollama broke during the download',
  ],
  [
    'an early end',
    (_, response) => void response.end(SOME),
    'Ollama ended the download of tiny before it was complete.',
  ],
  [
    'a refusal',
    (_, response) => void response.writeHead(500).end('no space left on device'),
    'Ollama error 500: no space left on device',
  ],
])('takes %s for a failure', async (_, answer, failure) => {
  const baseUrl = await runtimeThat(answer);
  await expect(pullModel('tiny', baseUrl, () => {}, {})).rejects.toThrow(failure);
});

it('takes an end for success when the model is there', async () => {
  // The last status is `downloading`, so the outcome rests on the list of models, where `there`
  // has to match `there:latest`.
  const baseUrl = await runtimeThat((_, response) => void response.end(SOME));
  await pullModel('there', baseUrl, () => {}, {});
});

it('gives up on a runtime that is silent for 45 seconds', async () => {
  const baseUrl = await runtimeThat((_, response) => void response.write(SOME));
  // The clock is replaced before the pull starts, so that its silence timer is a fake one.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const told = Promise.withResolvers<void>();
  const pull = pullModel('tiny', baseUrl, () => told.resolve(), {});
  // Time moves only after the first report. The piece that brought it has restarted the timer by
  // then, so the full 45 seconds are needed.
  await told.promise;
  vi.advanceTimersByTime(45_000);
  await expect(pull).rejects.toThrow('Ollama stopped responding while pulling "tiny"');
});

it('cancels a pull, and can begin it anew at once', async () => {
  const { baseUrls, calls, stop } = await startModelServer({ models: [] });
  onTestFinished(stop);
  const baseUrl = baseUrls.OLLAMA_NATIVE;
  const begin = () => pullModel('tiny', baseUrl, () => {}, {});
  const first = begin();
  await expect.poll(() => calls).toHaveLength(1);
  // Capitals and a slash at the end must still lead to the same pull.
  expect(cancelPull('tiny', `${baseUrl.toUpperCase()}/`)).toBe(true);
  // The first pull has not settled yet, and the second must not join it.
  const second = begin();
  await expect(first).rejects.toThrow('The installation of tiny was cancelled.');
  expect(await calls[0]?.ended).toBe('dropped');
  // The third call joins the second, so the server sees two pulls and not three.
  await Promise.all([second, begin()]);
  expect(calls.filter(({ request }) => request === 'POST /api/pull')).toHaveLength(2);
  expect(cancelPull('tiny')).toBe(false);
});
