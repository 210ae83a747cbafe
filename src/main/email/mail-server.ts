import { EMAIL_SERVICES } from '#shared/triggers/email-services';

import type { EmailTriggerRow } from '../database/repos/email-trigger-repo';

type Connection = Pick<EmailTriggerRow, 'host' | 'port' | 'secure'>;

/** A mail server as somebody enters it. */
export type ServerInput = Pick<EmailTriggerRow, 'provider'> & {
  readonly [Field in keyof Connection]?: Connection[Field] | undefined;
};

/** Where the mailbox is read. What is entered counts only for a server of one's own. */
export function mailServer({ provider, host, port = 993, secure = true }: ServerInput): Connection {
  const connection = EMAIL_SERVICES[provider] ?? { host: host?.trim() ?? '', port, secure };
  if (!connection.host) throw new Error('An IMAP host is required for a custom provider.');
  return connection;
}
