/*
 * Runs the alert monitor against stored dashboards and real widget queries, with only the sending
 * of notifications replaced. Each step stores a dashboard with another load and calls `check`
 * directly, without timers. The monitor keeps its states in the settings, so the order of the
 * stored loads decides what counts as a change.
 */
import { beforeEach, expect, it, vi } from 'vitest';

import { dashboardRepo } from '../../database/repos/dashboard-repo';
import { notificationService } from '../../notifications/notification-service';
import { useDashboards } from '../dashboards.fixture';
import { DashboardAlertMonitor } from './dashboard-alert-monitor';

useDashboards();

const dispatch = vi.spyOn(notificationService, 'dispatch').mockResolvedValue();
// `mockClear` forgets the calls but keeps the resolved value. The `void` matters: Vitest would
// take a returned function, which the mock is, for a cleanup and call it.
beforeEach(() => void dispatch.mockClear());

/**
 * A load of 500 passes both limits and is expected to carry the label of the first. A load of 20
 * passes only the second, which has no label, so the title says "critical".
 */
const LIMITS = [
  { operator: 'greater_than', value: 100, statusVariant: 'danger', badgeLabel: 'Far too high' },
  { operator: 'greater_than', value: 10, statusVariant: 'danger' },
];

interface Watched {
  readonly type?: string;
  readonly thresholds?: readonly object[];
  readonly channels?: readonly string[];
}

/** Stores a dashboard whose one widget shows the largest load of a region. */
function store(
  id: string,
  rawJson: string,
  { type = 'kpi', thresholds = LIMITS, channels }: Watched = {},
) {
  const widget = {
    id: 'w',
    type,
    title: 'Load',
    dataSource: { sourceType: 'json', jsonMode: 'raw', rawJson },
    query: { metricFields: [{ field: 'load', aggregation: 'max' }] },
    filterBindings: [{ globalFilterKey: 'region', targetFieldKey: 'region' }],
    displayOptions: { thresholds, alert: { enabled: true, channels } },
  };
  // The default keeps only the North record, so the 1000 of South never raises an alert. The blank
  // default has to be left out of the filter values.
  const globalFilters = [
    { key: 'region', defaultValue: 'North' },
    { key: 'empty', defaultValue: '' },
  ];
  dashboardRepo.upsert({ id, name: id, definition: { widgets: [widget], globalFilters } });
}

const loads = (north: number) =>
  JSON.stringify([
    { region: 'North', load: north },
    { region: 'South', load: 1000 },
  ]);

it('tells once when a value becomes critical, and once when it recovers', async () => {
  const monitor = new DashboardAlertMonitor();
  const titles: (string | undefined)[] = [];
  // What is critical from the start is no news, and neither no value nor a failure is a recovery.
  for (const data of [loads(50), loads(5), loads(20), loads(200), '[]', 'no JSON', loads(5)]) {
    store('Servers', data);
    const [transition] = await monitor.check();
    // Without a transition this pushes undefined, so the title of an earlier call is not counted
    // twice.
    titles.push(transition && dispatch.mock.lastCall?.[1].title);
  }
  // 50 is critical but only recorded, 5 recovers, 20 is critical again and 200 changes nothing.
  // The empty list and the broken JSON leave the stored state critical, so the last 5 is a
  // recovery.
  expect(titles).toEqual([
    undefined,
    'Load is back to normal — 5',
    'Load: critical — 20',
    undefined,
    undefined,
    undefined,
    'Load is back to normal — 5',
  ]);
  expect(dispatch).toHaveBeenCalledTimes(3);
  expect(dispatch.mock.calls[1]).toEqual([
    ['toast', 'desktop'],
    {
      title: 'Load: critical — 20',
      body: 'Servers · Load is 20, past its critical threshold.',
      level: 'error',
    },
  ]);
});

it('tells what became critical while Orvane was closed', async () => {
  store('Servers', loads(5));
  await new DashboardAlertMonitor().check();
  store('Servers', loads(50));
  // A new monitor has no memory of its own: it finds "normal" in the settings and reports the
  // change. The next one finds "critical" and stays silent.
  expect(await new DashboardAlertMonitor().check()).toMatchObject([{ state: 'critical' }]);
  expect(await new DashboardAlertMonitor().check()).toEqual([]);
});

it('watches only what can be critical, each dashboard for itself', async () => {
  const monitor = new DashboardAlertMonitor();
  const warning = [{ operator: 'greater_than', value: 10, statusVariant: 'warning' }];
  const all = (load: number) => {
    store('Mail', loads(load), { type: 'gauge', channels: ['sms', 'email'] });
    store('Table', loads(load), { type: 'table' });
    store('Warning', loads(load), { thresholds: warning });
  };
  all(5);
  await monitor.check();
  all(500);
  store('New', loads(500));
  const running = monitor.check();
  // The first check is still waiting for its queries, so this second call returns at once with
  // nothing.
  expect(await monitor.check()).toEqual([]);
  // Table has a type that is not watched, Warning has no danger threshold, and New is seen for the
  // first time.
  expect((await running).map(({ dashboard }) => dashboard.id)).toEqual(['Mail']);
  expect(dispatch.mock.calls).toMatchObject([[['email'], { title: 'Load: Far too high — 500' }]]);
});
