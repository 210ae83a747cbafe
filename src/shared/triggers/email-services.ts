import type { EmailTriggerProvider } from '#shared/records/email-trigger';

interface MailServer {
  readonly host: string;
  readonly port: number;
  readonly secure: boolean;
}

/** Where the mailboxes of each service are read; null where the user says it. */
export const EMAIL_SERVICES: Readonly<Record<EmailTriggerProvider, MailServer | null>> = {
  gmail: { host: 'imap.gmail.com', port: 993, secure: true },
  outlook: { host: 'outlook.office365.com', port: 993, secure: true },
  zoho: { host: 'imap.zoho.com', port: 993, secure: true },
  imap: null,
};
