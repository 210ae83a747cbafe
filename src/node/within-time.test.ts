/*
 * Gives withinTime work that never finishes and checks that the error tells who ended it, the time
 * limit or the caller.
 */
import { expect, it } from 'vitest';

import { withinTime } from './within-time';

const endless = {
  'minds its signal': (signal: AbortSignal) =>
    new Promise<never>((_, reject) => {
      // This message must not reach the caller, as the signal's reason replaces it.
      signal.addEventListener('abort', () => reject(new Error('Aborted.')));
    }),
  'ignores its signal': () => new Promise<never>(() => {}),
};

it.each(Object.entries(endless))('says who ended work that %s', async (_, work) => {
  const limit = { ms: 20, timeoutMessage: 'It timed out.' };
  await expect(withinTime(limit, work)).rejects.toThrow('It timed out.');
  const controller = new AbortController();
  const cancelled = withinTime({ ...limit, ms: 60_000, signal: controller.signal }, work);
  controller.abort(new Error('Nobody wants it.'));
  await expect(cancelled).rejects.toThrow('Nobody wants it.');
});
