import { randomBytes } from 'node:crypto';

import { IPC_EVENTS } from '#shared/channels';
import type { WebhookDelivery, WebhookRequest } from '#shared/records/webhook';

import { decryptSecret, encryptSecret } from '../../core/crypto';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { now, safeParse, withTransaction } from '../../database/client';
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
/** Followed by the id of the delivery. Each is sealed by itself: together they may be many megabytes. */
const DEAD_LETTER_KEY = 'webhook.deadLetters.v2.';
/** Where earlier versions kept all of them as one text. */
const OLD_DEAD_LETTERS_KEY = 'webhook.deadLetters.v1';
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
    return cut(own, Math.min(Math.max(limit, 1), MAX_DELIVERIES));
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
    const entries = readDeliveries();
    const gone = entries.filter((entry) => !triggerId || entry.triggerId === triggerId);
    for (const { id } of gone) webhookDeliveryStore.removeDeadLetter(id);
    writeDeliveries(entries.filter((entry) => !gone.includes(entry)));
  },

  saveDeadLetter(deliveryId: string, triggerId: string, request: WebhookRequest): void {
    const headers = Object.fromEntries(
      Object.entries(request.headers).filter(([name]) => KEPT_HEADERS.has(name.toLowerCase())),
    );
    storeDeadLetter({ deliveryId, triggerId, request: { ...request, headers } });
    for (const id of deadLetterIds().slice(0, -MAX_DEAD_LETTERS)) {
      webhookDeliveryStore.removeDeadLetter(id);
    }
  },

  deadLetter(deliveryId: string): WebhookDeadLetter | undefined {
    takeOverOldLetters();
    const sealed = settingsRepo.get(DEAD_LETTER_KEY + deliveryId);
    return sealed === undefined ? undefined : unseal<WebhookDeadLetter>(sealed);
  },

  removeDeadLetter: (deliveryId: string): void => {
    takeOverOldLetters();
    settingsRepo.remove(DEAD_LETTER_KEY + deliveryId);
  },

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
  else settingsRepo.set(DELIVERIES_KEY, JSON.stringify(cut(entries, MAX_DELIVERIES)));
  eventBus.publish(IPC_EVENTS.triggerActivity, undefined);
}

/** The newest entries. Those that can be tried again stay before all others. */
function cut(entries: readonly WebhookDelivery[], most: number): WebhookDelivery[] {
  if (entries.length <= most) return [...entries];
  const kept = new Set(deadLetterIds());
  const others = entries.filter(({ id }) => !kept.has(id));
  const room = Math.max(0, most - (entries.length - others.length));
  const shown = new Set(others.slice(0, room));
  return entries.filter((entry) => kept.has(entry.id) || shown.has(entry)).slice(0, most);
}

/** Of the deliveries that can be tried again, the oldest first. */
function deadLetterIds(): string[] {
  takeOverOldLetters();
  return settingsRepo
    .keysStartingWith(DEAD_LETTER_KEY)
    .map((key) => key.slice(DEAD_LETTER_KEY.length));
}

const storeDeadLetter = (letter: WebhookDeadLetter): void =>
  settingsRepo.set(DEAD_LETTER_KEY + letter.deliveryId, encryptSecret(JSON.stringify(letter)));

function takeOverOldLetters(): void {
  const sealed = settingsRepo.get(OLD_DEAD_LETTERS_KEY);
  if (sealed === undefined) return;
  const letters = unseal<WebhookDeadLetter[]>(sealed) ?? [];
  const known = new Set(readDeliveries().map(({ id }) => id));
  withTransaction(() => {
    // The newest came first. Of those that left the log, nobody knows any more.
    letters
      .filter(({ deliveryId }) => known.has(deliveryId))
      .toReversed()
      .forEach(storeDeadLetter);
    settingsRepo.remove(OLD_DEAD_LETTERS_KEY);
  });
}

function unseal<Content>(sealed: string): Content | undefined {
  try {
    return safeParse<Content | undefined>(decryptSecret(sealed), undefined);
  } catch (error) {
    log.warn('Deliveries that failed can no longer be read', { error });
    return undefined;
  }
}

const cleanReason = (reason: string | null | undefined): string | null =>
  reason?.replace(/[\r\n]+/g, ' ').slice(0, MAX_REASON) || null;
