/*
 * Feeds ProgramMessages small and oversized chunks and reads back what it cut at the line feeds,
 * then checks that the SDK's stdio transport has a `_readBuffer` property.
 */
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { expect, test } from 'vitest';

import { ProgramMessages } from './program-messages';

test('puts messages together, however their parts arrive', () => {
  const messages = new ProgramMessages<unknown>(JSON.parse);
  const text = Buffer.from('{"a":"é"}\r\nHello\n[1]\n[2');
  // Single bytes split the two-byte é, which survives because only whole lines are decoded.
  for (const byte of text) messages.append(Buffer.of(byte));
  expect(messages.readMessage()).toEqual({ a: 'é' });
  expect(() => messages.readMessage()).toThrow('JSON');
  expect(messages.readMessage()).toEqual([1]);
  expect(messages.readMessage()).toBeNull();
  messages.append(Buffer.from(']\n[3]\n'));
  expect([messages.readMessage(), messages.readMessage()]).toEqual([[2], [3]]);
});

test('refuses a message without end', () => {
  const messages = new ProgramMessages(String);
  const part = Buffer.alloc(1024 * 1024, 'x');
  for (let count = 0; count < 10; count++) messages.append(part);
  // Ten parts are exactly the limit and pass; the eleventh exceeds it.
  expect(() => messages.append(part)).toThrow('more than 10 MB');
});

test('takes a place that the transport of the protocol has', () => {
  expect(new StdioClientTransport({ command: 'any' })).toHaveProperty('_readBuffer');
});
