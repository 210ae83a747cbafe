/*
 * Feeds made-up errors to `describeNetworkFailure` and `errorChain`, and checks which code or text
 * comes out.
 */
import { expect, test } from 'vitest';

import { describeNetworkFailure, errorChain } from './network-failure';

/**
 * Builds from the last message to the first, so `caused('a', 'b')` is error a with b as its cause.
 */
const caused = (...messages: string[]): Error =>
  messages.reduceRight<Error | undefined>(
    (cause, message) => new Error(message, { cause }),
    undefined,
  ) ?? new Error();

// The proxy row also contains "aborted", a mark of the time-outs, and relies on the proxy being
// looked for first. In the row of six messages ENOTFOUND lies one deeper than the five links that
// are read.
test.each([
  ['timeout', new DOMException('The operation timed out', 'TimeoutError')],
  ['proxy', caused('fetch failed', 'Request aborted', 'Proxy response (407) !== 200')],
  ['certificate', Object.assign(new Error(), { code: 'UNABLE_TO_GET_ISSUER_CERT_LOCALLY' })],
  ['dns', caused('fetch failed', 'connect', 'getaddrinfo ENOTFOUND nowhere.test')],
  ['refused', caused('fetch failed', 'connect econnrefused 127.0.0.1:1')],
  ['redirect', caused('fetch failed', 'unexpected redirect')],
  ['unknown', caused('1', '2', '3', '4', '5', 'ENOTFOUND')],
  ['unknown', undefined],
])('%s: %s', (code, error) => {
  expect(describeNetworkFailure(error).code).toBe(code);
});

// The outer error has no code, and the empty piece is dropped.
test('the chain names each error with its code', () => {
  const cause = Object.assign(new Error('closed'), { code: 'ECONNRESET' });
  expect(errorChain(new TypeError('fetch failed', { cause }))).toBe(
    'TypeError | fetch failed | Error | closed | ECONNRESET',
  );
});
