/*
 * Feeds readEmail two raw messages and compares the parsed result. The first has an encoded
 * sender, a markup body and a date with an offset, which comes out in UTC; the second lacks a
 * sender.
 */
import { expect, test } from 'vitest';

import { readEmail } from './read-email';

/**
 * Mail lines end with CRLF; an empty argument makes the blank line between headers and body.
 */
const read = (...lines: string[]) => readEmail(Buffer.from(lines.join('\r\n')));

test('an e-mail is read with its words and without its markup', async () => {
  const html = '<style>p {}</style><p>Hello &amp; welcome</p>';
  expect(
    await read(
      'From: =?utf-8?q?J=C3=BCrgen?= <j@example.test>',
      'Reply-To: Ann <ann@example.test>',
      'References: <a@example.test> <b@example.test>',
      'Subject: Hi',
      'Date: Fri, 1 Jan 2027 10:00:00 +0100',
      'Message-ID: <1@example.test>',
      'Auto-Submitted: auto-replied (vacation)',
      'Content-Type: text/html',
      '',
      html,
    ),
  ).toEqual({
    from: 'j@example.test',
    fromText: '"Jürgen" <j@example.test>',
    replyTo: 'ann@example.test',
    subject: 'Hi',
    text: 'Hello & welcome',
    attachments: [],
    date: '2027-01-01T09:00:00.000Z',
    messageId: '<1@example.test>',
    references: '<a@example.test> <b@example.test>',
    isAutoReply: true,
  });
  // An unreadable date becomes the current time, so it isn't compared.
  expect(await read('Auto-Submitted: auto-generated', 'Date: never', '', ' Text ')).toMatchObject({
    from: '',
    text: 'Text',
    isAutoReply: false,
  });
});
