import type {
  IncomingWebhookResult,
  WebhookDelivery,
  WebhookRequest,
  WebhookTrigger,
} from '#shared/records/webhook';
import { extractTelegramMessage } from '#shared/triggers/services/telegram-message';
import { WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';
import { recordOf } from '#shared/workflow/json-value';

import { createLogger } from '../../core/logger';
import { withTransaction } from '../../database/client';
import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import { admittedChats } from '../telegram/admitted-chats';
import { checkSender, type RelayedDelivery, type SenderCheck } from './check-sender';
import { startTask } from './start-task';
import { MAX_DELIVERIES, webhookDeliveryStore } from './webhook-delivery-store';

interface IncomingOptions {
  /** The user tries the trigger out. Who sent it is not checked, and nothing is kept of a failure. */
  readonly test?: boolean;
  /** The user tries a delivery again that was checked when it came. */
  readonly retried?: WebhookDelivery;
  readonly relayed?: RelayedDelivery;
}

const log = createLogger('webhook');

/** The kept deliveries that are at work: a retry beside that would start a second task. */
const atWork = new Set<string>();

/** What becomes of a delivery, from the end of its address to a queued task. */
export async function handleIncoming(
  token: string,
  request: WebhookRequest,
  options: IncomingOptions = {},
): Promise<IncomingWebhookResult> {
  const trigger = webhookTriggerRepo.getBySecret(token);
  if (!trigger) return refused('Unknown webhook.', 404);
  if (!trigger.enabled) return refused('This trigger is disabled.', 403);
  const { test = false, retried, relayed } = options;
  if (test || retried) {
    if (retried && atWork.has(retried.id)) {
      return { ok: false, created: false, reason: 'Orvane is at work on this delivery already.' };
    }
    if (retried) admitChatOf(trigger, request);
    const result = await startTaskOf(retried, trigger, request);
    const attempts = (retried?.attempts ?? 0) + 1;
    record(trigger, request, { ...outcomeOf(result), test, attempts }, retried);
    return result;
  }

  const check = checkSender(trigger, request, relayed);
  try {
    return await takeIn(trigger, request, check);
  } catch (error) {
    // Nothing came of it, so that whoever sends it again is heard.
    if (check.fingerprint) webhookDeliveryStore.forgetFingerprint(check.fingerprint);
    throw error;
  }
}

/** Lists a delivery that was too long to be read. */
export function noteOversized(token: string): void {
  const trigger = webhookTriggerRepo.getBySecret(token);
  if (!trigger?.enabled) return;
  const reason =
    'The call was too large: Orvane takes up to 256 KB. Send a link to the file instead.';
  record(trigger, { headers: {}, body: {}, raw: '' }, { reason, status: 'rejected' });
}

/** Fails only when the delivery left nothing behind: no task, and nothing to try again. */
async function takeIn(
  trigger: WebhookTrigger,
  request: WebhookRequest,
  { eventId, refusal }: SenderCheck,
): Promise<IncomingWebhookResult> {
  if (refusal) {
    const { reason, statusCode, isWorthKeeping } = refusal;
    record(trigger, request, {
      eventId,
      reason,
      status: isWorthKeeping ? 'dead-letter' : 'rejected',
    });
    return answerTo(trigger, refused(reason, statusCode));
  }
  const stranger = strangerIn(trigger, request);
  if (stranger) {
    if (!stranger.isWaiting) {
      const { id } = record(trigger, request, {
        eventId,
        reason: stranger.reason,
        status: 'dead-letter',
      });
      admittedChats.wait(trigger.id, stranger.chatId, id);
    }
    return { ok: true, created: false, reason: stranger.reason };
  }
  // Its fingerprint is known by now: without this line, a message whose files take long would be lost
  // if Orvane ended meanwhile.
  const begun = hasFiles(trigger, request)
    ? record(trigger, request, { eventId, reason: INTERRUPTED, status: 'dead-letter' })
    : undefined;
  const result = await startTaskOf(begun, trigger, request);
  try {
    record(trigger, request, { ...outcomeOf(result), eventId }, begun);
  } catch (error) {
    if (!result.created && !begun) throw error;
    log.error('What became of a delivery could not be noted', { triggerId: trigger.id, error });
  }
  return answerTo(trigger, result);
}

async function startTaskOf(
  kept: WebhookDelivery | undefined,
  trigger: WebhookTrigger,
  request: WebhookRequest,
): Promise<IncomingWebhookResult> {
  if (kept) atWork.add(kept.id);
  try {
    return await startTask(trigger, request);
  } finally {
    if (kept) atWork.delete(kept.id);
  }
}

const INTERRUPTED =
  'Orvane was closed before it had the files of this message. Retry it to start the task.';

const refused = (reason: string, statusCode: number): IncomingWebhookResult => ({
  ok: false,
  created: false,
  reason,
  statusCode,
});

/** A service that repeats a delivery until it is taken is told so as soon as Orvane has kept it. */
function answerTo(
  { provider }: WebhookTrigger,
  result: IncomingWebhookResult,
): IncomingWebhookResult {
  const isKept = result.statusCode === undefined || result.statusCode === 409;
  const wouldRepeat = !result.ok && WEBHOOK_SERVICES[provider].repeatsUntilTaken;
  return isKept && wouldRepeat ? { ...result, statusCode: 200 } : result;
}

type Outcome = Pick<WebhookDelivery, 'status'> & Partial<WebhookDelivery>;

function outcomeOf({ ok, created, reason, taskId, taskName }: IncomingWebhookResult): Outcome {
  return {
    status: created ? 'accepted' : ok ? 'ignored' : 'dead-letter',
    reason: reason ?? null,
    taskId: taskId ?? null,
    taskName: taskName ?? null,
  };
}

/** Writes a line of the log, or what became of an earlier one, and keeps what can be tried again. */
const record = (
  { id: triggerId, name: triggerName, provider }: WebhookTrigger,
  request: WebhookRequest,
  outcome: Outcome,
  earlier?: WebhookDelivery,
): WebhookDelivery =>
  withTransaction(() => {
    const delivery =
      (earlier && webhookDeliveryStore.update(earlier.id, outcome)) ??
      webhookDeliveryStore.record({ triggerId, triggerName, provider, ...outcome });
    if (outcome.status !== 'dead-letter') {
      if (earlier) webhookDeliveryStore.removeDeadLetter(earlier.id);
    } else if (!outcome.test) {
      webhookDeliveryStore.saveDeadLetter(delivery.id, triggerId, request);
    }
    return delivery;
  });

const chatMessageIn = ({ provider }: WebhookTrigger, { body }: WebhookRequest) =>
  provider === 'telegram' ? extractTelegramMessage(recordOf(body)) : undefined;

const hasFiles = (trigger: WebhookTrigger, request: WebhookRequest): boolean =>
  (chatMessageIn(trigger, request)?.files.length ?? 0) > 0;

function admitChatOf(trigger: WebhookTrigger, request: WebhookRequest): void {
  const message = chatMessageIn(trigger, request);
  if (message) admittedChats.admit(trigger.id, message.chatId);
}

/** Whoever writes to the bot without being let in. One delivery is kept for each chat. */
function strangerIn(trigger: WebhookTrigger, request: WebhookRequest) {
  const message = chatMessageIn(trigger, request);
  if (!message || admittedChats.letsIn(trigger.id, message.chatId)) return undefined;
  const { chatId, sender } = message;
  const waiting = admittedChats.waitingDelivery(trigger.id, chatId);
  const isWaiting = webhookDeliveryStore
    .list(trigger.id, MAX_DELIVERIES)
    .some(({ id, status }) => id === waiting && status === 'dead-letter');
  const reason = `${sender} wrote to the bot from a chat that may not start tasks. Retry lets this chat in.`;
  return { chatId, isWaiting, reason };
}
