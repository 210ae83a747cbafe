import { simpleParser } from 'mailparser';

import type { ParsedEmail } from '#shared/worker-calls/email';
import { stripHtml } from '#shared/text/strip-html';

/** Headers are as long as their sender likes. Of those that people read, this much counts. */
const MAX_HEADER = 1000;
const MOST_ATTACHMENTS = 50;
/** Mail programs find a conversation by the newest. */
const MOST_REFERENCES = 10;

export async function readEmail(source: Uint8Array): Promise<ParsedEmail> {
  const email = await simpleParser(Buffer.from(source), {
    // It takes minutes for some pages.
    skipHtmlToText: true,
    skipTextToHtml: true,
    skipImageLinks: true,
  });
  const header = (value = '') => value.slice(0, MAX_HEADER);
  const sent = email.date ?? new Date();
  return {
    from: header(email.from?.value[0]?.address),
    fromText: header(email.from?.text),
    replyTo: header(email.replyTo?.value[0]?.address),
    subject: header(email.subject),
    text: email.text?.trim() || stripHtml(email.html || ''),
    attachments: email.attachments
      .filter(({ related }) => !related)
      .slice(0, MOST_ATTACHMENTS)
      .map(({ filename, contentType }) => header(filename || contentType)),
    date: (Number.isNaN(sent.getTime()) ? new Date() : sent).toISOString(),
    messageId: header(email.messageId),
    references: [email.references ?? []].flat().slice(-MOST_REFERENCES).map(header).join(' '),
    isAutoReply: /^\s*auto-replied\b/i.test(String(email.headers.get('auto-submitted') ?? '')),
  };
}
