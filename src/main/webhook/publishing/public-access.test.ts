/*
 * Tests how triggers become reachable from outside and how GitHub and Telegram are told of the
 * address. The network, the tunnel and the relay are replaced by spies that read the variables
 * below, so a test steers them by assigning `tunnel`, `opensAt`, `isRelayOn` or `answers`.
 * Settings, triggers and credentials go through the real modules, which is why a test can check
 * what survives a stop, a refusal or a disconnect.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import * as outbound from '#node/network/outbound-fetch';
import type { TunnelStatus, WebhookProvider } from '#shared/records/webhook';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import { webhookRelayClient } from '../relay/relay-client';
import { signatureSettings } from '../signatures/signature-settings';
import { triggerCredentials } from '../trigger-credentials';
import { publicTunnel } from '../tunnel/public-tunnel';
import { assertDeliveryActive, publicAccess } from './public-access';
import { publishSettings } from './publish-settings';
import { diagnoseTrigger, disconnectTrigger, registerTrigger } from './registrations';
import { publishMode, withUrl } from './trigger-urls';

useTemporaryDatabase();

const OFF: TunnelStatus = { status: 'off', url: null, error: null, reclaiming: false };
const BOT = `123456:${'x'.repeat(20)}`;
const GITHUB = { token: 'ghp', repo: 'ada/engine' };

/** What the services were asked, and what they answer in this order; then "yes". */
let asked: [request: string, body: Record<string, unknown>][];
/**
 * Each request takes one entry off the front, so the order must match the order of the calls,
 * including those that `startTunnel` causes.
 */
let answers: [status: number, body: object][];
let tunnel: TunnelStatus;
/**
 * With null, `start` leaves the tunnel at "starting" with an error, as when there is no network.
 */
let opensAt: string | null;
let isRelayOn: boolean;

beforeEach(() => {
  [asked, answers, tunnel, opensAt, isRelayOn] = [[], [], OFF, 'https://a.tunnel.example', false];
  vi.spyOn(outbound, 'orvaneFetch').mockImplementation(async (url, init) => {
    const { pathname } = new URL(url);
    // Only the path is noted, not the host. A GET sends a null body, which `??` turns into "{}" so
    // that it parses to an empty object.
    asked.push([`${init?.method ?? 'GET'} ${pathname}`, JSON.parse(String(init?.body ?? '{}'))]);
    // The fallback suits Telegram and a GitHub PATCH, but creating a GitHub hook takes a 201.
    // Tests that expect a new hook therefore queue `[201, { id: 7 }]`.
    const [status, body] = answers.shift() ?? [200, { ok: true, result: { username: 'bot' } }];
    return Response.json(body, { status });
  });
  // A function rather than a fixed value, so that a later assignment to `tunnel` is seen.
  vi.spyOn(publicTunnel, 'status').mockImplementation(() => tunnel);
  vi.spyOn(publicTunnel, 'stop').mockImplementation(() => (tunnel = OFF));
  vi.spyOn(publicTunnel, 'cancelReconnect').mockImplementation(() => tunnel);
  vi.spyOn(publicTunnel, 'start').mockImplementation(async () => {
    tunnel = opensAt
      ? { ...OFF, status: 'on', url: opensAt }
      : { ...OFF, status: 'starting', error: 'No network.' };
    return tunnel;
  });
  vi.spyOn(webhookRelayClient, 'isConnected').mockImplementation(() => isRelayOn);
});
afterEach(() => vi.restoreAllMocks());

/**
 * The provider doubles as the id, so `registerTrigger('github', …)` names the trigger itself. It
 * also means one trigger for each provider in a test.
 */
const newTrigger = (provider: WebhookProvider) =>
  webhookTriggerRepo.create({
    id: provider,
    name: provider,
    provider,
    secret: 'token',
    workflowId: 'W1',
    enabled: true,
    promptTemplate: null,
  });
const urls = () => webhookTriggerRepo.list().map((trigger) => withUrl(trigger).url);

