import { randomBytes } from 'node:crypto';

import { IPC_EVENTS } from '#shared/channels';
import type { WebhookDelivery, WebhookRequest } from '#shared/records/webhook';

import { decryptSecret, encryptSecret } from '../../core/crypto';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { now, safeParse } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';

/** A delivery that failed, kept so that it can be tried again. */
interface WebhookDeadLetter {
  readonly deliveryId: string;
  readonly triggerId: string;
  readonly request: WebhookRequest;
}

interface ReplayEntry {
  readonly fingerprint: string;
  readonly expiresAt: number;
}

type NewDelivery = Pick<WebhookDelivery, 'triggerId' | 'triggerName' | 'provider' | 'status'> &
  Partial<WebhookDelivery>;

const DELIVERIES_KEY = 'webhook.deliveries.v1';
const DEAD_LETTERS_KEY = 'webhook.deadLetters.v1';
const REPLAY_KEY = 'webhook.replay.v1';

export const MAX_DELIVERIES = 300;
const MAX_DEAD_LETTERS = 50;
const MAX_REPLAY_FINGERPRINTS = 1000;
/** How long a fingerprint is remembered at least. */
const REPLAY_TTL_MS = 600_000;
const MAX_REASON = 500;

/** What reading a delivery again takes. All other headers may hold secrets. */
const KEPT_HEADERS: ReadonlySet<string> = new Set([
  'content-type',
  'x-github-event',
  'x-github-delivery',
  'x-slack-request-timestamp',
  'x-signature-timestamp',
  'x-orvane-event-id',
]);

const log = createLogger('webhook');

/**
 * What is remembered of deliveries. Every operation reads, changes and writes without a pause, so
 * that of two equal requests only one is new.
 */
export const webhookDeliveryStore = {
  /** Newest first, of one trigger or of all. */
  list(triggerId?: string, limit = 100): WebhookDelivery[] {
    const own = readDeliveries().filter((entry) => !triggerId || entry.triggerId === triggerId);
    return own.slice(0, Math.min(Math.max(limit, 1), MAX_DELIVERIES));
  },

  record(delivery: NewDelivery): WebhookDelivery {
    const time = now();
    const entry: WebhookDelivery = {
      eventId: null,
      test: false,
      attempts: 1,
      taskId: null,
      taskName: null,
      ...delivery,
      id: randomBytes(10).toString('hex'),
      createdAt: time,
      updatedAt: time,
      reason: cleanReason(delivery.reason),
    };
    writeDeliveries([entry, ...readDeliveries()]);
    return entry;
  },

  /** Null when the delivery has left the log. */
  update(id: string, patch: Partial<WebhookDelivery>): WebhookDelivery | null {
    const entries = readDeliveries();
    const index = entries.findIndex((entry) => entry.id === id);
    const stored = entries[index];
    if (!stored) return null;
    const reason = patch.reason === undefined ? stored.reason : cleanReason(patch.reason);
    const entry = { ...stored, ...patch, reason, updatedAt: now() };
    writeDeliveries(entries.with(index, entry));
    return entry;
  },

  /** With what was kept for another attempt. Fingerprints stay: no request passes twice for it. */
  clearDeliveries(triggerId?: string): void {
    const isOther = (entry: { triggerId: string }) => !!triggerId && entry.triggerId !== triggerId;
    writeDeliveries(readDeliveries().filter(isOther));
    writeDeadLetters(readDeadLetters().filter(isOther));
  },

  saveDeadLetter(deliveryId: string, triggerId: string, request: WebhookRequest): void {
    const headers = Object.fromEntries(
      Object.entries(request.headers).filter(([name]) => KEPT_HEADERS.has(name.toLowerCase())),
    );
    const letter = { deliveryId, triggerId, request: { ...request, headers } };
    writeDeadLetters([letter, ...without(deliveryId)]);
  },

  deadLetter: (deliveryId: string): WebhookDeadLetter | undefined =>
    readDeadLetters().find((letter) => letter.deliveryId === deliveryId),

  removeDeadLetter: (deliveryId: string): void => writeDeadLetters(without(deliveryId)),

  /** False when the same was remembered before, and still is. */
  rememberFingerprint(
    fingerprint: string,
    { nowMs = Date.now(), minTtlMs = 0 }: { nowMs?: number; minTtlMs?: number } = {},
  ): boolean {
    const valid = readFingerprints().filter(({ expiresAt }) => expiresAt > nowMs);
    if (valid.some((entry) => entry.fingerprint === fingerprint)) return false;
    const expiresAt = nowMs + Math.max(REPLAY_TTL_MS, minTtlMs);
    const kept = [{ fingerprint, expiresAt }, ...valid].slice(0, MAX_REPLAY_FINGERPRINTS);
    settingsRepo.set(REPLAY_KEY, JSON.stringify(kept));
    return true;
  },

  forgetFingerprint(fingerprint: string): void {
    const others = readFingerprints().filter((entry) => entry.fingerprint !== fingerprint);
    settingsRepo.set(REPLAY_KEY, JSON.stringify(others));
  },
};

const readFingerprints = () => safeParse<ReplayEntry[]>(settingsRepo.get(REPLAY_KEY), []);

const readDeliveries = () => safeParse<WebhookDelivery[]>(settingsRepo.get(DELIVERIES_KEY), []);

function writeDeliveries(entries: readonly WebhookDelivery[]): void {
  if (entries.length === 0) settingsRepo.remove(DELIVERIES_KEY);
  else settingsRepo.set(DELIVERIES_KEY, JSON.stringify(entries.slice(0, MAX_DELIVERIES)));
  eventBus.publish(IPC_EVENTS.triggerActivity, undefined);
}

function readDeadLetters(): WebhookDeadLetter[] {
  const sealed = settingsRepo.get(DEAD_LETTERS_KEY);
  if (sealed === undefined) return [];
  try {
    return safeParse<WebhookDeadLetter[]>(decryptSecret(sealed), []);
  } catch (error) {
    log.warn('Deliveries that failed can no longer be read', { error });
    return [];
  }
}

function writeDeadLetters(letters: readonly WebhookDeadLetter[]): void {
  if (letters.length === 0) return settingsRepo.remove(DEAD_LETTERS_KEY);
  const kept = letters.slice(0, MAX_DEAD_LETTERS);
  settingsRepo.set(DEAD_LETTERS_KEY, encryptSecret(JSON.stringify(kept)));
}

const without = (deliveryId: string) =>
  readDeadLetters().filter((letter) => letter.deliveryId !== deliveryId);

const cleanReason = (reason: string | null | undefined): string | null =>
  reason?.replace(/[\r\n]+/g, ' ').slice(0, MAX_REASON) || null;
