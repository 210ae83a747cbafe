/*
 * Follows audit events from the exporter to a collector, and checks what becomes of them when the
 * collector refuses, redirects, answers late or is replaced. Delivery tests start a service,
 * switch export on through a draft, add events and look at what arrived and at the status. Fetch
 * and the syslog sender can be replaced, which puts answers and timing in the test's hands; the
 * TLS and redirect tests talk to real local servers. The remaining tests cover the stored key,
 * refused drafts and stored settings.
 */
import { once } from 'node:events';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import type { AuditExportDraft } from '#shared/governance/audit-export';

import { certificate } from '../../../tests/peers/localhost-certificate';
import { trustLocalServers } from '../../../tests/peers/trust-local-servers';
import { recordAudit } from '../audit/audit';
import { closeDatabase, initDatabase } from '../database/client';
import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import { AuditExporterService } from './audit-exporter-service';
import { sendSyslogTls, toRfc5424 } from './syslog';
import {
  hasRsyslog,
  startFrameReader,
  startRsyslog,
  type SyslogCollector,
} from './syslog-collector.fixture';

const folder = useTemporaryDatabase();
afterEach(() => void vi.useRealTimers());

type Replacements = ConstructorParameters<typeof AuditExporterService>[0];

/** The service as a start of the application leaves it. */
function started(replacements: Replacements): AuditExporterService {
  const exporter = new AuditExporterService(replacements);
  exporter.start();
  // Ends the subscription, or this exporter would go on taking the events of later tests. Stopping
  // also sends what is queued, so a test whose collector will not take the rest switches export
  // off first.
  onTestFinished(() => exporter.stop());
  return exporter;
}

async function restart(exporter: AuditExporterService, replacements: Replacements) {
  await exporter.stop();
  closeDatabase();
  initDatabase({ filePath: join(folder, 'orvane.db') });
  return started(replacements);
}

const datadog: AuditExportDraft = {
  enabled: true,
  protocol: 'datadog',
  endpoint: 'https://logs.example.org/api/v2/logs',
  apiKey: 'correct-horse',
};
const syslog: AuditExportDraft = {
  enabled: true,
  protocol: 'syslog-tls',
  endpoint: '192.0.2.1',
};

describe('audit events reach a syslog collector over TLS, and again after a restart', () => {
  trustLocalServers();

  async function deliver(startCollector: () => Promise<SyslogCollector>): Promise<void> {
    const collector = await startCollector();
    onTestFinished(collector.stop);
    // A collector on this machine is refused, so only the test leads there.
    const replacements: Replacements = {
      sendSyslog: (_host, port, messages) => sendSyslogTls('localhost', port, messages),
    };
    const exporter = started(replacements);
    // With a batch of 2 the second event sends both at once, ahead of the default interval of 10
    // seconds. The restarted service reads the same batch size from the database.
    exporter.updateConfiguration({ ...syslog, port: collector.port, batchSize: 2 });
    // The first text has 7 characters but 10 bytes in UTF-8, so a frame length counted in
    // characters would be too short.
    const events = [
      recordAudit({ action: 'Task Created', newValue: 'für 5 €' }),
      recordAudit({ action: 'Task Renamed' }),
    ];
    const arrived = () => expect(collector.messages()).toEqual(events.map(toRfc5424));
    await vi.waitFor(arrived);

    await restart(exporter, replacements);
    events.push(recordAudit({ action: 'Task Moved' }), recordAudit({ action: 'Task Removed' }));
    await vi.waitFor(arrived);
  }

  test('a reader of its frames', () => deliver(startFrameReader));
  test.runIf(hasRsyslog)('rsyslog', () => deliver(startRsyslog), 20_000);
});

