/*
 * Plays support through from the modules to a cloud server that runs inside the test, with a
 * temporary database and data folder and a fake desktop. The server's address is set first, and
 * only then are the modules imported that talk to it. Each test signs in a new account, while
 * server, database and desktop serve the whole file. Changes by the staff are made directly on the
 * server's tickets.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { startCloudServer } from '../../../tests/peers/cloud/cloud-server';
import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { accountIdentity } from '../core/account';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { eventBus } from '../core/event-bus';
import { useTemporaryDatabase } from '../database/database.fixture';

const folder = useTemporaryDataFolder();
useTemporaryDatabase();

const cloud = await startCloudServer();
// Comes before the imports below, so that a module which reads the address while it loads finds
// this server.
vi.stubEnv('ORVANE_API_BASE_URL', cloud.address);
const { webhookRelayClient } = await import('../webhook/relay/relay-client');
const { supportRelayClient } = await import('./support-relay-client');
const { openTicketAttachment, raiseTicket } = await import('./support-tickets');
const { SupportWatch } = await import('./support-watch');
const { supportRoutes } = await import('../ipc/routes/support');
const { pickAttachments, storeCapture } = await import('./ticket-attachments');

const fake = createFakeDesktop();
installDesktop(fake);

const TICKET = { title: 'It breaks', category: 'BUG', description: 'Always.' } as const;

// The random address makes each account a new one. The code is issued for the same machine that
// the credential names.
beforeEach(() => {
  const account = cloud.accounts.add(`${crypto.randomUUID()}@example.org`);
  const code = cloud.accounts.issue(account, 'M1');
  accountIdentity.set({ ...account, credential: { code, machineId: 'M1' } });
});
afterAll(() => {
  accountIdentity.set(undefined);
  cloud.stop();
  installDesktop(undefined);
  vi.unstubAllEnvs();
});

test('sends a ticket whole, with files that the user chose, and nothing else', async () => {
  const [log, secret, program] = ['a.log', 'secret.txt', 'a.exe'].map((name) => join(folder, name));
  // Each 'ä' takes two bytes in UTF-8, so 100,000 of them make the size of 200,000 expected below,
  // which counts bytes and not characters.
  for (const path of [log, secret, program]) writeFileSync(path!, 'ä'.repeat(100_000));
  // The dialog returns one good file, one of a wrong type and one that was never written. The bad
  // ones must not cost the user the good one.
  fake.dialogs.open = async () => [log!, program!, join(folder, 'gone.txt')];
  const picked = await pickAttachments();
  expect(picked.files).toEqual([
    { path: log, name: 'a.log', size: 200_000, mimeType: 'text/plain' },
  ]);
  expect(picked.rejected).toEqual([
    'a.exe is not a supported file type.',
    'gone.txt could not be read.',
  ]);
  // Four base64 characters hold three bytes, the length that the server reports below. Storing the
  // capture also allows its path to be sent, as picking does for a file.
  const picture = await storeCapture({ name: 'my screen.png', dataBase64: 'AAAA' });

  // The secret file exists and has an accepted type, but was never picked. It comes last, so the
  // refusal falls after the other two were read, and still no ticket reaches the server.
  const attachmentPaths = [log!, picture.path];
  await expect(
    raiseTicket({ ...TICKET, attachmentPaths: [...attachmentPaths, secret!] }, '1.2.3'),
  ).rejects.toThrow('Add secret.txt to the ticket again.');
  expect(cloud.support.tickets).toEqual([]);

  const draft = { ...TICKET, attachmentPaths, includeDiagnostics: true };
  const { id, screenshots } = await raiseTicket(draft, '1.2.3');
  const [sent] = cloud.support.tickets;
  expect(sent).toMatchObject({ ...TICKET, id });
  expect(JSON.parse(sent?.encryptedLogs ?? '')).toMatchObject({ version: '1.2.3' });
  expect(sent?.files.map(({ name, bytes }) => [name, bytes.length])).toEqual([
    ['a.log', 200_000],
    ['my-screen.png', 3],
  ]);
  // Support works without the relay for deliveries.
  expect(webhookRelayClient.info().connected).toBe(false);

  const opened: string[] = [];
  fake.system.openAddress = async (address) => void opened.push(address);
  // The ticket is fetched again, and an address is opened only if it is among its screenshots.
  await openTicketAttachment(id, screenshots?.[0] ?? '');
  await expect(openTicketAttachment(id, 'https://other.example/a.log')).rejects.toThrow(
    'That attachment does not belong to this ticket.',
  );
  expect(opened).toEqual([screenshots?.[0]]);
});

test('talks with support about a ticket, and rates it and Orvane', async () => {
  const { id } = await raiseTicket(TICKET, '1.2.3');
  const [ticket] = cloud.support.tickets;
  // Without files or diagnostics those fields are not sent.
  expect(ticket).toMatchObject({ files: [], encryptedLogs: undefined });
  expect(await supportRelayClient.reply(id, 'Hello?')).toMatchObject({ fromStaff: false });
  cloud.support.answer(ticket!, 'Which version?');
  expect(await supportRelayClient.listMessages(id)).toMatchObject([
    { content: 'Hello?', fromStaff: false },
    { content: 'Which version?', fromStaff: true, authorName: 'Grace' },
  ]);

  expect(await supportRelayClient.getRating(id)).toBeNull();
  await supportRelayClient.submitRating(id, { score: 4 });
  expect(await supportRelayClient.getRating(id)).toEqual({ score: 4, ces: null, comment: null });
  expect(await supportRelayClient.getProductReview()).toBeNull();
  await supportRelayClient.submitProductReview({ score: 5, comment: 'Fine' }, '1.2.3');
  expect(await supportRelayClient.getProductReview()).toMatchObject({ score: 5, comment: 'Fine' });

  // Page and size are brought into range and the blank query is dropped, as the address of the
  // last call shows.
  const { items, ...page } = await supportRelayClient.listTickets({
    page: -3,
    size: 500,
    query: ' ',
  });
  expect(items).toMatchObject([{ id, status: 'WAITING_ON_USER', score: 4 }]);
  expect(page).toEqual({ page: 0, size: 50, totalItems: 1, totalPages: 1 });
  expect(cloud.calls.at(-1)?.url.search).toBe('?page=0&size=50');
});

test('tells once of a ticket that changed, and nothing of an account that has left', async () => {
  const news: unknown[] = [];
  const stops = [
    eventBus.on(IPC_EVENTS.notification, ({ payload }) => void news.push(payload)),
    eventBus.on(IPC_EVENTS.supportUnread, ({ payload }) => void news.push(payload)),
  ];
  // Not the watch that raiseTicket uses, yet it knows the ticket, since both keep the statuses
  // they have seen in the settings.
  const watch = new SupportWatch();
  const { id } = await raiseTicket(TICKET, '1.2.3');
  const [ticket] = cloud.support.tickets;
  ticket!.status = 'RESOLVED';
  await watch.check();
  // The first check has stored the new status, so this one finds no difference and adds no news.
  await watch.check();
  const title = `Ticket #${id.slice(0, 8)} — Resolved`;
  expect(news).toEqual([{ unread: 1 }, { title, body: 'It breaks', level: 'info' }]);
  expect(watch.unreadCount()).toBe(1);
  expect(watch.markSeen()).toEqual({ unread: 0 });

  // What the user has read in the list is no news.
  ticket!.status = 'CLOSED';
  // Listing through the route has to record CLOSED as seen, or the next check would count it as
  // unread.
  supportRoutes();
  expect(await fake.play.command('support:listTickets', {})).toMatchObject({
    data: { items: [{ status: 'CLOSED' }] },
  });
  await watch.check();
  expect(watch.unreadCount()).toBe(0);

  ticket!.status = 'OPEN';
  // The check runs up to its request and waits there. The reset then replaces the object that the
  // check compares afterwards, so its answer is thrown away.
  const check = watch.check();
  watch.reset();
  await check;
  expect(watch.unreadCount()).toBe(0);
  // Nothing is known of the ticket any more, so its status is no news.
  await watch.check();
  expect(watch.unreadCount()).toBe(0);
  for (const stop of stops) stop();
});
