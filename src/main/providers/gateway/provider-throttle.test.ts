/*
 * Runs the throttle and the rate limit marks on a fake clock, so that minutes of waiting pass at
 * once. The clock starts at 0, which lets the expected values be read as time since the start of a
 * test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { acquireSlot, clearRateLimitState } from './provider-throttle';
import { formatWait, markRateLimited, rateLimitedUntil } from './rate-limit';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => {
  // The windows outlive a test, and the tests share the provider id "a". Without this, requests of
  // one test would fill the window of the next.
  clearRateLimitState();
  vi.useRealTimers();
});

/** When each request was let through, in seconds. */
async function admissions(
  limits: { requestsPerMinute?: number; tokensPerMinute?: number },
  requests: readonly number[],
): Promise<number[]> {
  const provider = { id: 'a', requestsPerMinute: null, tokensPerMinute: null, ...limits };
  // All requests start at the same moment, in order. Each runs without a break up to its first
  // wait, so the earlier ones are already counted when the next one looks.
  const times = requests.map(async (tokens) => {
    await acquireSlot(provider, tokens);
    return Math.round(Date.now() / 1000);
  });
  // Must come before the times are awaited, because the waiting requests go on only when the fake
  // timers fire.
  await vi.runAllTimersAsync();
  return Promise.all(times);
}

it.each([
  ['no limit', {}, [9, 9, 9], [0, 0, 0]],
  ['a limit of 0', { requestsPerMinute: 0 }, [9, 9], [0, 0]],
  ['two requests a minute', { requestsPerMinute: 2 }, [9, 9, 9], [0, 0, 60]],
  ['more waiting than a minute can hold', { requestsPerMinute: 1 }, [9, 9, 9], [0, 60, 60]],
  ['tokens', { tokensPerMinute: 1000 }, [600, 600, 400], [0, 60, 0]],
  ['a request larger than the limit', { tokensPerMinute: 1000 }, [1500, 100], [0, 60]],
  [
    'such a request, whatever the other limit',
    { tokensPerMinute: 10, requestsPerMinute: 1 },
    [11, 11],
    [0, 0],
  ],
])('holds requests back: %s', async (_, limits, requests, expected) => {
  // With 1000 tokens a minute, 600 is let in at 0, the next 600 would make 1200 and waits until
  // 60, and 400 fits exactly. With one request a minute, the third would need a second wait of 60
  // s, beyond the 65 s maximum, so it goes through at 60 too.
  expect(await admissions(limits, requests)).toEqual(expected);
});

it('lets nobody wait who has given up', async () => {
  const provider = { id: 'a', requestsPerMinute: 1, tokensPerMinute: null };
  const caller = new AbortController();
  // Takes the only slot of the minute, so that the next request has to wait.
  await acquireSlot(provider, 1, caller.signal);
  const waiting = acquireSlot(provider, 1, caller.signal);
  caller.abort();
  await expect(waiting).rejects.toThrow('Worker call cancelled');
  await expect(acquireSlot(provider, 1, caller.signal)).rejects.toThrow('Worker call cancelled');
  // The cancelled wait must not leave its timer behind.
  expect(vi.getTimerCount()).toBe(0);
});

it('knows how long a provider wants to be left alone', () => {
  markRateLimited('a', 0);
  expect(rateLimitedUntil('a')).toBeNull();
  markRateLimited('a', 9000);
  markRateLimited('a', 5000);
  // The later mark replaces the earlier one, even though it ends sooner.
  expect(rateLimitedUntil('a')).toBe(5000);
  vi.advanceTimersByTime(5000);
  expect(rateLimitedUntil('a')).toBeNull();
});

it.each([
  [0, '0s'],
  [999, '1s'],
  [59_001, '1m'],
  [65_000, '1m 5s'],
  [600_000, '10m'],
])('writes %i ms as %s', (ms, text) => {
  // Parts of a second round up, so 59001 ms counts as 60 s and is written as "1m", without the
  // zero seconds.
  expect(formatWait(ms)).toBe(text);
});