test('publishes the triggers by the tunnel, and keeps their addresses while it is away', async () => {
  newTrigger('generic');
  expect(urls()).toEqual(['http://127.0.0.1:4280/hooks/token']);
  expect(assertDeliveryActive).toThrow(/^Activate Orvane Managed Relay/);
  expect(await publicAccess.startTunnel()).toMatchObject({ mode: 'tunnel', baseUrl: opensAt });
  expect(publishSettings.stableSubdomain()).toBe('a');
  assertDeliveryActive();
  // The tunnel has no address of its own at this point, so the one expected next can only come
  // from what was remembered.
  tunnel = { ...OFF, status: 'starting' };
  expect(urls()).toEqual(['https://a.tunnel.example/hooks/token']);
  expect(publicAccess.stopTunnel()).toMatchObject({ mode: 'local', tunnel: OFF });
  expect(urls()).toEqual(['http://127.0.0.1:4280/hooks/token']);
});

test('leaves everything as it was when no tunnel opens', async () => {
  isRelayOn = true;
  publicAccess.markRelayConnected();
  opensAt = null;
  expect(await publicAccess.startTunnel()).toMatchObject({
    mode: 'relay',
    tunnel: { error: 'No network.' },
  });
  // A start that failed must also be called off, and the setting below must stay off, or the relay
  // would no longer be the way in use.
  expect(publicTunnel.cancelReconnect).toHaveBeenCalledOnce();
  expect(publishSettings.tunnelEnabled()).toBe(false);
});

test('goes by the way that was chosen last, as long as it is there', async () => {
  isRelayOn = true;
  await publicAccess.startTunnel();
  expect(publishMode()).toBe('tunnel');
  publicAccess.markRelayConnected();
  // The spy on `stop` is what sets the tunnel back to off here, so this also shows that connecting
  // the relay closes the tunnel.
  expect([publishMode(), tunnel.status]).toEqual(['relay', 'off']);
  isRelayOn = false;
  publicAccess.markRelayDisconnected();
  // Losing the relay does not bring back the tunnel that was chosen before it.
  expect(publishMode()).toBe('local');
});

test('forgets at the start a tunnel that has never been open', async () => {
  // Both settings are written by hand without a start, so no address was ever stored for the
  // tunnel.
  publishSettings.enableTunnel(true);
  publishSettings.chooseMode('tunnel');
  await publicAccess.onBoot();
  expect(publicTunnel.start).not.toHaveBeenCalled();
  expect([publishSettings.tunnelEnabled(), publishSettings.chosenMode()]).toEqual([false, '']);
});

test('moves its hook in a repository to every new address, also after "Disconnect"', async () => {
  newTrigger('github');
  expect(await registerTrigger('github', GITHUB)).toMatchObject({
    ok: false,
    message: expect.stringMatching(/^Make the endpoint public first/),
  });
  // The refusal has to come before GitHub is asked anything.
  expect(asked).toEqual([]);

  await publicAccess.startTunnel();
  answers = [[201, { id: 7 }]];
  expect(
    await registerTrigger('github', { ...GITHUB, repo: 'https://github.com/ada/engine.git' }),
  ).toMatchObject({ ok: true });
  const secret = signatureSettings.secret('github', 'github');
  expect(secret).toMatch(/^[\da-f]{64}$/);

  opensAt = 'https://b.tunnel.example';
  // Opening at a new address moves the hook without a call to `registerTrigger`: this is the first
  // of the two PATCH requests below.
  await publicAccess.startTunnel();
  await disconnectTrigger('github');
  expect(triggerCredentials('github')).toBeNull();
  // The credentials are gone but the hook id is not, so this sends a PATCH to hook 7 instead of
  // creating a second hook.
  await registerTrigger('github', GITHUB);
  const config = (host: string) => ({
    config: { url: `https://${host}.tunnel.example/hooks/token`, content_type: 'json', secret },
  });
  // Arrays must match in length, so this also proves that disconnecting sent GitHub nothing.
  expect(asked).toMatchObject([
    ['POST /repos/ada/engine/hooks', config('a')],
    ['PATCH /repos/ada/engine/hooks/7', config('b')],
    ['PATCH /repos/ada/engine/hooks/7', config('b')],
  ]);
});

