import { messageOf } from '#shared/errors';

import { createLogger } from '../core/logger';
import { getNotificationEmailProvidersForSending } from '../settings/notification-providers';
import { BY_A_PROGRAM, SendingError, sendThrough } from './smtp';

export interface Email {
  /** Addresses with commas between them, as in `cc` and `bcc`. */
  readonly to: string;
  readonly subject: string;
  readonly text: string;
  readonly html?: string | undefined;
  readonly cc?: string;
  readonly bcc?: string;
  /** Absolute paths. */
  readonly attachments?: readonly string[];
  /** The account to send from; without one the first that is ready. */
  readonly providerId?: string;
  /** The e-mail that it answers: both belong to one conversation. */
  readonly answerTo?: { readonly messageId: string; readonly references: string };
  /** Whether it comes of an e-mail that started a run. Then it starts no other. */
  readonly isAutoReply?: boolean;
}

interface EmailAnswer {
  readonly ok: boolean;
  /** A sentence for the user. */
  readonly message: string;
  /** Somebody may have the e-mail although sending it failed. */
  readonly maybeSent?: boolean;
}

const log = createLogger('email-send');

/** Sends one e-mail. It never fails: the answer says what went wrong. */
export async function sendEmail(email: Email): Promise<EmailAnswer> {
  const { to, subject, text, html, cc, bcc, attachments = [], providerId } = email;
  const { answerTo, isAutoReply } = email;
  if (!to.trim()) return { ok: false, message: 'No recipient address.' };
  const sender = getNotificationEmailProvidersForSending(providerId ? [providerId] : []).find(
    ({ host, username }) => host && username,
  );
  if (!sender) {
    const message =
      'No email (SMTP) provider configured. Add one in Workflows → Notification Channels.';
    return { ok: false, message };
  }
  try {
    await sendThrough(sender, {
      to,
      subject,
      text,
      ...(html?.trim() && { html }),
      ...(cc?.trim() && { cc: cc.trim() }),
      ...(bcc?.trim() && { bcc: bcc.trim() }),
      attachments: attachments.map((path) => ({ path })),
      ...(answerTo && {
        inReplyTo: answerTo.messageId,
        references: `${answerTo.references} ${answerTo.messageId}`.trim(),
      }),
      ...(isAutoReply && { headers: BY_A_PROGRAM }),
    });
  } catch (error) {
    const maybeSent = error instanceof SendingError && error.maybeSent;
    return { ok: false, message: `Send failed: ${messageOf(error)}`, maybeSent };
  }
  log.info('Email sent', { to, html: Boolean(html?.trim()), attachments: attachments.length });
  return { ok: true, message: `Email sent to ${to}.` };
}