test('events wait for a full batch or for the interval, and stay until they are delivered', async () => {
  // setImmediate stays real, since stopping the exporter waits for it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const bodies: unknown[] = [];
  let status = 202;
  const exporter = started({
    fetch: async (url, init, options) => {
      expect([url, options.protocols]).toEqual([datadog.endpoint, ['https:']]);
      expect(new Headers(init.headers).get('dd-api-key')).toBe(datadog.apiKey);
      bodies.push(JSON.parse(String(init.body)));
      return new Response(null, { status });
    },
  });
  // Export is still off, so this event is not queued and must be absent from the first batch.
  recordAudit({ action: 'Before' });
  await vi.advanceTimersByTimeAsync(0);
  exporter.updateConfiguration({ ...datadog, batchSize: 3, flushIntervalSeconds: 5 });

  const first = recordAudit({ action: 'Line\nbreak' });
  // One event is less than the batch of 3, so only the interval of 5 seconds sends it: not at 4999
  // ms, but at 5000.
  await vi.advanceTimersByTimeAsync(4999);
  expect(bodies).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  const source = { ddsource: 'orvane', service: 'orvane-desktop', ddtags: 'env:desktop' };
  expect(bodies).toEqual([[{ ...first, ...source }]]);

  status = 503;
  // The third event fills a batch, which is refused. A refused batch stays in the queue, so all
  // four still wait, and the time of the earlier success is kept.
  for (const action of ['A', 'B', 'C', 'D']) recordAudit({ action });
  await vi.advanceTimersByTimeAsync(0);
  expect(exporter.status()).toMatchObject({
    queued: 4,
    lastSuccessAt: expect.any(String),
    lastError: 'Datadog returned HTTP 503.',
  });
  status = 202;
  // The failure has set the interval going again. The retry takes A, B and C; D alone is no full
  // batch and waits on.
  await vi.advanceTimersByTimeAsync(5000);
  expect(bodies.at(-1)).toMatchObject([{ action: 'A' }, { action: 'B' }, { action: 'C' }]);
  expect(exporter.status()).toMatchObject({ queued: 1, lastError: null });
});

describe('a collector that sends the events to a page', () => {
  trustLocalServers();

  test('has not taken them', async () => {
    // After a 302 a client repeats the POST as a GET, which the sign-in page would answer with
    // 200. Taking that for success would remove an event that the collector never took.
    const server = createServer({ cert: certificate, key: certificate }, ({ url }, response) => {
      if (url === '/sign-in') response.end('Who are you?');
      else response.writeHead(302, { location: '/sign-in' }).end();
    }).listen(0, 'localhost');
    onTestFinished(() => void server.close());
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    const exporter = started({});
    exporter.updateConfiguration({ ...datadog, endpoint: `https://localhost:${port}/logs` });
    recordAudit({ action: 'Task Created' });
    await vi.waitFor(() => expect(exporter.status().queued).toBe(1));
    expect(await exporter.flush()).toBe(false);
    expect(exporter.status()).toMatchObject({
      queued: 1,
      lastError: expect.stringContaining(`moved to https://localhost:${port}/sign-in`),
    });
    exporter.updateConfiguration({ ...datadog, enabled: false });
  });
});

test('when too many events wait the oldest are lost, even while they are being sent', async () => {
  const answers: ((response: Response) => void)[] = [];
  const bodies: { action: string }[][] = [];
  const exporter = started({
    fetch: (_url, init) => {
      bodies.push(JSON.parse(String(init.body)));
      return new Promise((resolve) => answers.push(resolve));
    },
  });
  exporter.updateConfiguration({ ...datadog, batchSize: 100 });
  // The events share an id, but each copy made below is its own object, and the service removes a
  // delivered batch by object.
  const event = { id: 'AE1', timestamp: '', actor: '', oldValue: null, newValue: null, source: '' };
  // Event 99 fills the first batch, 0 to 99, which stays queued while it is under way. Event 1000
  // finds 1000 waiting and pushes out event 0.
  for (let count = 0; count < 1001; count++) exporter.enqueue({ ...event, action: `${count}` });
  expect(exporter.status()).toMatchObject({ queued: 1000, dropped: 1 });

  answers[0]?.(new Response());
  // Of the 100 delivered, event 0 had already been dropped, so 99 leave the queue: 1000 - 99 =
  // 901, from event 100 on.
  await vi.waitFor(() => expect(exporter.status().queued).toBe(901));
  void exporter.flush();
  expect(bodies.map(([oldest]) => oldest?.action)).toEqual(['0', '100']);
  // With export off, the stop at the end does not start on the 801 events that remain. The open
  // request must still be answered, since stopping waits for it.
  exporter.updateConfiguration({ ...datadog, enabled: false });
  answers[1]?.(new Response());
});

