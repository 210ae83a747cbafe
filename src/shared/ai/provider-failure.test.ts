/*
 * Checks that the texts written for failed AI calls keep their meaning when they are read back. A
 * status, an error inside an answer or a thrown failure goes through one of the describe
 * functions, and the resulting message goes through `classOf`, which puts the failure predicates
 * in a fixed order. Rewording a message or changing a pattern can therefore break cases on either
 * side. Other cases feed raw texts straight to the predicates, to the reader of wait times and to
 * the test for a missing model.
 */
import { describe, expect, it } from 'vitest';

import {
  isConnectivityError,
  isHostUnreachableError,
  isNoCreditError,
  isPermanentProviderError,
  isRateLimitError,
  isWorkerTimeoutError,
  parseRetryAfterMs,
  saysModelIsGone,
} from './failure-class';
import {
  describeBrokenAnswer,
  describeCutAnswer,
  describeFetchError,
  describeProviderError,
  describeProviderNetworkFailure,
  describeRefusal,
  describeReportedError,
} from './provider-failure';

/** The classes in the order in which the gateway asks for them. */
function classOf(message: string): string {
  // Credit has to come first: "error 400: Your credit balance is too low" also matches the
  // permanent pattern, and "error 429" with "insufficient_quota" also matches the rate limit.
  if (isNoCreditError(message)) return 'no credit';
  if (isPermanentProviderError(message)) {
    return saysModelIsGone(message, 'm-1') ? 'model gone' : 'permanent';
  }
  if (isRateLimitError(message)) return 'rate limit';
  if (isHostUnreachableError(message)) return 'host unreachable';
  if (isWorkerTimeoutError(message)) return 'worker time-out';
  // `isConnectivityError` includes unreachable hosts, but those have returned above. What is left
  // for it here is a model process that stopped.
  return isConnectivityError(message) ? 'connectivity' : 'transient';
}

/**
 * Node's `fetch` fails in this shape: a general TypeError whose cause carries the system's error
 * code.
 */
const failed = (code: string, message: string) =>
  new TypeError('fetch failed', { cause: Object.assign(new Error(message), { code }) });

describe('a text is made once and read back', () => {
  // The two rows with "insufficient_quota" differ only in the wait. "try again in 5s" parses to
  // 5000 ms, so the account is not taken for empty and the call counts as rate limited.
  it.each([
    [401, 'Bad key', 'permanent', 'OPENAI error 401: Bad key'],
    [404, 'The model "m-1" does not exist', 'model gone', undefined],
    [429, 'Slow down', 'rate limit', undefined],
    [429, '{"code":"insufficient_quota"}', 'no credit', undefined],
    [429, 'insufficient_quota, try again in 5s', 'rate limit', undefined],
    [400, 'Your credit balance is too low to access the API.', 'no credit', undefined],
    [402, 'Payment required', 'no credit', undefined],
    [500, 'Oops', 'transient', undefined],
    [500, 'model runner has unexpectedly stopped', 'connectivity', undefined],
    [400, "This model's maximum context length is 8192", 'permanent', undefined],
  ])('HTTP %i "%s" is %s', (status, body, kind, text) => {
    const message = describeProviderError('OPENAI', { status, body });
    expect(classOf(message)).toBe(kind);
    if (text) expect(message).toBe(text);
  });

  it('with the wait that the provider asks for', () => {
    const answer = { status: 429, body: 'x'.repeat(400), retryAfter: '20' };
    const message = describeProviderError('OPENAI', answer);
    expect(message).toBe(`OPENAI error 429: ${'x'.repeat(300)} (retry-after: 20s)`);
    expect(parseRetryAfterMs(message)).toBe(20_000);
  });

  it('also with a wait that stands beyond what is kept', () => {
    // The delay stands behind more than 400 characters, while only 300 of a body are kept, so it
    // must be read before the cut.
    const body = `{"error":"${'x'.repeat(400)}","retryDelay": "34s"}`;
    const message = describeProviderError('GEMINI', { status: 429, body });
    expect(parseRetryAfterMs(message)).toBe(34_000);
  });

  it.each([
    [{ error: 'model "m-1" not found' }, 'model gone', 'OLLAMA error: model "m-1" not found'],
    [{ error: { code: 429, message: 'Later' } }, 'rate limit', 'OLLAMA error 429: Later'],
    [
      { type: 'error', error: { type: 'overloaded_error', message: 'Busy' } },
      'transient',
      'OLLAMA error overloaded_error: Busy',
    ],
    [{ error: { reason: 'none' } }, 'transient', 'OLLAMA error: {"reason":"none"}'],
  ])('%j inside an answer is %s', (answer, kind, text) => {
    expect(describeReportedError('OLLAMA', answer)).toBe(text);
    expect(classOf(text)).toBe(kind);
  });

  it('and is never long, whatever the provider sends', () => {
    const endless = 'x'.repeat(9999);
    for (const error of [endless, { code: endless }, { message: endless }, { [endless]: 1 }]) {
      // A null result fails here too, because undefined is not a number that can be compared.
      expect(describeReportedError('OLLAMA', { error })?.length).toBeLessThan(320);
    }
  });

  it('and an answer without an error has no text', () => {
    expect(describeReportedError('OLLAMA', { error: null, message: {} })).toBeNull();
    expect(describeReportedError('OLLAMA', null)).toBeNull();
  });

  // "aborted due to timeout" means that the host stayed silent, whereas a plain abort or a
  // cancelled call says nothing about the host and stays transient.
  it.each([
    [failed('ENOTFOUND', 'getaddrinfo ENOTFOUND ai.test'), 'host unreachable', /DNS could not/],
    [failed('ECONNREFUSED', ''), 'host unreachable', /refused the connection/],
    [new Error('The operation was aborted due to timeout'), 'host unreachable', /did not respond/],
    [
      new TypeError('terminated'),
      'transient',
      /^terminated \[ai\.test:8080\] — the host broke off/,
    ],
    [new Error('Worker call cancelled'), 'transient', /^Worker call cancelled \[ai\.test:8080\]$/],
    [new Error('This operation was aborted'), 'transient', /aborted \[ai\.test:8080\]$/],
  ])('%s is %s', (failure, kind, text) => {
    // The address has a path and a key, but the anchored patterns above accept only host and port
    // in the message.
    const message = describeProviderNetworkFailure('http://ai.test:8080/v1?key=1', failure);
    expect(message).toMatch(text);
    expect(classOf(message)).toBe(kind);
  });
});

