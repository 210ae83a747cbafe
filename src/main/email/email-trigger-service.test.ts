/*
 * Checks e-mail triggers from their settings to the tasks they start. The first test needs only
 * the database; the others put messages into a real mail server, call pollOnce by hand and compare
 * its count with the tasks and the lastError that are stored. They share one server, so most of
 * them use a mailbox of their own, and the last test stops the server. In most tests a first poll
 * on the new trigger marks where the new messages begin.
 */
import { writeFileSync } from 'node:fs';
import { connect, createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';

import { ImapFlow } from 'imapflow';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import {
  hasMailServers,
  type MailServers,
  startMailServers,
} from '../../../tests/peers/mail-servers';
import { getAppPaths } from '../core/paths';
import { useTemporaryDatabase } from '../database/database.fixture';
import { emailTriggerRepo } from '../database/repos/email-trigger-repo';
import { taskAttachmentRepo } from '../database/repos/task-attachment-repo';
import { taskRepo } from '../database/repos/task-repo';
import { taskQueue } from '../engine/task-queue';
import { WorkThread } from '../workers/work-thread';
import { workflowService } from '../workflows/workflow-service';
import { emailTriggerService } from './email-trigger-service';

useTemporaryDatabase();

beforeEach(() => {
  // Tasks are stored but never run, so the tests can look at them just as the trigger made them.
  vi.spyOn(taskQueue, 'enqueue').mockReturnValue();
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1 })]));
});

const input = {
  name: 'Applications',
  workflowId: 'sample',
  provider: 'imap',
  username: 'anna@example.test',
} as const;

it('asks for the password again when a trigger moves to another server', () => {
  const { create, update } = emailTriggerService;
  expect(() => create({ ...input, host: ' ' })).toThrow('An IMAP host is required');
  // Five seconds is below the shortest interval, and the trigger keeps 30 instead, as the update
  // below shows.
  const { id } = create({ ...input, host: 'one.test', password: 'secret', pollSeconds: 5 });
  // The number marks how far the mailbox has been read. A new filter must leave it alone, while a
  // move to another mailbox sets it back to -1.
  emailTriggerRepo.setState(id, { lastUid: 7 });
  expect(() => update(id, { host: 'two.test' })).toThrow('The saved password belongs to one.test');
  expect(update(id, { filterFrom: ' ann ' })).toMatchObject({ filterFrom: 'ann', pollSeconds: 30 });
  expect(emailTriggerRepo.getRow(id)?.lastUid).toBe(7);
  // The messages of another mailbox are none that came since.
  expect(update(id, { provider: 'gmail', password: 'other' })?.host).toBe('imap.gmail.com');
  expect(emailTriggerRepo.getRow(id)?.lastUid).toBe(-1);
});

