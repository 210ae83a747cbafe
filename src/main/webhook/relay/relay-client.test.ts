import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { startCloudServer, type CloudServer } from '../../../../tests/peers/cloud/cloud-server';
import { accountIdentity } from '../../core/account';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { settingsRepo } from '../../database/repos/settings-repo';
import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import { relayBase } from './relay-address';
import { RelayClient, type RelayedRequest } from './relay-client';
import { relayPollDelayMs } from './relay-polling';
import { relayTimeLimit } from './relay-requests';

useTemporaryDatabase();

let cloud: CloudServer;
let client: RelayClient;
let received: [trigger: string, request: RelayedRequest][];

const newClient = () => {
  const made = new RelayClient(cloud.address);
  made.setIncomingHandler(async (...delivery) => void received.push(delivery));
  return made;
};
const calls = (name: string) => cloud.calls.filter((call) => call.name.includes(name)).length;
const ANSWERED = { lastError: '', connected: true };

beforeEach(async () => {
  cloud = await startCloudServer();
  received = [];
  client = newClient();
  const account = cloud.accounts.add('ada@example.org');
  const code = cloud.accounts.issue(account, 'M1');
  accountIdentity.set({ ...account, credential: { code, machineId: 'M1' } });
  webhookTriggerRepo.create({
    id: 'T1',
    name: 'Issues',
    provider: 'github',
    secret: 'token',
    workflowId: 'W1',
    enabled: true,
    promptTemplate: null,
  });
});
afterEach(() => {
  client.stop();
  cloud.stop();
  accountIdentity.set(undefined);
});

test('hands over once what was sent to the public address of a trigger', async () => {
  expect(await client.connect()).toMatchObject({ ...ANSWERED, publicBaseUrl: cloud.address });
  const url = client.relayUrlForTrigger('T1') ?? '';
  expect(await client.validateTriggerUrl(url)).toMatchObject({ ok: true });
  await fetch(url, { method: 'POST', body: '{ "a": 1 }', headers: { 'X-Signed': 'yes' } });

  await client.poll();
  await client.poll();
  expect(received).toHaveLength(1);
  const [trigger, request] = received[0] ?? [];
  expect(trigger).toBe('T1');
  expect(request).toMatchObject({ body: { a: 1 }, raw: '{ "a": 1 }' });
  expect(request?.headers['x-signed']).toBe('yes');
  expect(Date.parse(request?.receivedAt ?? '')).toBeGreaterThan(Date.now() - 60_000);
  expect(cloud.relay.events).toEqual([]);

  const { deviceId } = client.info();
  expect(await client.disconnect()).toMatchObject({ connected: false, polling: false, deviceId });
  expect(client.relayUrlForTrigger('T1')).toBeNull();
  expect(cloud.relay.devices.size).toBe(0);
  await expect(client.call('GET', '/x')).rejects.toThrow('The Orvane relay is not connected.');
});

test('does not run an event again that could not be acknowledged, also after a restart', async () => {
  await client.connect();
  cloud.relay.hold('T1');
  cloud.intercept = ({ name }) => (name.endsWith('/ack') ? 'break' : undefined);
  await client.poll();
  expect(client.info().lastError).toMatch(/^Could not reach the managed relay/);
  client.stop();

  cloud.intercept = undefined;
  client = newClient();
  await client.poll();
  expect(received).toHaveLength(1);
  expect(cloud.relay.events).toEqual([]);
});

test('handles the other events when one fails, and does what follows a poll', async () => {
  await client.connect();
  const afterPoll = vi.fn(async () => {});
  client.onAfterPoll(afterPoll);
  client.setIncomingHandler(async (trigger) => {
    // The relay is not to blame for what has a cause on this computer.
    const cause = Object.assign(new Error(), { code: 'ENOSPC' });
    if (trigger === 'bad') throw new Error('No task for this one.', { cause });
    received.push([trigger, { headers: {}, body: null, raw: '' }]);
  });
  cloud.relay.hold('bad');
  cloud.relay.hold('T1');
  await client.poll();
  expect(client.info().lastError).toBe('No task for this one.');
  expect(received).toHaveLength(1);
  expect(afterPoll).toHaveBeenCalledOnce();
  expect(cloud.relay.events).toMatchObject([{ localTriggerId: 'bad' }]);

  // It is not lost: the relay keeps it until it can be handled.
  client.setIncomingHandler(async (...delivery) => void received.push(delivery));
  await client.poll();
  expect(received.map(([trigger]) => trigger)).toEqual(['T1', 'bad']);
  expect(cloud.relay.events).toEqual([]);
});

