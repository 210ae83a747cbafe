/*
 * Checks how audit events are written as syslog messages and how these are delivered over TLS. The
 * format tests only look at the returned text, while each delivery test starts its own server on a
 * free local port. Trust in the local certificate is set up for one group only, so the last test
 * meets the same certificate without it.
 */
import type { AddressInfo } from 'node:net';
import { createServer, type TLSSocket } from 'node:tls';

import { describe, expect, onTestFinished, test } from 'vitest';

import { certificate } from '../../../tests/peers/localhost-certificate';
import { trustLocalServers } from '../../../tests/peers/trust-local-servers';
import { sendSyslogTls, toRfc5424 } from './syslog';

/**
 * The line breaks differ on purpose: the one in the action is replaced by a space, the one in the
 * new value survives as a JSON escape.
 */
const event = {
  id: 'AE1',
  timestamp: '2026-05-01T10:00:00.000Z',
  actor: 'ada@example.org',
  action: 'Task\r\nCreated',
  oldValue: null,
  newValue: 'a\nb',
  source: null,
};

test('a message is one line with the event as JSON', () => {
  const [head, json = ''] = toRfc5424(event).split(' AUDIT - ');
  expect(head).toMatch(/^<134>1 2026-05-01T10:00:00\.000Z \S+ orvane -$/);
  expect(json).toBe(JSON.stringify({ ...event, action: 'Task Created' }));
  // A timestamp that cannot be parsed is replaced by the current time.
  expect(toRfc5424({ ...event, timestamp: 'soon' })).toMatch(/^<134>1 \d{4}-.*Z /);
});

// The euro sign takes three bytes in UTF-8, so the three shifts move the cut through each position
// within a character. 30,000 of them make 90,000 bytes, well over the limit of 65,536.
test.each([0, 1, 2])('a long message is cut between two characters (%d)', (shift) => {
  const newValue = 'x'.repeat(shift) + '€'.repeat(30_000);
  const message = toRfc5424({ ...event, newValue });
  expect(message).toMatch(/€"truncated":true}$/);
  const bytes = Buffer.byteLength(message) - '"truncated":true}'.length;
  expect(bytes).toBeLessThanOrEqual(65_504);
  // At most two bytes of a split character are dropped, so 65,502 to 65,504 remain.
  expect(bytes).toBeGreaterThan(65_504 - 3);
});

async function listen(onConnection: (socket: TLSSocket) => void): Promise<number> {
  const server = createServer({ cert: certificate, key: certificate }, onConnection);
  onTestFinished(() => void server.close());
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
}

describe('a collector that is trusted', () => {
  trustLocalServers();

  test('is named by its name, but never by an IP address', async () => {
    const names: unknown[] = [];
    // Without resume the data would stay unread and the connection would not come to its end. The
    // name is false when the client sent none.
    const port = await listen((socket) => names.push(socket.resume().servername));
    await sendSyslogTls('Localhost.', port, ['a']);
    await sendSyslogTls('127.0.0.1', port, ['a']);
    expect(names).toEqual(['localhost', false]);
  });

  test('fails the delivery when it ends the connection too early', async () => {
    const port = await listen((socket) => socket.destroy());
    // Ten million bytes are too many to be handed over before the server drops the connection.
    await expect(sendSyslogTls('localhost', port, ['a'.repeat(1e7)])).rejects.toThrow();
  });
});

test('a collector whose certificate does not verify gets nothing', async () => {
  const port = await listen(() => expect.unreachable());
  await expect(sendSyslogTls('localhost', port, ['a'])).rejects.toThrow('self-signed certificate');
});
