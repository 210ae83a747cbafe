import type { SendMailOptions } from 'nodemailer';

import { messageOf } from '#shared/errors';
import type { EmailProvider } from '#shared/settings/notification-accounts';
import { plainText, recordOf } from '#shared/workflow/json-value';

import { decryptSecret } from '../core/crypto';

/** An account to send from, with its password still encrypted. */
export type SmtpSender = EmailProvider & { readonly password: string };

/**
 * Marks what programs write to people. Other programs do not answer it, and it starts no workflow: one
 * that answers or reports each e-mail would otherwise go on for ever.
 */
export const BY_A_PROGRAM = { 'Auto-Submitted': 'auto-replied' };

interface Timeouts {
  readonly connectionTimeout?: number;
  readonly socketTimeout?: number;
}

export class SendingError extends Error {
  override readonly name = 'SendingError';

  constructor(
    message: string,
    /** Somebody may have the e-mail already, and would get it twice. */
    readonly maybeSent: boolean,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** Sends one e-mail through a connection of its own. It fails unless the server took it for everybody. */
export async function sendThrough(
  { host, port, secure, username, password, from }: SmtpSender,
  mail: SendMailOptions,
  timeouts: Timeouts = {},
): Promise<void> {
  const auth = { user: username, pass: decryptSecret(password) };
  const { createTransport } = await import('nodemailer');
  const transport = createTransport({ host, port, secure, auth, ...timeouts });
  let refused: string[];
  try {
    const { rejected } = await transport.sendMail({ from: from || username, ...mail });
    refused = rejected;
  } catch (error) {
    throw new SendingError(messageOf(error), !isSurelyUnsent(error), { cause: error });
  } finally {
    transport.close();
  }
  if (refused.length > 0) {
    throw new SendingError(
      `The mail server refused ${refused.join(', ')}. Everybody else has the e-mail.`,
      true,
    );
  }
}

/** When a line breaks or falls silent, the server may have the whole e-mail. */
function isSurelyUnsent(error: unknown): boolean {
  const { responseCode, code, syscall, timeoutType } = recordOf(error);
  return (
    responseCode !== undefined ||
    ['EAUTH', 'EDNS', 'EENVELOPE', 'ETLS'].includes(plainText(code)) ||
    ['connect', 'getaddrinfo'].includes(plainText(syscall)) ||
    ['CONNECT_TIMEOUT', 'GREETING_TIMEOUT', 'UPGRADE_TIMEOUT'].includes(plainText(timeoutType))
  );
}
