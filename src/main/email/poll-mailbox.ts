import type { FetchMessageObject, ImapFlow } from 'imapflow';

import { IPC_EVENTS } from '#shared/channels';
import type { EmailCalls, ParsedEmail } from '#shared/worker-calls/email';
import { triggerSource } from '#shared/task-source';

import { decryptSecret } from '../core/crypto';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { now, withTransaction } from '../database/client';
import { emailTriggerRepo, type EmailTriggerRow } from '../database/repos/email-trigger-repo';
import { notificationService } from '../notifications/notification-service';
import { taskService } from '../task-commands/task-service';
import { WorkThread } from '../workers/work-thread';
import { isInWindow, normalizeDateRange, searchDates } from './date-window';
import { emailToTaskInput } from './email-task';
import { isSameFolder, MAX_MESSAGE_BYTES, withFolder } from './mailbox';
import { describeMailboxFailure } from './mailbox-failure';
import { matchesFilter } from './matches-filter';

const log = createLogger('email-trigger');
const reader = new WorkThread<EmailCalls>('email');

/** The triggers whose mailboxes are being read. */
const inFlight = new Set<string>();

/** What a look into a mailbox did. */
interface Progress {
  fired: number;
  /** Why a message started nothing that should have. */
  error: string | null;
}

/**
 * Starts a task for each new message that fits, and answers how many. What goes wrong stands with the
 * trigger.
 */
export async function pollMailbox(id: string): Promise<number> {
  const trigger = emailTriggerRepo.getRow(id);
  if (inFlight.has(id) || !trigger?.enabled || !trigger.passwordEnc) return 0;
  inFlight.add(id);
  const progress: Progress = { fired: 0, error: null };
  try {
    const password = decryptSecret(trigger.passwordEnc);
    await withFolder(trigger, password, (client) => readNew(client, trigger, progress));
    emailTriggerRepo.setState(id, { lastError: null });
  } catch (error) {
    const lastError = describeMailboxFailure(error, trigger);
    log.warn('Email poll failed', { id, error: lastError });
    emailTriggerRepo.setState(id, { lastError });
  } finally {
    inFlight.delete(id);
  }
  const { fired, error } = progress;
  if (fired > 0 || error || emailTriggerRepo.getRow(id)?.lastError !== trigger.lastError) {
    eventBus.publish(IPC_EVENTS.triggerActivity, undefined);
  }
  if (fired > 0) log.info('Email trigger fired', { id, fired, provider: trigger.provider });
  if (error) tellFailure(trigger.name, error);
  return fired;
}

async function readNew(
  client: ImapFlow,
  trigger: EmailTriggerRow,
  progress: Progress,
): Promise<void> {
  const { id, provider, lastUid } = trigger;
  if (!client.mailbox) throw new Error(`The folder ${trigger.folder} cannot be opened.`);
  const { uidNext } = client.mailbox;
  const uidValidity = String(client.mailbox.uidValidity);
  if (lastUid < 0 || (trigger.uidValidity ?? uidValidity) !== uidValidity) {
    if (!uidNext) throw new Error('The mail server does not say which message is the newest.');
    moveOn(trigger, { lastUid: uidNext - 1, uidValidity });
    log.info('Email trigger first-run baseline set', { id, maxUid: uidNext - 1, provider });
    return;
  }
  if (!trigger.uidValidity) moveOn(trigger, { uidValidity });

  for (const message of await newMessages(client, trigger)) {
    const current = currentTrigger(trigger);
    if (!current?.enabled) return;
    await handle(client, current, message, progress);
  }
}

/** Those of the days that count, the oldest first. */
async function newMessages(
  client: ImapFlow,
  trigger: EmailTriggerRow,
): Promise<FetchMessageObject[]> {
  const { lastUid } = trigger;
  const days = normalizeDateRange(trigger);
  const found = await client.search(
    { uid: `${lastUid + 1}:*`, ...searchDates(days) },
    { uid: true },
  );
  if (!found) throw new Error('The mail server did not say which messages are new.');
  // A range up to "*" always holds the newest message, however old that is.
  const uids = found.filter((uid) => uid > lastUid);
  if (uids.length === 0) return [];
  const messages = await client.fetchAll(
    `${uids[0]}:${uids.at(-1)}`,
    { uid: true, size: true, internalDate: true },
    { uid: true },
  );
  const wanted = new Set(uids);
  return messages
    .filter(({ uid, internalDate }) => {
      return wanted.has(uid) && (!internalDate || isInWindow(new Date(internalDate), days));
    })
    .toSorted((one, other) => one.uid - other.uid);
}

