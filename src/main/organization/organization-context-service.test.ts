/*
 * Runs the organization service against a real HTTP server on this machine, and checks what it
 * asks, answers and publishes. Each test queues replies, which the server hands out in order, one
 * for each request. Request bodies land in one list and published contexts in another. Lists,
 * queue and service are made anew before each test, while the server and the event listener are
 * shared. An account is signed in beforehand, since a refresh without one sends nothing.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';

import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import type { OrganizationContext } from '#shared/records/organization';

import { accountIdentity } from '../core/account';
import { eventBus } from '../core/event-bus';
import { OrganizationContextService } from './organization-context-service';

const ACCOUNT = {
  email: 'ada@example.org',
  displayName: 'Ada',
  credential: { code: 'C1', machineId: 'M1' },
};
/**
 * The id is a number here, and the first test expects it back as the text "7".
 */
const TEAM = { inOrganization: true, organizationId: 7, organizationName: 'Team' };
const AGENT = { id: 'A1', model: 'm', enabled: true };

interface Reply {
  readonly status?: number;
  readonly data?: object;
  /**
   * The answer is held back until this settles, so that a test can act while a request is on its
   * way.
   */
  readonly after?: Promise<unknown>;
}

let server: Server;
let address: string;
let asked: unknown[];
let told: OrganizationContext[];
let replies: Reply[];
let service: OrganizationContextService;
// Registered once; the variable is read at each event, so the list of the running test is filled.
eventBus.on(IPC_EVENTS.organizationChanged, ({ payload }) => told.push(payload));

beforeAll(async () => {
  server = createServer(async (request, response) => {
    asked.push(await json(request));
    // An empty queue gives status 200 without data, which reads as no organization.
    const { status = 200, data, after } = replies.shift() ?? {};
    await after;
    response.writeHead(status).end(JSON.stringify({ success: true, data }));
  });
  // Port 0 lets the system pick a free port, so the address is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Ends in a slash, which the service has to strip before it appends its path.
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
});
afterAll(() => server.close());

beforeEach(() => {
  [asked, told, replies] = [[], [], []];
  service = new OrganizationContextService(address);
  accountIdentity.set(ACCOUNT);
});
afterEach(() => {
  service.stop();
  accountIdentity.set(undefined);
  vi.useRealTimers();
});

/**
 * Fields passed in win over the defaults of the sync part, so a test names only what differs.
 */
const governed = (sync: object = {}) => ({
  data: { ...TEAM, sync: { changed: true, agents: [AGENT], revision: 'r1', ...sync } },
});

test('takes the organization over, and keeps its agents until they change', async () => {
  replies = [governed(), governed({ changed: false, agents: [] }), { status: 500 }];
  // Both calls share one request, which is why three refreshes leave only two entries in the list
  // of questions below.
  const [first] = await Promise.all([service.refresh(), service.refresh()]);
  expect(first).toMatchObject({
    inOrganization: true,
    organizationId: '7',
    organizationStatus: 'ACTIVE',
    role: '',
    agents: [AGENT],
  });
  expect(told).toHaveLength(1);
  expect((await service.refresh()).agents).toHaveLength(1);
  expect(asked).toEqual([
    { credentialCode: 'C1', machineId: 'M1', revision: null },
    { credentialCode: 'C1', machineId: 'M1', revision: 'r1' },
  ]);
  expect(await service.refresh()).toMatchObject({
    inOrganization: true,
    lastError: 'organization sync failed: 500',
  });
  // Still one event: the later rounds changed only the sync time and the error, which are left out
  // of the comparison.
  expect(told).toHaveLength(1);
});

test.each<Reply>([{ status: 401 }, { status: 404 }, { data: { inOrganization: false } }])(
  'lets go of the organization after %j',
  async (reply) => {
    replies = [governed(), reply];
    await service.refresh();
    expect(await service.refresh()).toMatchObject({ inOrganization: false, agents: [] });
    expect(told.map(({ inOrganization }) => inOrganization)).toEqual([true, false]);
  },
);

test('an answer from before a sign-out does not count', async () => {
  const { promise: after, resolve: answer } = Promise.withResolvers<void>();
  replies = [{ ...governed(), after }, governed({ agents: [] })];
  const late = service.refresh();
  // Waits until the first request has reached the server, so that the reset falls between question
  // and answer.
  await expect.poll(() => asked.length).toBe(1);
  service.reset();
  const next = service.refresh();
  answer();
  await late;
  // The late answer would have brought one agent, so an empty list shows that the second one
  // counted.
  expect((await next).agents).toEqual([]);
  expect(asked).toHaveLength(2);

  accountIdentity.set(undefined);
  expect(await service.refresh()).toMatchObject({ inOrganization: false, stale: false });
  expect(asked).toHaveLength(2);
});

test('is stale after the time of grace, which no window hears of', async () => {
  replies = [governed({ graceMinutes: 60 })];
  await service.refresh();
  // Only Date is faked: 61 minutes pass for the age check, against 60 of grace, while timers stay
  // real.
  vi.useFakeTimers({ now: Date.now() + 61 * 60_000, toFake: ['Date'] });
  expect(service.current()).toMatchObject({ inOrganization: true, stale: true });
  expect(told).toHaveLength(1);
});

test.each([
  [5, 30],
  [600, 600],
  [1e12, 86_400],
])('a wait of %d seconds takes %d', async (pollSeconds, seconds) => {
  replies = [governed({ pollSeconds })];
  // The real refresh has to take in the wait before it is replaced below, because start reads the
  // wait when it sets the timer.
  await service.refresh();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const refresh = vi.spyOn(service, 'refresh').mockResolvedValue(service.current());
  service.start();
  // The second start finds a timer and does nothing, hence a single call.
  service.start();
  expect(refresh).toHaveBeenCalledTimes(1);
  // One millisecond short of the wait nothing may have happened; the next one fires the timer.
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
  expect(refresh).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(refresh).toHaveBeenCalledTimes(2);
  service.stop();
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  expect(refresh).toHaveBeenCalledTimes(2);
});
