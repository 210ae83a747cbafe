/*
 * A browser of two in-memory streams stands at the far end of the pipe: tests write its messages
 * to `fromBrowser` and watch the sessions that the pipe hands out. Each test opens its own pipe,
 * but request numbers go on counting across the tests, since the session module holds the counter.
 */
import { PassThrough } from 'node:stream';

import { expect, it, vi } from 'vitest';

import { createDebuggingPipe } from './debugging-pipe';
import type { Session } from './session';

/** A browser that speaks with one page, under the name "S1". */
async function openPipe() {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()];
  const pipe = createDebuggingPipe(toBrowser, fromBrowser);
  const onPage = vi.fn<(page: Session) => void>();
  const page = new Promise<Session>((resolve) => pipe.onPage(onPage.mockImplementation(resolve)));
  const attach = (sessionId: string) => {
    // Each attachment names the same page, so a second one is a reattachment.
    const params = { sessionId, targetInfo: { targetId: 'P1' } };
    fromBrowser.write(`${JSON.stringify({ method: 'Target.attachedToTarget', params })}\0`);
  };
  attach('S1');
  // The mock replaces the pipe's own `onPage`.
  return { ...pipe, fromBrowser, attach, onPage, page: await page };
}

it('reads messages however the stream cuts them', async () => {
  const { fromBrowser, page } = await openPipe();
  const navigated = vi.fn<(params: object) => void>();
  page.on('Page.navigatedWithinDocument', navigated);
  const answer = page.send('Page.navigate', { url: 'http://a/' });

  const event = { method: 'Page.navigatedWithinDocument', sessionId: 'S1', params: { url: 'ä' } };
  // No page has the name "S2", so the pipe drops this one.
  const other = { ...event, sessionId: 'S2', params: { url: 'other' } };
  // Id 1 fits only the first request of the whole file.
  const result = { id: 1, sessionId: 'S1', result: { errorText: 'ü' } };
  const stream = Buffer.from(
    [event, other, result].map((part) => `${JSON.stringify(part)}\0`).join(''),
  );
  // The first message has 81 bytes with its zero. So "ä" arrives in halves, and the last write
  // completes the second message and brings the third.
  for (const byte of stream.subarray(0, 90)) fromBrowser.write(Buffer.of(byte));
  fromBrowser.write(stream.subarray(90));

  expect(await answer).toEqual({ errorText: 'ü' });
  expect(navigated.mock.calls).toEqual([[{ url: 'ä' }]]);
});

it('answers everybody who waits when the browser ends', async () => {
  const { browser, fromBrowser, page } = await openPipe();
  const closes = browser.send('Browser.close', {});
  fromBrowser.destroy();
  await expect(closes).rejects.toThrow('Browser.close: the browser has ended.');
  await page.ended;
});

it('takes a page that closes while it is reattached for no new one', async () => {
  const { detach, reattach, close, attach, onPage, page } = await openPipe();
  detach('P1');
  reattach('P1');
  close('P1');
  attach('S2');
  expect(await page.ended).toBe('page');
  // The stream delivers "S2" later; without this wait the count would prove nothing.
  await new Promise(setImmediate);
  expect(onPage).toHaveBeenCalledOnce();
});
