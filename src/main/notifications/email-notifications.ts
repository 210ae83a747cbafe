/*
 * Sends one message to the chosen SMTP destinations in parallel and sums up the outcome as
 * delivered, not delivered or partly. `send` turns a failure into a result, so one broken
 * destination neither stops the others nor makes the whole call fail.
 */
import type { NotificationMessage } from '#shared/notification-channels';

import { createLogger } from '../core/logger';
import { getNotificationEmailProvidersForSending } from '../settings/notification-providers';
import { type Delivery, togetherDelivered } from './delivery';
import { BY_A_PROGRAM, SendingError, sendThrough, type SmtpSender } from './smtp';

const TIMEOUTS = { connectionTimeout: 10_000, socketTimeout: 30_000 };

const log = createLogger('notifications');

/** Writes to all chosen destinations at once. */
export async function sendEmails(
  message: NotificationMessage,
  targetIds: readonly string[],
): Promise<Delivery> {
  const destinations = getNotificationEmailProvidersForSending(targetIds);
  // An empty list must end here: joining no results at all would count as delivered.
  if (destinations.length === 0) {
    log.warn('Email notification skipped: SMTP not configured');
    return false;
  }
  // One success and one failure make `partly`, two failures make false.
  return togetherDelivered(
    await Promise.all(destinations.map((destination) => send(destination, message))),
  );
}

async function send(
  destination: SmtpSender,
  { title, body }: NotificationMessage,
): Promise<Delivery> {
  const { name, to, from, username } = destination;
  try {
    const recipient = to || from || username;
    const mail = { to: recipient, subject: title, text: body, headers: BY_A_PROGRAM };
    await sendThrough(destination, mail, TIMEOUTS);
    return true;
  } catch (error) {
    log.error('Email notification failed', { name, error });
    // A failure after which the mail may still have gone out is `partly`, even for a single
    // destination, since sending again could deliver it twice. Other errors give false.
    return error instanceof SendingError && error.maybeSent && 'partly';
  }
}
