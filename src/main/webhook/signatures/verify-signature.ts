import { createHmac, createPublicKey, type KeyObject, timingSafeEqual, verify } from 'node:crypto';

import type { WebhookProvider, WebhookRequest } from '#shared/records/webhook';
import {
  connectorScheme,
  SIGNATURE_MODES,
  SIGNATURE_TOLERANCE,
  type ConnectorSignature,
  type SignatureMode,
  type SignatureScheme,
} from '#shared/triggers/signature-modes';
import { WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';
import { recordOf } from '#shared/workflow/json-value';

import { sha256 } from '../../core/crypto';

/** How a trigger checks who sent a delivery. */
export interface WebhookSecurityConfig extends Partial<ConnectorSignature> {
  readonly mode: SignatureMode;
  /** What both sides sign with, or the public key of the service. Empty when nothing is signed. */
  readonly secret: string;
  readonly toleranceSeconds: number;
}

export type Verification = {
  /** The service's own id of the event. */
  readonly eventId: string | null;
} & (
  | {
      readonly ok: true;
      /** The same for the same delivery, however often it comes. Null when nothing is signed. */
      readonly fingerprint: string | null;
      /** With neither a time nor an id, a new message of the same words looks like a repeated one. */
      readonly isUnclear?: true;
    }
  | {
      readonly ok: false;
      readonly reason: string;
      /** The right fingerprint of a delivery that is correctly signed, only too long ago. */
      readonly lateFingerprint?: string;
    }
);

/** Whether a delivery comes from the service that it claims to come from. */
export function verifyWebhookSignature(
  provider: WebhookProvider,
  request: WebhookRequest,
  config: WebhookSecurityConfig | null,
  nowMs = Date.now(),
): Verification {
  const mode = config?.mode ?? WEBHOOK_SERVICES[provider].modes[0];
  const eventId = webhookEventId(provider, request);
  if (mode === 'url-token') return { ok: true, eventId, fingerprint: null };
  const refuse = (reason: string): Verification => ({ ok: false, eventId, reason });
  if (!config?.secret) return refuse('Webhook signature verification is not configured.');
  const scheme = schemeOf(config);
  if (!scheme) return refuse('Connector signature header is not configured.');

  const { headers, raw } = request;
  const { timestampHeader } = scheme;
  const timestamp = timestampHeader ? (headers[timestampHeader] ?? '') : '';
  const supplied = headers[scheme.header] ?? '';
  const isAuthentic = PROOFS[scheme.proof](supplied, scheme, config.secret, {
    signed: scheme.signed(raw, timestamp),
  });
  // A signed time tells messages apart. An id can be changed on the way, and counts only without one.
  const difference = timestampHeader ? (scheme.repeatsWithNewTime ? '' : timestamp) : eventId;
  const fingerprint = sha256([mode, difference ?? '', raw].join('\0'));
  if (timestampHeader && !freshTimestamp(timestamp, config.toleranceSeconds, nowMs)) {
    return {
      ...refuse('Webhook timestamp is missing or outside the allowed window.'),
      ...(isAuthentic && { lateFingerprint: fingerprint }),
    };
  }
  if (!isAuthentic) return refuse('Webhook signature is missing or invalid.');
  return { ok: true, eventId, fingerprint, ...(difference === null && { isUnclear: true }) };
}

function schemeOf({ mode, headerName, ...settings }: WebhookSecurityConfig) {
  if (mode !== 'connector-hmac-sha256') return SIGNATURE_MODES[mode].scheme;
  return headerName ? connectorScheme({ headerName, ...settings }) : null;
}

type Proof = (
  supplied: string,
  scheme: SignatureScheme,
  secret: string,
  content: { readonly signed: string },
) => boolean;

const PROOFS: Readonly<Record<SignatureScheme['proof'], Proof>> = {
  token: (supplied, _scheme, secret) => constantTimeEqual(supplied, secret),
  hmac: (supplied, { prefix = '', encoding = 'hex' }, secret, { signed }) =>
    constantTimeEqual(
      supplied,
      prefix + createHmac('sha256', secret).update(signed).digest(encoding),
    ),
  ed25519: (supplied, _scheme, secret, { signed }) => {
    const key = discordPublicKey(secret);
    if (!/^[\da-f]{128}$/i.test(supplied)) return false;
    return verify(null, Buffer.from(signed), key, Buffer.from(supplied, 'hex'));
  },
};

/** What stands before the bytes of such a key in its standard form. */
const ED25519_KEY_PREFIX = Buffer.from('302a300506032b6570032100', 'hex');

function discordPublicKey(hex: string): KeyObject {
  if (!SIGNATURE_MODES['discord-ed25519'].secret.pattern.test(hex)) {
    throw new Error('Discord public key must be 64 hexadecimal characters.');
  }
  const key = Buffer.concat([ED25519_KEY_PREFIX, Buffer.from(hex, 'hex')]);
  return createPublicKey({ key, format: 'der', type: 'spki' });
}

function constantTimeEqual(left: string, right: string): boolean {
  const [one, other] = [Buffer.from(left), Buffer.from(right)];
  return one.length === other.length && timingSafeEqual(one, other);
}

/** Whether a time in seconds is near enough to now. */
function freshTimestamp(value: string, toleranceSeconds: number, nowMs: number): boolean {
  const tolerance = Math.max(
    toleranceSeconds || SIGNATURE_TOLERANCE.usual,
    SIGNATURE_TOLERANCE.least,
  );
  const distance = Math.abs(Number(value) - Math.floor(nowMs / 1000));
  return distance <= tolerance;
}

const MAX_EVENT_ID = 200;

function webhookEventId(
  provider: WebhookProvider,
  { headers, body }: WebhookRequest,
): string | null {
  const fromHeader = headers[WEBHOOK_SERVICES[provider].eventIdHeader];
  if (fromHeader) return fromHeader.slice(0, MAX_EVENT_ID);
  const updateId = provider === 'telegram' ? recordOf(body)['update_id'] : undefined;
  const isId = typeof updateId === 'number' || typeof updateId === 'string';
  return isId ? String(updateId) : null;
}