test('takes over a hook that GitHub has already, and says what GitHub refuses', async () => {
  newTrigger('github');
  await publicAccess.startTunnel();
  const url = 'https://a.tunnel.example/hooks/token';
  // The POST gets the 422 and the GET gets the list. The PATCH that follows finds the queue empty
  // and takes the fallback 200.
  answers = [
    [422, { errors: [{ message: 'Hook already exists on this repository' }] }],
    [
      200,
      [
        { id: 3, config: { url: 'https://else' } },
        { id: 4, config: { url } },
      ],
    ],
  ];
  expect(await registerTrigger('github', GITHUB)).toMatchObject({ ok: true });
  // Hook 4 is chosen for its address, although hook 3 comes first in the list.
  expect(asked.at(-1)?.[0]).toBe('PATCH /repos/ada/engine/hooks/4');

  // One answer is enough because another repository starts with a POST. Were the known hook tried
  // first, it would use up the 401 and the message would differ.
  answers = [[401, { message: 'Bad credentials' }]];
  const other = { token: 'old', repo: 'ada/other' };
  expect(await registerTrigger('github', other)).toEqual({ ok: false, message: 'Bad credentials' });
  // The refused attempt has not replaced the stored token and repository.
  expect(triggerCredentials('github')).toMatchObject(GITHUB);
  for (const repo of ['engine', '../..', 'a/b/c', 'a/..']) {
    const { message } = await registerTrigger('github', { token: 'ghp', repo });
    expect(message, repo).toMatch(/^Enter the repository as owner\/repo/);
  }
});

test('keeps a connection that works when a new one is refused', async () => {
  newTrigger('github');
  isRelayOn = true;
  let url = '';
  vi.spyOn(webhookRelayClient, 'relayUrlForTrigger').mockImplementation(() => url);
  // The length of the previous address makes each one different: the first ends in /0, and as that
  // text has 23 characters, the next ends in /23.
  vi.spyOn(webhookRelayClient, 'registerTrigger').mockImplementation(
    async () => (url = `https://relay.example/${url.length}`),
  );
  const connect = (token: string) =>
    registerTrigger('github', { ...GITHUB, token }, { freshRelayUrl: true });
  answers = [[201, { id: 7 }]];
  await connect('ghp');
  // The mistyped token fails twice, at the update of hook 7 and at the creation of a new one. The
  // third request gets the fallback 200.
  answers = [
    [401, { message: 'Bad credentials' }],
    [401, { message: 'Bad credentials' }],
  ];
  expect(await connect('typo')).toEqual({ ok: false, message: 'Bad credentials' });
  // By now the relay address has been replaced, so keeping the old connection means pointing hook
  // 7 at the address in force.
  expect(asked.at(-1)).toMatchObject(['PATCH /repos/ada/engine/hooks/7', { config: { url } }]);
  expect(triggerCredentials('github')).toMatchObject(GITHUB);
});

test('connects a bot, and finds out whether its messages arrive', async () => {
  newTrigger('telegram');
  await publicAccess.startTunnel();
  expect((await registerTrigger('telegram', { token: '123456:short' })).message).toMatch(
    /^That doesn't look like a bot token/,
  );
  expect(asked).toEqual([]);
  expect(await registerTrigger('telegram', { token: BOT })).toEqual({
    ok: true,
    message:
      'Connected to @bot. Webhook registered — Telegram now posts updates to https://a.tunnel.example/hooks/token.',
  });
  expect(asked.at(-1)?.[1]).toMatchObject({
    secret_token: signatureSettings.secret('telegram', 'telegram'),
    drop_pending_updates: false,
  });

  answers = [[200, { ok: true, result: { url: 'https://x.example/y', pending_update_count: 2 } }]];
  // The address in the message is the one Telegram reports, not the one this trigger would have.
  expect(await diagnoseTrigger('telegram', { token: BOT })).toEqual({
    ok: true,
    message:
      'Webhook active at https://x.example/y (2 update(s) queued). Send your bot a message to trigger a task.',
  });
  expect(await disconnectTrigger('telegram')).toMatchObject({ autoReconnect: false });
  // The token is not passed to `disconnectTrigger`, so the path shows that the stored one was
  // used.
  expect(asked.at(-1)?.[0]).toBe(`POST /bot${BOT}/deleteWebhook`);
});
