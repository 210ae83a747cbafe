/*
 * Checks that withinTime rejects with the timeout message when the limit runs out, but with the
 * caller's own reason when the caller aborts first.
 */
import { expect, it } from 'vitest';

import { withinTime } from './within-time';

/**
 * Settles only through an abort, so the rejection shows which signal fired.
 */
const endless = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });

it('says who ended the work', async () => {
  const limit = { ms: 20, timeoutMessage: 'It timed out.' };
  await expect(withinTime(limit, endless)).rejects.toThrow('It timed out.');
  const controller = new AbortController();
  const cancelled = withinTime({ ...limit, ms: 60_000, signal: controller.signal }, endless);
  controller.abort(new Error('Nobody wants it.'));
  await expect(cancelled).rejects.toThrow('Nobody wants it.');
});