/** Whatever comes of a message, it counts as seen then. Only when the line breaks it is read again. */
async function handle(
  client: ImapFlow,
  trigger: EmailTriggerRow,
  { uid, size = 0 }: FetchMessageObject,
  progress: Progress,
): Promise<void> {
  const { id, provider } = trigger;
  if (size > MAX_MESSAGE_BYTES) {
    log.warn('Email trigger skipped an oversized message', { id, uid, size });
    const { envelope } = (await client.fetchOne(`${uid}`, { envelope: true }, { uid: true })) || {};
    const { name = '', address = '' } = envelope?.from?.[0] ?? {};
    const subject = envelope?.subject ?? '';
    const isMeant = matchesFilter(
      { from: address, fromText: `${name} <${address}>`, subject },
      trigger,
    );
    if (!isMeant) return moveOn(trigger, { lastUid: uid });
    progress.error = `"${subject}" from ${address || 'an unknown sender'} is larger than ${MAX_MESSAGE_BYTES / 2 ** 20} MB.`;
    const missedMessage = `A message started nothing: ${progress.error}`;
    return moveOn(trigger, { lastUid: uid, missedMessage });
  }
  const { source } = (await client.fetchOne(`${uid}`, { source: true }, { uid: true })) || {};
  if (!client.usable) throw new Error('The connection to the mail server broke off.');
  // Somebody deleted it meanwhile.
  if (!source) return moveOn(trigger, { lastUid: uid });

  const fail = (error: unknown) => {
    progress.error = describeMailboxFailure(error, trigger);
    log.warn('Email trigger failed to process one message', { id, uid, error: progress.error });
    const missedMessage = `A message started nothing: ${progress.error}`;
    moveOn(trigger, { lastUid: uid, missedMessage });
  };
  let email: ParsedEmail;
  try {
    email = await reader.call('read', { source });
  } catch (error) {
    // Where not even an empty message can be read, the fault is ours, and the next poll reads it again.
    await reader.call('read', { source: new Uint8Array() });
    return fail(error);
  }
  if (email.isAutoReply) log.info('Email trigger ignored an automatic answer', { id, uid });
  if (email.isAutoReply || !matchesFilter(email, trigger)) {
    return moveOn(trigger, { lastUid: uid });
  }
  const { referenceFiles = [] } = emailTriggerRepo.get(id) ?? {};
  const submission = await emailToTaskInput(email, { ...trigger, referenceFiles });
  // It may have been changed or paused in the meantime.
  if (!currentTrigger(trigger)?.enabled) return;
  try {
    // Both or none: a message that is read again would start a second run.
    withTransaction(() => {
      taskService.create(submission, triggerSource('email', provider));
      moveOn(trigger, { lastUid: uid, lastTriggeredAt: now(), missedMessage: null });
    });
    progress.fired++;
  } catch (error) {
    fail(error);
  }
}

/** The trigger as it is now, as long as it watches the same folder. */
function currentTrigger(trigger: EmailTriggerRow): EmailTriggerRow | undefined {
  const current = emailTriggerRepo.getRow(trigger.id);
  return current && isSameFolder(current, trigger) ? current : undefined;
}

function moveOn(
  trigger: EmailTriggerRow,
  state: Parameters<typeof emailTriggerRepo.setState>[1],
): void {
  if (currentTrigger(trigger)) emailTriggerRepo.setState(trigger.id, state);
}

/** The message is not tried again. */
function tellFailure(name: string, reason: string): void {
  void notificationService.dispatch(['desktop'], {
    title: 'E-mail started nothing',
    body: `A message for "${name}" could not start its workflow: ${reason}`,
    level: 'error',
  });
}