test('what still waits when the application quits is sent first, the last event too', async () => {
  const sent: string[] = [];
  const exporter = started({
    fetch: async (_url, { body }) => {
      sent.push(...JSON.parse(String(body)).map(({ action }: { action: string }) => action));
      await delay(10);
      return new Response();
    },
  });
  exporter.updateConfiguration({ ...datadog, batchSize: 2, flushIntervalSeconds: 300 });
  for (const action of ['A', 'B', 'C', 'D', 'E']) recordAudit({ action });
  // Not awaited yet: the service keeps its subscription for one more turn of the event loop, in
  // which 'Quit' is still queued.
  const stopped = exporter.stop();
  recordAudit({ action: 'Quit' });
  await stopped;
  expect(sent).toEqual(['A', 'B', 'C', 'D', 'E', 'Quit']);
});

test('a stored key survives a restart and a change without a key, until syslog replaces Datadog', async () => {
  const exporter = started({});
  const { apiKey, ...withoutKey } = datadog;
  expect(() => exporter.updateConfiguration(withoutKey)).toThrow('A Datadog API key is required.');
  exporter.updateConfiguration(datadog);

  const next = await restart(exporter, {});
  const status = next.updateConfiguration({ ...withoutKey, batchSize: 10 });
  expect(status.configuration).toMatchObject({ enabled: true, hasApiKey: true, batchSize: 10 });
  expect(JSON.stringify([status, settingsRepo.all()])).not.toContain(apiKey);

  expect(next.updateConfiguration(syslog).configuration).toEqual({
    ...syslog,
    port: 6514,
    service: 'orvane-desktop',
    environment: 'desktop',
    batchSize: 50,
    flushIntervalSeconds: 10,
    hasApiKey: false,
  });
  // Syslog keeps no key, so the stored one is gone and a Datadog draft has to bring its own again.
  expect(() => next.updateConfiguration(withoutKey)).toThrow('A Datadog API key is required.');
});

test.each<[Partial<AuditExportDraft>, string]>([
  [{ endpoint: 'http://logs.example.org' }, 'Datadog audit export requires an HTTPS endpoint.'],
  [{ endpoint: 'logs.example.org' }, 'Datadog audit export requires an HTTPS endpoint.'],
  [{ endpoint: 'https://169.254.169.254' }, 'Audit export endpoint may not target a link-local'],
  ...['localhost', '127.0.0.1', '169.254.169.254', ' ', 'logs.example.org/a'].map(
    (endpoint): [Partial<AuditExportDraft>, string] => [
      { ...syslog, endpoint },
      'Syslog TLS requires a non-local DNS hostname or IP address.',
    ],
  ),
  [{ ...syslog, port: 70_000 }, 'Syslog TLS port must be between 1 and 65535.'],
])('%j is refused', (part, message) => {
  // The part is laid over a valid Datadog draft, key included, so the part alone is the reason for
  // the refusal.
  const exporter = new AuditExporterService();
  expect(() => exporter.updateConfiguration({ ...datadog, ...part })).toThrow(message);
  expect(exporter.status().configuration.enabled).toBe(false);
});

test('a stored configuration counts as far as it is of use', () => {
  const key = 'governance.audit-export.config.v1';
  // Written past the checks of an update, so the limits apply on loading: 500 becomes 100 and 0
  // becomes 1.
  settingsRepo.set(key, JSON.stringify({ ...syslog, batchSize: 500, flushIntervalSeconds: 0 }));
  expect(new AuditExporterService().status().configuration).toMatchObject({
    batchSize: 100,
    flushIntervalSeconds: 1,
  });
  // Broken JSON gives the defaults. It takes a new service to see it, as a service reads the
  // stored settings only once.
  settingsRepo.set(key, '{');
  expect(new AuditExporterService().status().configuration.enabled).toBe(false);
});
