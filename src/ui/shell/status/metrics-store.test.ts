/*
 * Runs the store against a fake bridge whose answers and events the tests control. The cases cover
 * what remains after a failure, and which value wins when loads, single requests and reports
 * overlap. The answers set before each test are good ones, and a test replaces just those it
 * needs.
 */
import { TestBed } from '@angular/core/testing';

import type { DashboardMetrics, SystemHealth } from '#shared/channels/metrics';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { MetricsStore } from './metrics-store';

const fail = (message: string) => {
  throw new Error(message);
};
/**
 * A stub with a single figure, enough to tell one answer from another.
 */
const counts = (activeTasks: number) => ({ activeTasks }) as DashboardMetrics;

describe('MetricsStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: MetricsStore;

  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('metrics:dashboard', () => counts(1));
    bridge.answer('metrics:system', () => ({ queueSize: 1 }));
    bridge.answer('metrics:health', () => ({ database: 'up' }));
    bridge.answer('metrics:hardware', () => ({ cpuCount: 8 }));
    store = TestBed.inject(MetricsStore);
  });
  afterEach(() => bridge.remove());

  it('keeps what it knows beside the failure, which hardware alone does not make', async () => {
    // This first load succeeds, so there are good values for the later failures to leave in place.
    await store.load();
    bridge.answer('metrics:hardware', () => fail('No disk.'));
    await store.load();
    expect([store.hardware()?.cpuCount, store.hardwareError()]).toEqual([8, 'No disk.']);

    bridge.answer('metrics:dashboard', () => fail('No counts.'));
    bridge.answer('metrics:health', () => fail('No health.'));
    // The hardware still fails here, but its 'No disk.' is not part of the message.
    await expect(store.load()).rejects.toThrow('No counts. No health.');
    expect(store.dashboard()).toEqual(counts(1));
    bridge.answer('metrics:dashboard', () => counts(2));
    bridge.answer('metrics:health', () => ({ database: 'up' }));
    // Resolves although the hardware goes on failing, and the good answer clears the dashboard's
    // error.
    await store.load();
    expect([store.dashboard(), store.dashboardError()]).toEqual([counts(2), '']);
  });

  it('takes a report for newer than the load that it interrupts', async () => {
    bridge.answer('metrics:dashboard', () => fail('Too late.'));
    // Not awaited, so both reports below arrive while the load is under way. Its failed dashboard
    // answer must then neither replace the 7 nor leave an error.
    const load = store.load();
    bridge.tell('event:metrics-updated', counts(7));
    bridge.tell('event:health-changed', { database: 'down' } as SystemHealth);
    await load;
    expect([store.dashboard(), store.dashboardError()]).toEqual([counts(7), '']);
    expect(store.health()?.database).toBe('down');
  });

  it('applies the newest request only', async () => {
    const answers = [1, 2, 3].map(() => Promise.withResolvers<object>());
    let asked = 0;
    // Each question takes the next promise: the first load gets index 0, the second load 1, and
    // the refresh 2.
    bridge.answer('metrics:system', () => answers[asked++]?.promise);
    const first = store.load();
    const second = store.load();
    answers[0]?.resolve({ queueSize: 1 });
    await first;
    // The first load has its answer but is outdated, so it writes nothing and leaves the loading
    // flag to the second.
    expect([store.system(), store.loading()]).toEqual([null, true]);

    const refresh = store.refreshSystem();
    answers[1]?.resolve({ queueSize: 2 });
    await second;
    // The second load ends the loading, yet its figure of 2 is dropped because the refresh asked
    // later.
    expect([store.system(), store.loading()]).toEqual([null, false]);
    answers[2]?.resolve({ queueSize: 3 });
    await refresh;
    expect(store.system()?.queueSize).toBe(3);
  });
});
