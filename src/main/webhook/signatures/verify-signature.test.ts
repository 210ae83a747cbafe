/*
 * Signs deliveries with Node's own crypto and checks which of them verifyWebhookSignature accepts.
 * The check helper supplies a shared secret, a tolerance of 300 seconds and a fixed clock, so a
 * test states just what differs. GENUINE holds correct deliveries, which the first test damages or
 * lets grow old. The other tests cover the fingerprint, by which a repeated delivery is
 * recognised, and triggers that have no configuration.
 */
import { createHmac, generateKeyPairSync, sign } from 'node:crypto';

import { expect, it } from 'vitest';

import type { WebhookProvider } from '#shared/records/webhook';
import type { SignatureMode } from '#shared/triggers/signature-modes';

import { verifyWebhookSignature, type WebhookSecurityConfig } from './verify-signature';

const SECRET = 'a secret of both sides';
const NOW = 1_800_000_000;
const TIME = String(NOW);
/**
 * Parsing this JSON and writing it again would turn 1.0 into 1, so the signatures hold only over
 * the text as it arrived.
 */
const raw = '{"text":"ä","n":1.0}';
const hmac = (text: string, encoding: 'hex' | 'base64' = 'hex') =>
  createHmac('sha256', SECRET).update(text).digest(encoding);

const { publicKey, privateKey } = generateKeyPairSync('ed25519');
/**
 * The DER form of an Ed25519 public key has 12 bytes of fixed header before the 32 bytes of the
 * key. Cutting them off leaves the 64 hex digits that the verifier takes as the secret.
 */
const discordKey = publicKey.export({ format: 'der', type: 'spki' }).subarray(12).toString('hex');
const discordSignature = sign(null, Buffer.from(TIME + raw), privateKey).toString('hex');

const connector = { headerName: 'X-Shop-Sign', timestampHeader: 'X-Shop-Time' };

const check = (
  provider: WebhookProvider,
  mode: SignatureMode,
  headers: Record<string, string>,
  settings: Partial<WebhookSecurityConfig> = {},
  seconds = NOW,
) => {
  // Settings come last so that a delivery can replace the secret, as the Discord one does with its
  // public key.
  const config = { mode, secret: SECRET, toleranceSeconds: 300, ...settings };
  return verifyWebhookSignature(provider, { headers, body: null, raw }, config, seconds * 1000);
};

const SHOP = { headerName: 'X-Shop-Sign' };

/** A correct delivery of each mode. */
const GENUINE: Parameters<typeof check>[] = [
  ['github', 'github-sha256', { 'x-hub-signature-256': `sha256=${hmac(raw)}` }],
  [
    'slack',
    'slack-v0',
    {
      'x-slack-signature': `v0=${hmac(`v0:${TIME}:${raw}`)}`,
      'x-slack-request-timestamp': TIME,
    },
  ],
  ['telegram', 'telegram-token', { 'x-telegram-bot-api-secret-token': SECRET }],
  [
    'discord',
    'discord-ed25519',
    { 'x-signature-ed25519': discordSignature, 'x-signature-timestamp': TIME },
    { secret: discordKey },
  ],
  [
    'generic',
    'generic-sha256',
    { 'x-orvane-signature': `sha256=${hmac(`${TIME}.${raw}`)}`, 'x-orvane-timestamp': TIME },
  ],
  [
    'generic',
    'connector-hmac-sha256',
    { 'x-shop-sign': `s=${hmac(`${TIME}.${raw}`, 'base64')}`, 'x-shop-time': TIME },
    { ...connector, signaturePrefix: 's=', encoding: 'base64' },
  ],
  ['generic', 'connector-hmac-sha256', { 'x-shop-sign': hmac(raw) }, SHOP],
];

