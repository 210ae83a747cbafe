import type { ImapFlow } from 'imapflow';

import type { EmailTriggerRow } from '../database/repos/email-trigger-repo';

/** Larger messages are left alone. */
export const MAX_MESSAGE_BYTES = 25 * 1024 * 1024;

const CONNECT_TIMEOUT_MS = 30_000;
const SILENCE_TIMEOUT_MS = 60_000;

type Mailbox = Pick<EmailTriggerRow, 'host' | 'port' | 'secure' | 'username' | 'folder'>;

/** Reads in the folder of a mailbox. Nothing in there changes, nor what counts as unread. */
export async function withFolder<Result>(
  { host, port, secure, username, folder }: Mailbox,
  password: string,
  read: (client: ImapFlow) => Promise<Result>,
): Promise<Result> {
  const { ImapFlow } = await import('imapflow');
  const client = new ImapFlow({
    host,
    port,
    secure,
    auth: { user: username, pass: password },
    logger: false,
    disableAutoIdle: true,
    connectionTimeout: CONNECT_TIMEOUT_MS,
    greetingTimeout: CONNECT_TIMEOUT_MS,
    socketTimeout: SILENCE_TIMEOUT_MS,
    maxLiteralSize: 2 * MAX_MESSAGE_BYTES,
  });
  let broken: unknown;
  // Without a listener, a line that breaks would end the process.
  client.on('error', (error: unknown) => (broken ??= error));
  try {
    await client.connect();
    await client.getMailboxLock(folder, { readOnly: true });
    const result = await read(client);
    // On a dead line, commands answer that there is nothing.
    if (!client.usable) throw broken ?? new Error('The connection to the mail server broke off.');
    await client.logout().catch(() => {});
    return result;
  } finally {
    client.close();
  }
}

/** Whether both are one folder, whose messages have one order. */
export const isSameFolder = (one: Mailbox, other: Mailbox): boolean =>
  one.host === other.host && one.username === other.username && one.folder === other.folder;
