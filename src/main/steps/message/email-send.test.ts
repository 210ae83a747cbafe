/*
 * Checks what the e-mail step refuses to send, and then what really arrives. The first tests need
 * no mail server, since the step fails before it connects to one. The others send through local
 * servers and read the mailboxes over IMAP. Those mailboxes keep their e-mails from one test to
 * the next, so the order of these tests matters to the counts they wait for.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { ImapFlow } from 'imapflow';
import { simpleParser } from 'mailparser';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';

import { NonRetryableError } from '#shared/errors';
import { sampleStep } from '#shared/workflow/samples';

import {
  hasMailServers,
  type MailServers,
  startMailServers,
} from '../../../../tests/peers/mail-servers';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { notificationService } from '../../notifications/notification-service';
import { updateProviderLists } from '../../settings/notification-providers';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { handler } from './email-send';

// No e-mail account is stored here. The error about a missing provider therefore shows that the
// checks of recipient and attachments have let an e-mail pass.
useTemporaryDatabase();

it('sends nothing without an account, or to what is no address', async () => {
  const send = (to: string) =>
    handler.execute(sampleStep('mail', 'EMAIL_SEND', { to }), sampleContext());
  await expect(send('anna@example.test')).rejects.toThrow('No email (SMTP) provider configured.');
  // One wrong address stops the whole e-mail, and is reported before the missing account.
  await expect(send('anna@example.test, nobody')).rejects.toThrow(
    'EMAIL_SEND: invalid recipient address(es): nobody',
  );
  await expect(send('')).rejects.toThrow('Email Send requires a recipient.');
  await expect(send('{{ input.params.to }}')).rejects.toThrow(
    '{{ input.params.to }} has no value.',
  );
});

it('writes to nobody else when the recipient has no value', async () => {
  const context = sampleContext({ customer: {} });
  // Gives the run a sender that an answer could go to. A recipient that is written down but has no
  // value must fail, and not fall back to this stranger.
  context.bag.input.params = { email: { from: 'stranger@example.test' } };
  const to = '{{ results.customer.managerEmail }}';
  await expect(handler.execute(sampleStep('mail', 'EMAIL_SEND', { to }), context)).rejects.toThrow(
    'To is empty: {{ results.customer.managerEmail }} has no value.',
  );
});

// A misspelt name has no value and fails, and so does a file that is not there. A result that is
// `null` means there is nothing to attach, so that e-mail gets as far as the missing account.
it.each([
  ['{{ results.reprot }}', 'Attachments: {{ results.reprot }} has no value.'],
  ['{{ results.report }}', 'There is no file "may.pdf" to attach'],
  ['{{ results.skipped }}', 'No email (SMTP) provider configured.'],
])('sends no mail without what it should take along: %s', async (attachments, failure) => {
  const context = sampleContext({ report: 'may.pdf', skipped: null });
  const inputs = { to: 'anna@example.test', attachments };
  await expect(handler.execute(sampleStep('mail', 'EMAIL_SEND', inputs), context)).rejects.toThrow(
    failure,
  );
});

describe.skipIf(!hasMailServers)('with a mail server', () => {
  let servers: MailServers;
  beforeAll(async () => {
    servers = await startMailServers();
  });
  // `servers` is still undefined if starting them failed, hence the `?.`.
  afterAll(() => servers?.stop());

  beforeEach(() => {
    const { smtpPort: port, password } = servers;
    const account = {
      id: 'E1',
      name: 'Office',
      enabled: true,
      host: '127.0.0.1',
      port,
      secure: false,
      username: 'anna@example.test',
      password,
      from: '',
    };
    // The account has recipients of its own, which the notification in the last test goes to.
    updateProviderLists({
      emailProviders: [{ ...account, to: 'bert@example.test, carl@example.test' }],
    });
  });

  /** The e-mails of a person, as soon as there are so many. */
  async function mailbox(user: string, count: number) {
    const client = new ImapFlow({
      host: '127.0.0.1',
      port: servers.imapPort,
      secure: false,
      auth: { user, pass: servers.password },
      logger: false,
    });
    await client.connect();
    // Opens the inbox, which sets `client.mailbox`. The lock is not given back, as this client
    // serves one call and then logs out.
    await client.getMailboxLock('INBOX');
    await vi.waitUntil(async () => {
      // Gives the server an occasion to report new e-mails, which brings `exists` up to date.
      await client.noop();
      return client.mailbox && client.mailbox.exists >= count;
    });
    const messages = await client.fetchAll('1:*', { source: true });
    await client.logout();
    return Promise.all(messages.map(({ source }) => simpleParser(source ?? '')));
  }

  it('answers the e-mail that started the run, as a program', async () => {
    const workspaceDir = mkdtempSync(join(tmpdir(), 'orvane-answer-'));
    writeFileSync(join(workspaceDir, 'cv.txt'), 'Anna');
    const received = {
      subject: 'Re: Job',
      messageId: '<2@shop.test>',
      references: '<1@shop.test>',
    };
    // The two differ so that the test can tell them apart: the answer must go to `replyTo`, not to
    // `from`.
    const addresses = { from: 'noreply@shop.test', replyTo: 'bert@example.test' };
    const input = { email: { ...addresses, ...received } };
    const task = { ...sampleContext().task, input };
    const context = sampleContext({ replyBody: '**Hello**' }, undefined, { workspaceDir, task });
    Object.assign(context.bag.input.params, input);
    // Neither recipient nor subject is given, so both must come from the e-mail received.
    const inputs = { bodyFormat: 'markdown', attachments: 'cv.txt' };
    await handler.execute(sampleStep('mail', 'EMAIL_SEND', inputs), context);
    expect(context.bag.results).toMatchObject({ emailSent: 'bert@example.test' });

    const [email] = await mailbox('bert', 1);
    // The subject does not gain a second "Re:". `references` is the chain received with the id of
    // the answered e-mail added at its end.
    expect(email).toMatchObject({
      subject: 'Re: Job',
      inReplyTo: '<2@shop.test>',
      references: ['<1@shop.test>', '<2@shop.test>'],
      html: expect.stringContaining('<strong>Hello</strong>'),
      attachments: [{ filename: 'cv.txt', content: Buffer.from('Anna') }],
    });
    expect(email?.headers.get('auto-submitted')).toBe('auto-replied');
  });

  it('names whom the server refuses, and writes to nobody twice', async () => {
    const to = 'anna@example.test, carl@example.test';
    const context = sampleContext();
    const sending = handler.execute(sampleStep('mail', 'EMAIL_SEND', { to }), context);
    // The server takes the e-mail for Anna and refuses the one for Carl.
    await expect(sending).rejects.toThrow('refused carl@example.test');
    // A retry would write to Anna again, so the failure has to be final.
    await expect(sending).rejects.toThrow(NonRetryableError);
    // `emailSent` is false although one of the two was served: it tells of the whole, not of a
    // part.
    expect(context.bag.results).toMatchObject({ emailSent: false });

    const message = { title: 'Done', body: 'All of it', level: 'info' } as const;
    // Goes to Bert and Carl, the recipients of the account, and fails for the same reason as
    // above.
    const notified = notificationService.dispatch(['email'], message, { failOnError: true });
    await expect(notified).rejects.toThrow(NonRetryableError);
    // Waits for two e-mails: the answer from the test before and this notice. Run on its own, this
    // test would find only one.
    const notice = (await mailbox('bert', 2)).find(({ subject }) => subject === 'Done');
    // It may arrive in the mailbox whose e-mail it is about.
    expect(notice?.headers.get('auto-submitted')).toBe('auto-replied');
  });
});