test('goes on asking after a time in which nothing could be stored', async () => {
  await client.connect();
  cloud.relay.hold('T1');
  const write = vi.spyOn(settingsRepo, 'set').mockImplementation(() => {
    throw new Error('The disk is full.');
  });
  await client.poll();
  write.mockRestore();
  await client.poll();
  expect(received).toHaveLength(1);
  expect(cloud.relay.events).toEqual([]);
});

test('registers anew when the relay has forgotten this computer, but not after "Disconnect"', async () => {
  await client.connect();
  cloud.relay.forgetDevices();
  await client.poll();
  await client.poll();
  expect(client.info()).toMatchObject(ANSWERED);
  expect(calls('/devices/register')).toBe(2);

  // The poll that is still under way hears "invalid token" after the user has disconnected.
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  cloud.intercept = ({ name }) =>
    name.endsWith('/relay/events') ? held.then(() => undefined) : undefined;
  const poll = client.poll();
  await client.disconnect();
  release();
  await poll;
  expect(client.info()).toMatchObject({ connected: false, enabled: false });
  expect(calls('/devices/register')).toBe(2);
});

test('registers for support without connecting the relay, and again when that was forgotten', async () => {
  cloud.intercept = ({ name }) =>
    name.endsWith('/support/tickets') && cloud.relay.devices.size > 0
      ? { body: '{"success":true,"data":[1]}' }
      : undefined;
  const ask = () => client.supportCall('GET', '/api/v1/relay/support/tickets');
  expect(await Promise.all([ask(), ask()])).toEqual([[1], [1]]);
  expect(calls('/devices/register')).toBe(1);
  expect(client.info()).toMatchObject({ connected: false, polling: false });

  accountIdentity.set(undefined);
  await expect(ask()).rejects.toThrow('Sign in to Orvane to raise and track support tickets.');
  await expect(client.connect()).rejects.toThrow(/^Sign in to Orvane before connecting/);
});

test.each([
  [{ status: 403, body: '{"message":"Not yours."}' }, 'Not yours.'],
  [{ status: 500, body: 'oops' }, 'Relay request failed (500)'],
  [{ status: 302, headers: { location: 'http://127.0.0.1:1/' } }, 'Relay request failed (302)'],
  [{ body: 'Welcome to this hotel' }, 'Relay returned an unexpected response.'],
  [{ body: '{"success":false,"message":"Full."}' }, 'Full.'],
])('says why a request failed: %j', async (reply, message) => {
  await client.connect();
  cloud.intercept = () => reply;
  await expect(client.call('POST', '/api/v1/relay/approvals')).rejects.toThrow(message);
});

test('waits longer after each failure, and longer for a large body', () => {
  const delays = [1, 2, 3, 7, 99].map((failures) => relayPollDelayMs(failures, 0.5));
  expect(delays).toEqual([5000, 10_000, 20_000, 300_000, 300_000]);
  expect([relayPollDelayMs(1, 0), relayPollDelayMs(1, 1)]).toEqual([4000, 6000]);
  expect(relayTimeLimit(1000)).toBe(8000);
  expect(relayTimeLimit(60_000_000)).toBeGreaterThan(10 * 60_000);
});

test('speaks plain HTTP to this computer alone', () => {
  expect(relayBase('http://localhost:80/relay/?a=1#b')).toBe('http://localhost/relay');
  expect(() => relayBase('http://relay.example')).toThrow(/must use HTTPS/);
  expect(() => relayBase('relay')).toThrow('"relay" is not a valid relay endpoint URL.');
});
