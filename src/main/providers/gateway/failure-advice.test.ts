/*
 * Checks that raw failure texts, such as JSON bodies, HTML pages and socket errors, come out of
 * adviseOn as plain sentences for the user. Each row pairs a text with words that the advice must
 * contain.
 */
import { expect, it } from 'vitest';

import { providerAt } from '../../../../tests/peers/model-server/provider';
import { adviseOn } from './failure-advice';

const failed = (message: string, id = 'a') => ({
  provider: providerAt({ baseUrls: {} }, 'OPENAI_COMPATIBLE', { id, model: 'm1' }),
  kind: 'transient' as const,
  message,
});

it.each([
  ['OPENAI error 401: {"error":{"message":"bad key"}}', 'did not accept the key'],
  ['OPENAI error 403: <html>Blocked by ACME proxy</html>', 'turned the request away'],
  ['OPENAI error 429: {"code":"insufficient_quota"}', 'has no credit left'],
  [
    'OPENAI error 404: {"error":{"message":"model m1 not found"}}',
    'no longer has the chosen model',
  ],
  ['OPENAI error 429: {"error":{}} (retry-after: 30s)', 'takes no more requests'],
  ['OPENAI error 400: {"code":"context_length_exceeded"}', 'Ask for less'],
  ['Worker ai call "ai:chat" timed out after 180000ms', 'did not answer in time'],
  ['fetch failed: connect ECONNREFUSED 127.0.0.1:1 [127.0.0.1:1]', 'cannot be reached'],
  ['OPENAI error 500: {"error":{"message":"oops"}}', 'could not answer'],
  ['OPENAI has no verified model configured. Test it.', 'OpenAI has no verified model'],
])('says in words what "%s" means', (message, advice) => {
  // Two providers with different ids but the same name fail alike, so both yield the same
  // sentence.
  const said = adviseOn([failed(message), failed(message, 'b')]);
  expect(said).toContain(advice);
  // No braces or quotes may be left over from the provider's answer.
  expect(said).toMatch(/^OPENAI [^{}"]+\.$/i);
  // The name occurs once only if the two equal sentences were merged.
  expect(said.match(/OPENAI/gi)).toHaveLength(1);
});
