import type { WebhookRequest, WebhookTrigger } from '#shared/records/webhook';

import { createLogger } from '../../core/logger';
import { signatureSettings } from '../signatures/signature-settings';
import { verifyWebhookSignature, type Verification } from '../signatures/verify-signature';
import { webhookDeliveryStore } from './webhook-delivery-store';

/** How a delivery came that the relay held while this computer was away. */
export interface RelayedDelivery {
  /** When the relay took it, as an ISO time. Older relays do not say. */
  readonly receivedAt?: string | undefined;
}

export interface SenderCheck {
  readonly eventId: string | null;
  /** What is remembered of the delivery from now on, so that it passes no second time. */
  readonly fingerprint?: string | undefined;
  readonly refusal?: {
    readonly reason: string;
    readonly statusCode: 401 | 409;
    /** It is genuine, so the user may still want it. */
    readonly isWorthKeeping?: boolean | undefined;
  };
}

const log = createLogger('webhook');

const UNCLEAR =
  'The same message came twice within minutes, without a time or an id that would tell whether it is a new one. Retry it if it should start a task too.';

/**
 * Whether a delivery comes from the trigger's service, and comes for the first time. It waits for
 * nothing on the way, so that of two equal deliveries only one passes.
 */
export function checkSender(
  trigger: WebhookTrigger,
  request: WebhookRequest,
  relayed?: RelayedDelivery,
): SenderCheck {
  const arrived = Date.parse(relayed?.receivedAt ?? '');
  const { verification, toleranceSeconds } = verify(trigger, request, arrived || Date.now());
  const { eventId } = verification;
  const { fingerprint: content, reason, isLate } = verdictOf(verification);
  // A relay that does not say when it took a delivery leaves open whether it was in time.
  const isWorthKeeping = isLate && relayed !== undefined && !arrived;
  if (reason !== undefined && !isWorthKeeping) {
    return { eventId, refusal: { reason, statusCode: 401 } };
  }
  const fingerprint = content ? `${trigger.id}:${content}` : undefined;
  const isNew =
    !fingerprint ||
    webhookDeliveryStore.rememberFingerprint(fingerprint, { minTtlMs: toleranceSeconds * 1000 });
  if (!isNew) {
    const isUnclear = verification.ok && verification.isUnclear;
    const again = isUnclear ? UNCLEAR : 'Duplicate webhook delivery rejected.';
    return { eventId, refusal: { reason: again, statusCode: 409, isWorthKeeping: isUnclear } };
  }
  if (!isWorthKeeping) return { eventId, fingerprint };
  const late =
    'This delivery waited at the relay while Orvane was not running. Retry it if it should still start a task.';
  return { eventId, fingerprint, refusal: { reason: late, statusCode: 401, isWorthKeeping } };
}

function verify({ id, provider }: WebhookTrigger, request: WebhookRequest, nowMs: number) {
  try {
    const settings = signatureSettings.read(id, provider);
    return {
      verification: verifyWebhookSignature(provider, request, settings, nowMs),
      toleranceSeconds: settings?.toleranceSeconds ?? 0,
    };
  } catch (error) {
    log.warn('The signature settings of a trigger cannot be used', { triggerId: id, error });
    const reason = 'Webhook signature configuration is invalid.';
    return { verification: { ok: false, eventId: null, reason } as const, toleranceSeconds: 0 };
  }
}

function verdictOf(verification: Verification) {
  if (verification.ok) return { fingerprint: verification.fingerprint, isLate: false };
  const { lateFingerprint, reason } = verification;
  return { fingerprint: lateFingerprint, reason, isLate: lateFingerprint !== undefined };
}