it('names an error with its causes and their codes', () => {
  expect(describeFetchError(failed('ECONNREFUSED', 'connect ECONNREFUSED ::1'))).toBe(
    'fetch failed: connect ECONNREFUSED ::1 (ECONNREFUSED)',
  );
  // A cause that repeats its error's message is named once.
  expect(describeFetchError(new Error('same', { cause: new Error('same') }))).toBe('same');
  expect(describeFetchError(new Error('a', { cause: 'b' }))).toBe('a: b');
  expect(describeFetchError('a text')).toBe('a text');
});

it('shows no key that travelled in an address', () => {
  // The whole query goes, not just the key, wherever the key stands in it. The address ends at the
  // quote in the JSON body, and the question mark of "Which?" survives.
  const quoted = 'Failed to parse URL from ai.test/v1/models?key=a%2Fb-c1&alt=sse';
  const body = '{"path":"/v1/models?alt=sse&key=abc","hint":"Which?"}';
  expect(describeProviderNetworkFailure('ai.test/v1', new TypeError(quoted))).toBe(
    'Failed to parse URL from ai.test/v1/models',
  );
  expect(describeProviderError('GEMINI', { status: 404, body })).toBe(
    'GEMINI error 404: {"path":"/v1/models","hint":"Which?"}',
  );
});

// The time-out needs the quoted name of the call, so the second row is transient. The line break
// in "is\ntoo long" must become a space first, because a dot in a pattern does not match it. A
// bare "rate limit" lacks a word such as "reached" that shows the limit was hit.
it.each([
  ['Worker ai call "ai:chat" timed out after 180000ms', 'worker time-out'],
  ['Worker ai call timed out after 180000ms without progress', 'transient'],
  ['Cost governance blocked this AI call. Over budget.', 'permanent'],
  ['messages: the prompt is\ntoo long', 'permanent'],
  ['status=429', 'rate limit'],
  ['HTTP 429', 'rate limit'],
  ['RESOURCE_EXHAUSTED', 'rate limit'],
  ['Rate limit reached, please wait', 'rate limit'],
  ['rate limit', 'transient'],
  ['error 4290', 'transient'],
])('"%s" is %s', (message, kind) => {
  expect(classOf(message)).toBe(kind);
});

// Hours, minutes and seconds add up: 1h13m26.4s is 3600 + 780 + 26.4 = 4406.4 seconds. "820ms"
// must not be read as 820 minutes. A wait without seconds, such as "2m", and a date give null.
it.each([
  ['OPENAI error 429: x (retry-after: 30s)', 30_000],
  ['Please try again in 1m30s.', 90_000],
  ['Please try again in 1h13m26.4s.', 4_406_400],
  ['Please retry in 34.07s.', 34_070],
  ['Please try again in 20.5s', 20_500],
  ['Please try again in 820ms.', 820],
  ['retry after 7 s', 7000],
  ['try again in 2m.', null],
  ['(retry-after: Fri, 01 Jan 2027 00:00:00 GMTs)', null],
])('reads the wait of "%s"', (message, wait) => {
  expect(parseRetryAfterMs(message)).toBe(wait);
});

it('asks the same model again only for an answer that broke off', () => {
  const messages = [
    describeBrokenAnswer,
    describeCutAnswer,
    (name: string) => describeRefusal(name, ''),
  ];
  expect(messages.map((describe) => classOf(describe('OPENAI')))).toEqual([
    'transient',
    'permanent',
    'permanent',
  ]);
});

// The words must stand right beside the model's name: in "File not found" they belong to the file,
// and in the `temperature` row to a parameter. A tag such as ":latest" may come between. The last
// two rows fail on their status alone, since only 400, 404 and 410 can rule a model out.
it.each([
  [404, 'The model `m-1` does not exist or you do not have access to it.', true],
  [404, '{"type":"error","error":{"type":"not_found_error","message":"model: m-1"}}', true],
  [404, 'models/m-1 is not found for API version v1beta', true],
  [404, `{"error":"model 'm-1:latest' not found"}`, true],
  [400, 'The model `m-1` has been decommissioned and is no longer supported.', true],
  [400, 'Invalid model: m-1', true],
  [400, 'm-1: `temperature` is deprecated for this model.', false],
  [400, 'The model m-1 does not support images. File not found.', false],
  [404, 'Route not found. Is the model m-1 served elsewhere?', false],
  [500, "model 'm-1' not found in memory, could not load it", false],
  [503, 'The model m-1 is no longer available until it has been loaded.', false],
])('HTTP %i "%s" rules the model out: %s', (status, body, gone) => {
  const message = describeProviderError('OPENAI', { status, body });
  expect(saysModelIsGone(message, 'm-1')).toBe(gone);
});