it.each(GENUINE)('lets in what %s signed by %s, and nothing else', (...delivery) => {
  const [provider, mode, headers, settings] = delivery;
  const genuine = check(...delivery);
  expect(genuine).toMatchObject({ ok: true, fingerprint: expect.stringMatching(/^[\da-f]{64}$/) });
  for (const name of Object.keys(headers)) {
    // The extra character makes a signature or token too long, and turns the time 1800000000 into
    // 18000000000, far outside the window. An empty time counts as 0 and is refused as well.
    const changed = { ...headers, [name]: `${headers[name]}0` };
    expect(check(provider, mode, changed, settings).ok, name).toBe(false);
    expect(check(provider, mode, { ...headers, [name]: '' }, settings).ok, name).toBe(false);
  }
  const isTimed = Object.values(headers).includes(TIME);
  // The limit is inclusive: 300 seconds pass and 301 do not. Modes without a signed time have no
  // age to check, so they pass at both.
  expect(check(provider, mode, headers, settings, NOW + 300).ok).toBe(true);
  const late = check(provider, mode, headers, settings, NOW + 301);
  expect(late.ok).toBe(!isTimed);
  // Whoever kept it for that long may show it to the user.
  if (!late.ok)
    expect({ fingerprint: late.lateFingerprint }).toMatchObject(
      genuine.ok ? { fingerprint: genuine.fingerprint } : {},
    );
});

it('knows a delivery again whose unsigned parts were changed', () => {
  // Taken by position, so the Discord delivery has to stay fourth in GENUINE.
  const [, , , discord] = GENUINE;
  const [provider, mode, headers, settings] = discord!;
  const inCapitals = {
    ...headers,
    'x-signature-ed25519': discordSignature.toUpperCase(),
    'x-orvane-event-id': 'another',
  };
  // The fingerprint is made of mode, time and raw text, so neither the capitals nor the new id
  // changes it.
  expect(check(provider, mode, inCapitals, settings)).toMatchObject({
    ...check(provider, mode, headers, settings),
    eventId: 'another',
  });
});

it('tells a new message from a repeated one, by what the service gives it', () => {
  const fingerprint = (...delivery: Parameters<typeof check>) => {
    const verdict = check(...delivery);
    return verdict.ok ? verdict : undefined;
  };
  const signed = { 'x-shop-sign': hmac(raw) };
  // SHOP names no time header, so the event id is what tells two equal texts apart.
  const doorbell = (headers: object) =>
    fingerprint('generic', 'connector-hmac-sha256', { ...signed, ...headers }, SHOP);
  const first = doorbell({ 'x-orvane-event-id': '1' });
  expect(first?.isUnclear).toBeUndefined();
  expect(doorbell({ 'x-orvane-event-id': '2' })?.fingerprint).not.toBe(first?.fingerprint);
  expect(doorbell({ 'x-orvane-event-id': '1' })?.fingerprint).toBe(first?.fingerprint);
  expect(doorbell({})).toMatchObject({ isUnclear: true });

  // Slack repeats an event with a new time.
  const slack = (time: string) =>
    fingerprint('slack', 'slack-v0', {
      'x-slack-signature': `v0=${hmac(`v0:${time}:${raw}`)}`,
      'x-slack-request-timestamp': time,
    });
  // Both times are within the window and give different signatures, but the Slack scheme keeps the
  // time out of the fingerprint.
  expect(slack(TIME)?.fingerprint).toBe(slack(String(NOW + 60))?.fingerprint);
});

it('refuses everything until a secret is set, unless the address alone is enough', () => {
  const request = { headers: {}, body: { update_id: 7 }, raw };
  // Without a configuration the provider's first mode applies. For generic that is the one that
  // needs no signature, while telegram is refused but still reports its update_id as text.
  expect(verifyWebhookSignature('generic', request, null)).toMatchObject({ ok: true });
  expect(verifyWebhookSignature('telegram', request, null)).toEqual({
    ok: false,
    eventId: '7',
    reason: 'Webhook signature verification is not configured.',
  });
});
