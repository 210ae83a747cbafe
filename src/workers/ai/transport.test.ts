/*
 * Checks what happens between a chat and the network: redirects, large errors and broken text. A
 * test pushes the next answer to `server.script` just before the call that is to meet it, while
 * `other` plays the foreign origin and shows what reached it.
 */
import { afterAll, expect, it } from 'vitest';

import { startModelServer } from '../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../tests/peers/model-server/provider';
import { chat } from './chat';
import { testConnection } from './connection-test/test-connection';

const server = await startModelServer();
const other = await startModelServer();
afterAll(() => {
  server.stop();
  other.stop();
});

const question = [{ role: 'user', content: 'Hi' }] as const;
const provider = providerAt(server, 'ANTHROPIC', {
  apiKey: 'secret',
  apiKeyHeader: 'x-pass',
  extraHeaders: [{ key: 'X-Team', value: 'one' }],
});

it('follows a redirect without the key, and never to where a machine keeps its credentials', async () => {
  const redirectTo = `${other.baseUrls.ANTHROPIC}/messages`;
  server.script.push({ redirectTo });
  expect((await chat(provider, question)).text).toBe('You said: Hi');
  expect(other.calls).toHaveLength(1);
  expect(JSON.stringify(other.calls[0]?.headers)).not.toMatch(/secret|x-team/);

  server.script.push({ redirectTo: 'http://169.254.169.254/latest' });
  // The redirect must be refused before any connection, so nothing needs to listen there.
  await expect(chat(provider, question)).rejects.toThrow('may not target a link-local address');
  // It would become a request without the question.
  server.script.push({ redirectTo, status: 301 });
  // Fetch turns a POST into a GET on a 301, and `providerFetch` throws when the method differs.
  await expect(chat(provider, question)).rejects.toThrow(`has moved to ${redirectTo}.`);
  expect(other.calls).toHaveLength(1);

  const unsafe = { ...provider, baseUrl: 'http://169.254.169.254/v1' };
  // A connection test reports the same refusal as a result instead of throwing.
  expect(await testConnection(unsafe)).toMatchObject({
    ok: false,
    message: expect.stringContaining('may not target a link-local address'),
  });
});

it('reads no more of an error than tells what went wrong', async () => {
  const before = process.memoryUsage().rss;
  // The error is far larger than the allowed growth of 200 MB, so reading it whole would show in
  // the memory.
  server.script.push({ status: 500, errorBytes: 1_500_000_000 });
  await expect(chat(provider, question)).rejects.toThrow(/^ANTHROPIC error 500: x{300}$/);
  expect(process.memoryUsage().rss - before).toBeLessThan(200_000_000);
  expect(await server.calls.at(-1)?.ended).toBe('dropped');
});

it('sends no half emoji, which providers refuse', async () => {
  // The emoji takes two UTF-16 units. Cutting off the last leaves a lone surrogate, which must
  // arrive as U+FFFD.
  await chat(provider, [{ role: 'user', content: 'Hi 😀'.slice(0, -1) }]);
  expect(JSON.stringify(server.calls.at(-1)?.body)).toContain('"Hi \uFFFD"');
});
