/*
 * Runs the notification service end to end: webhooks go to a local HTTP server, toasts to the
 * event bus and system notifications to a fake desktop. The tests cover which channels a failure
 * names, when a failure is thrown at all, and what the check in advance reports.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';

import { afterEach, expect, it, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import type { WebhookProvider } from '#shared/settings/notification-accounts';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { eventBus } from '../core/event-bus';
import { useTemporaryDatabase } from '../database/database.fixture';
import { updateProviderLists } from '../settings/notification-providers';
import { notificationService } from './notification-service';

useTemporaryDatabase();
// The desktop is shared by the whole process, so it is taken out again lest the next test find it.
afterEach(() => installDesktop(undefined));

const message = { title: 'Done', body: 'All of it', level: 'warning' } as const;
const failOnError = true;

it('reaches every channel, and names those that it could not reach', async () => {
  const received: unknown[] = [];
  const server = createServer(async (request, response) => {
    received.push(await json(request));
    // The status depends on the path alone, so the `broken` hook fails although its message was
    // received and noted.
    response.writeHead(request.url === '/broken' ? 500 : 200).end();
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  const hook = (id: string, type: WebhookProvider['type'], path: string) => ({
    id,
    name: id,
    type,
    enabled: true,
    url: `http://127.0.0.1:${port}/${path}`,
  });
  updateProviderLists({
    webhookProviders: [hook('one', 'slack', 'ok'), hook('two', 'teams', 'broken')],
  });
  const desktop = createFakeDesktop();
  installDesktop(desktop);
  const toasts: unknown[] = [];
  const stop = eventBus.on(IPC_EVENTS.notification, ({ payload }) => void toasts.push(payload));

  // `slack` stands for all webhook destinations, so the Teams hook is served through it too.
  // `pigeon` is no known channel and must not turn up among the failures.
  const channels = ['toast', 'slack', 'pigeon', 'desktop'];
  // One of the two hooks got the message, yet the channel is named as failed, because not all of
  // them did.
  await expect(notificationService.dispatch(channels, message, { failOnError })).rejects.toThrow(
    'Notification delivery failed for: slack. Check the destination and try again.',
  );
  // Limited to the working hook, the same strict call must succeed.
  await notificationService.dispatch(['slack'], message, { targetIds: ['one'], failOnError });
  expect(toasts).toEqual([message]);
  expect(desktop.system.notifications).toEqual([{ title: 'Done', body: 'All of it' }]);
  // Two from the first dispatch, to both hooks, and one from the second. The toast above came
  // once, since the second dispatch used `slack` only.
  expect(received).toHaveLength(3);
  // The level shows in a form that depends on the hook's type: as a prefix in the Slack text, as a
  // colour for Teams.
  expect(received).toContainEqual({ text: '[WARN] *Done*\nAll of it' });
  expect(received).toContainEqual(expect.objectContaining({ themeColor: 'D97706' }));
  stop();
  server.close();
});

it('fails where the system shows no notifications', async () => {
  const desktop = createFakeDesktop();
  vi.spyOn(desktop.system, 'notify').mockRejectedValue(new Error('None here'));
  installDesktop(desktop);
  // Without `failOnError` the same failure is not passed on, so this call must resolve.
  await notificationService.dispatch(['desktop'], message);
  const strict = notificationService.dispatch(['desktop'], message, { failOnError });
  await expect(strict).rejects.toThrow('Notification delivery failed for: desktop.');
});

it('says before it sends anything what is missing', () => {
  const { configurationIssues } = notificationService;
  // A toast needs no destination, so only the email channel is reported.
  expect(configurationIssues(['toast', 'email'])).toEqual([
    'Email is not configured. Open Workflows → Notification Channels and add an active SMTP destination.',
  ]);
  const url = 'https://x.test/';
  const hook = { id: 'W1', name: 'Team', type: 'slack', enabled: true, url } as const;
  updateProviderLists({ webhookProviders: [hook] });
  expect(configurationIssues(['slack'], ['W1'])).toEqual([]);
  // Neither id exists, which gives two issues: the ids that are gone, in the plural, and then the
  // channel left without a selected destination.
  expect(configurationIssues(['slack'], ['W2', 'W3'])).toEqual([
    'Selected notification destinations no longer available: W2, W3.',
    'Select at least one active webhook destination, or clear destination selection to use all active webhook destinations.',
  ]);
});