describe.skipIf(!hasMailServers)('with a mail server', () => {
  let servers: MailServers;
  beforeAll(async () => {
    servers = await startMailServers();
  });
  // When the servers failed to start there is nothing to stop, and an error here would hide the
  // real one.
  afterAll(() => servers?.stop());

  const watch = (settings: Partial<Parameters<typeof emailTriggerService.create>[0]> = {}) =>
    emailTriggerService.create({
      ...input,
      host: '127.0.0.1',
      port: servers.imapPort,
      secure: false,
      password: servers.password,
      ...settings,
    });

  /** Does something in a mailbox that has no messages and no other folders yet. */
  async function inMailbox(name: string, work: (client: ImapFlow) => Promise<unknown>) {
    const auth = { user: name, pass: servers.password };
    const server = { host: '127.0.0.1', port: servers.imapPort, secure: false };
    const client = new ImapFlow({ ...server, auth, logger: false });
    await client.connect();
    await work(client);
    await client.logout();
  }

  // Extra headers must bring their own line end, because the \r\n after them makes the empty line
  // that separates the headers from the text.
  const email = (subject: string, { headers = '', text = 'Hello' } = {}) =>
    `From: "Bert" <bert@example.test>\r\nSubject: ${subject}\r\n${headers}\r\n${text}`;

  const put = (name: string, ...emails: string[]) =>
    inMailbox(name, async (client) => {
      // One after the other, so that the messages are numbered in the order given.
      for (const each of emails) await client.append('INBOX', each);
    });

  const started = () =>
    taskRepo
      .list()
      .map((task) => task.name)
      .toSorted();

  it('starts one task for each new message, which has the files of the trigger', async () => {
    // Only the path is set here. The file is written further down, so that the first poll with a
    // new message has to do without it.
    const cv = join(getAppPaths().config, 'cv.txt');
    await put('anna', email('Old'));
    const { id } = watch({
      username: 'anna',
      filterFrom: 'example.test',
      referenceFiles: [{ variableName: 'my cv', path: cv }],
    });
    expect(await emailTriggerService.test(id)).toEqual({
      ok: true,
      message: 'Connected to anna — 1 unread of 1.',
    });
    // What lay in the mailbox before the first poll counts as old and starts nothing.
    expect(await emailTriggerService.pollOnce(id)).toBe(0);

    // Only the last of these may start a task: the first is too large and the second is an
    // automatic reply. The text of the last has 90,005 characters, more than the 50,000 that go
    // into a prompt.
    await put(
      'anna',
      email('Large', { text: 'x'.repeat(26 * 1024 * 1024) }),
      email('Away', { headers: 'Auto-Submitted: auto-replied\r\n' }),
      email('Job', { text: `Come ${'and work '.repeat(10_000)}` }),
    );
    // It waits for the file that every run should have.
    expect(await emailTriggerService.pollOnce(id)).toBe(0);
    expect(emailTriggerRepo.get(id)?.lastError).toContain('cv.txt cannot be used');
    // The failed poll did not move past the message, so it is found again as soon as the file
    // exists.
    writeFileSync(cv, 'Anna');
    // Two polls at the same time must not both take the message, or it would start two tasks.
    const both = [emailTriggerService.pollOnce(id), emailTriggerService.pollOnce(id)];
    expect(await Promise.all(both)).toEqual([1, 0]);
    expect(await emailTriggerService.pollOnce(id)).toBe(0);

    const [task] = taskRepo.list();
    expect(started()).toEqual(['Job']);
    expect(task).toMatchObject({
      source: 'email:imap',
      input: {
        myCv: 'attachments/cv.txt',
        attachments: 'attachments/cv.txt',
        email: { from: 'bert@example.test', subject: 'Job' },
      },
    });
    expect(task?.prompt).toMatch(/^Subject: Job\nFrom: "Bert" <bert@example.test>\n\nCome and/);
    // The beginning of 50,000 characters, the subject, the sender and the note about the file fit
    // below this.
    expect(task?.prompt?.length).toBeLessThan(51_000);
    const files = taskAttachmentRepo.listByTask(task?.id ?? '');
    // Reference files are attached first, and message.txt holds the long text after them.
    expect(files.map(({ name }) => name)).toEqual(['cv.txt', 'message.txt']);
    expect(emailTriggerRepo.get(id)).toMatchObject({ lastError: null });
  });

  it('goes on where the line broke', async () => {
    const { id } = watch({ username: 'bert' });
    await emailTriggerService.pollOnce(id);
    await put('bert', email('One'), email('Two'), email('Three'));

    let fetched = 0;
    // Passes everything on between client and server, but cuts the connection at the second
    // request that asks for a body, so exactly one message gets through. The empty error handlers
    // are needed because a socket error that nobody listens for would end the process.
    const proxy = createServer((client) => {
      const server = connect(servers.imapPort, '127.0.0.1');
      client
        .on('error', () => {})
        .on('data', (data) => {
          if (data.includes('BODY') && ++fetched === 2) client.destroy();
        });
      client
        .pipe(server)
        .on('error', () => {})
        .pipe(client);
    }).listen(0, '127.0.0.1');
    // The system chooses the port, which is known only once the proxy listens.
    await new Promise((resolve) => proxy.once('listening', resolve));
    // A new port on the same host needs no password and keeps the place in the mailbox. Otherwise
    // the three messages would count as old and the poll would return 0.
    emailTriggerService.update(id, { port: (proxy.address() as AddressInfo).port });
    expect(await emailTriggerService.pollOnce(id)).toBe(1);
    expect(emailTriggerRepo.get(id)?.lastError).toBeTruthy();
    proxy.close();

    emailTriggerService.update(id, { port: servers.imapPort });
    // The message that got through is not taken again; the poll begins with the one after it.
    expect(await emailTriggerService.pollOnce(id)).toBe(2);
    expect(started()).toEqual(['One', 'Three', 'Two']);
  });

  it('reads a message again when nothing could read it, and not when it is at fault', async () => {
    const { id } = watch({ username: 'carl' });
    await emailTriggerService.pollOnce(id);
    await put('carl', email('One'));
    const read = vi.spyOn(WorkThread.prototype, 'call');
    // Every reading fails, as when memory runs out, so the fault cannot lie with the message. It
    // has to stay unread for the next poll.
    read.mockRejectedValue(new Error('No memory is left.'));
    expect(await emailTriggerService.pollOnce(id)).toBe(0);
    expect(emailTriggerRepo.get(id)?.lastError).toBe('No memory is left.');
    read.mockRestore();
    expect(await emailTriggerService.pollOnce(id)).toBe(1);

    await put('carl', email('Odd'), email('Two'));
    // Only the first reading fails and the next succeeds, so the message itself is to blame. It is
    // skipped and must not hold up the one behind it.
    vi.spyOn(WorkThread.prototype, 'call').mockRejectedValueOnce(new Error('It is no e-mail.'));
    expect(await emailTriggerService.pollOnce(id)).toBe(1);
    expect(started()).toEqual(['One', 'Two']);
  });

  it('says which message started nothing until a later one starts its run', async () => {
    const { id } = watch({ username: 'dora' });
    await emailTriggerService.pollOnce(id);
    const workflow = workflowService.get('sample')!;
    // A disabled workflow takes no tasks, so the message is used up without starting one.
    workflowService.update('sample', { ...workflow, enabled: false });
    await put('dora', email('Lost'));
    await emailTriggerService.pollOnce(id);
    workflowService.update('sample', { ...workflow, enabled: true });
    // This poll finds nothing new, and a quiet poll must not wipe out the notice about the lost
    // message.
    await emailTriggerService.pollOnce(id);
    expect(emailTriggerRepo.get(id)?.lastError).toMatch(/^A message started nothing: /);
    await put('dora', email('Next'));
    expect(await emailTriggerService.pollOnce(id)).toBe(1);
    expect(emailTriggerRepo.get(id)?.lastError).toBeNull();
  });

  it('takes the messages of a folder that was made anew for old ones', async () => {
    const fill = (...subjects: string[]) =>
      inMailbox('anna', async (client) => {
        // On the first call there is no such folder yet, and that failure doesn't matter.
        await client.mailboxDelete('Jobs').catch(() => {});
        await client.mailboxCreate('Jobs');
        for (const subject of subjects) await client.append('Jobs', email(subject));
      });
    await fill('One');
    const { id } = watch({ username: 'anna', folder: 'Jobs' });
    await emailTriggerService.pollOnce(id);
    // A folder made anew may number its messages from 1 again. Going by the number alone, Two and
    // Three would look new after the old One, yet none of the three may start a task.
    await fill('One', 'Two', 'Three');
    expect(await emailTriggerService.pollOnce(id)).toBe(0);
    await inMailbox('anna', (client) => client.append('Jobs', email('Four')));
    expect(await emailTriggerService.pollOnce(id)).toBe(1);
    expect(started()).toEqual(['Four']);
  });

  it('says why a mailbox cannot be read', async () => {
    const { id } = watch({ password: 'wrong' });
    expect(await emailTriggerService.test(id)).toEqual({
      ok: false,
      message:
        'Connection failed: The mail server did not accept the address and the app password. It says: Authentication failed.',
    });
    // No test that needs the server can come after this one.
    await servers.stop();
    await emailTriggerService.pollOnce(id);
    expect(emailTriggerRepo.get(id)?.lastError).toBe(
      `The mail server 127.0.0.1 takes no connections on port ${servers.imapPort}. Check the server's name and the port.`,
    );
  });
});
