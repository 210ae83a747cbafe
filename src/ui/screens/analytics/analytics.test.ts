/*
 * Checks the analytics screen from its plain functions up to the whole component. The first groups
 * pass fixed dates and small hand-made tasks or rows to the period, figure, export and usage-table
 * functions. The component tests work through a fake bridge: it answers requests with prepared
 * data, pushes events with `tell`, and gives back what the screen sent through `payloadsOf`. The
 * answers have to be registered before the component is created, and `open` waits for the first
 * figures before it clicks anything.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { DEFAULT_CONFIGURATION, type CostBreakdownRow } from '#shared/governance/cost-quality';
import type { Task } from '#shared/records/task';

import { ToastService } from '../../services/toast';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import AnalyticsComponent from './analytics';
import { toCsv, toJson, toReport } from './exports';
import { buildDailyBuckets, statsOf } from './figures';
import { filteredBreakdown } from './governance/usage-table';
import { customPeriod, periodOf } from './period';

/**
 * The facts are spread last, so a test can override any default, including the id. The cast lets
 * the tests leave out fields of Task that they don't need.
 */
const task = (createdAt: Date, facts: Partial<Task> = {}) =>
  ({
    id: 'T1',
    name: 'Report',
    status: 'COMPLETED',
    createdAt: createdAt.toISOString(),
    startedAt: null,
    completedAt: null,
    ...facts,
  }) as Task;
/**
 * Months count from zero, so this is March 10, 2027, at 15:00 local time. An hour in the middle of
 * the day shows that periods are widened to whole days.
 */
const wednesday = new Date(2027, 2, 10, 15);

describe('periods', () => {
  // Each row has the key, the first and the last day as [month from zero, day], and the number of
  // days. Weeks run from Sunday to Saturday: for March 10 this week is March 7 to 13, and last
  // week begins on February 28, across the end of a month.
  it.each([
    ['today', [2, 10], [2, 10], 1],
    ['week', [2, 7], [2, 13], 7],
    ['last-week', [1, 28], [2, 6], 7],
    ['month', [2, 1], [2, 31], 31],
  ] as const)('%s has whole days by the calendar', (key, [month, first], [end, last], days) => {
    const period = periodOf(key, wednesday);
    expect(period.from).toEqual(new Date(2027, month, first));
    // The end is the last millisecond of the last day, not midnight of the next, so both ends
    // belong to the period.
    expect(period.to).toEqual(new Date(2027, end, last, 23, 59, 59, 999));
    expect(buildDailyBuckets([], period)).toHaveLength(days);
  });

  it('draws the first 60 days of a longer one, and none of one that ends before it begins', () => {
    // January 1 to March 31 is 90 days, of which 60 get a bucket.
    expect(buildDailyBuckets([], customPeriod('2027-01-01', '2027-03-31')!)).toHaveLength(60);
    expect(buildDailyBuckets([], customPeriod('2027-01-02', '2027-01-01')!)).toEqual([]);
    expect(customPeriod('', '2027-01-01')).toBeUndefined();
  });
});

describe('figures', () => {
  const filtered = [
    task(wednesday),
    task(wednesday, { status: 'FAILED' }),
    task(wednesday, { status: 'BLOCKED' }),
    task(wednesday, { status: 'QUEUED' }),
  ];
  const period = periodOf('today', wednesday);
  // The second argument is the number of tasks in the time before, so the delta is 4 - 1 = 3.
  const stats = statsOf(filtered, 1);

  it('compare a period with the time before it', () => {
    // The rates are shares of all four tasks, 1 / 4 = 0.25, not of the finished ones. Only one of
    // BLOCKED and QUEUED counts as active, so completed, failed and active need not add up to the
    // total.
    expect(stats).toEqual({
      total: 4,
      completed: 1,
      failed: 1,
      active: 1,
      successRate: 0.25,
      failRate: 0.25,
      totalDelta: 3,
    });
    expect(buildDailyBuckets(filtered, period)).toMatchObject([
      { label: 'Mar 10', date: '2027-03-10', total: 4, completed: 1, failed: 1 },
    ]);
  });

  it('leave as files that run nothing in a spreadsheet or a page', () => {
    // The name has a leading "=", which a spreadsheet would take for a formula, quotes that CSV
    // has to double, and characters that mean markup in HTML.
    const tasks = [task(wednesday, { name: '=1+"2"<b>&' })];
    // The apostrophe in front turns the formula into text. Markup characters stay as they are
    // here, because they mean nothing in CSV.
    expect(toCsv({ period, stats, tasks })).toContain(`T1,"'=1+""2""<b>&",COMPLETED,`);
    expect(toReport({ period, stats, tasks })).toContain('<td>=1+"2"&lt;b&gt;&amp;</td>');
    const json = JSON.parse(toJson({ period, stats, tasks }, wednesday));
    expect(Object.keys(json)).toEqual(['exportedAt', 'range', 'stats', 'tasks']);
    // A task that never started still has its `startedAt` key, with null, and a dash for its
    // duration.
    expect(json.tasks[0]).toMatchObject({ id: 'T1', startedAt: null, duration: '–' });
  });
});

it('finds usage by type, and puts what has no rate last', () => {
  const row = (scopeName: string, successRate: number | null) =>
    ({ scopeType: 'model', scopeId: scopeName, scopeName, successRate }) as CostBreakdownRow;
  const rows = [row('a', null), row('b', 0.2), row('c', 0.9)];
  // None of the names contains "model", so the rows are found by their type alone, with case and
  // outer spaces ignored.
  const query = { search: ' MODEL ', scopeFilter: 'ALL', sortField: 'success' } as const;
  const names = filteredBreakdown(rows, { ...query, sortDir: 'desc' }).map((r) => r.scopeName);
  // The row without a rate comes after 0.2, even though the order is descending.
  expect(names).toEqual(['c', 'b', 'a']);
});

describe('AnalyticsComponent', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let calls: number;

  beforeEach(() => {
    // The status answer reads this variable at each request, so a test can raise it and then
    // announce an update to make the screen load new figures.
    calls = 3;
    bridge = installFakeBridge();
    TestBed.configureTestingModule({ providers: windowProviders });
    // One completed and nine failed tasks, all created now, so they fall into the current week
    // with which the screen begins.
    bridge.answer('task:outcomes', () => ({
      tasks: Array.from({ length: 10 }, (_, index) =>
        task(new Date(), { id: `T${index}`, status: index === 0 ? 'COMPLETED' : 'FAILED' }),
      ),
      before: 0,
    }));
    // A function and not a fixed object, so that `calls` is read when the request comes. Saving
    // gets the same answer as loading.
    const status = () => ({
      canManage: true,
      month: '2027-03',
      configuration: DEFAULT_CONFIGURATION,
      totals: { calls, inputTokens: 10, outputTokens: 5, estimatedCostUsd: 0, unpricedCalls: 0 },
      quality: {
        completedTasks: 0,
        failedTasks: 0,
        successRate: null,
        buildSuccessRate: null,
        averageDurationMs: null,
      },
      budgets: [],
      recentDecisions: [],
      recentUsage: [],
      availableScopes: [{ scopeType: 'workspace', scopeId: 'local', scopeName: 'This computer' }],
      breakdown: [],
    });
    bridge.answer('costQuality:status', status);
    bridge.answer('costQuality:update-configuration', status);
  });
  afterEach(() => bridge.remove());

  async function open() {
    const fixture = TestBed.createComponent(AnalyticsComponent);
    const element: HTMLElement = fixture.nativeElement;
    // Settles the fixture and looks again until the text is there, since answers from the bridge
    // arrive asynchronously.
    const shows = (text: string) =>
      vi.waitFor(async () => {
        await fixture.whenStable();
        expect(element.textContent).toContain(text);
      });
    // Takes the first button whose text contains the label. If there is none, nothing is clicked,
    // and the test fails only at a later expectation.
    const click = async (label: string) => {
      const buttons = [...element.querySelectorAll('button')];
      buttons.find(({ textContent }) => textContent.includes(label))?.click();
      await fixture.whenStable();
    };
    // The calls come with the status answer, so their text shows that it has arrived before the
    // configuration is opened.
    await shows('3 calls');
    await click('Governance configuration');
    return { element, shows, click };
  }

  it('counts every run, also one that ends while somebody looks', async () => {
    const { element } = await open();
    // Without white space the pattern depends on the order of labels and numbers, not on the
    // layout of the template.
    const stats = () => element.querySelector('.stats')?.textContent.replace(/\s+/g, '');
    expect(stats()).toMatch(/TotalTasks10.*Completed1.*Failed9/);
    // T1 is already in the list as failed, so it is replaced and not added: the total stays 10
    // while 9 failed become 8. The second task is from February 2020, outside the period, and must
    // not change the count.
    bridge.tell('event:task-updated', task(new Date(), { id: 'T1', status: 'COMPLETED' }));
    bridge.tell('event:task-updated', task(new Date(2020, 1), { id: 'Old' }));
    await vi.waitFor(() => expect(stats()).toMatch(/TotalTasks10.*Completed2.*Failed8/));
  });

  it('keeps its period for whoever comes back from a task, and begins with this week otherwise', async () => {
    // Adds the routes to the providers from `beforeEach`. This has to happen before the harness
    // creates anything, because TestBed can't be configured afterwards.
    TestBed.configureTestingModule({
      providers: [
        provideRouter([
          { path: 'analytics', component: AnalyticsComponent },
          { path: '**', children: [] },
        ]),
      ],
    });
    const harness = await RouterTestingHarness.create('/analytics');
    // Asks the harness for its element each time, since leaving the route and coming back creates
    // a new one.
    const chosen = () =>
      harness.routeNativeElement?.querySelector('.ranges [aria-pressed=true]')?.textContent.trim();
    const buttons = () => [...(harness.routeNativeElement?.querySelectorAll('button') ?? [])];
    buttons()
      .find(({ textContent }) => textContent.includes('Last Week'))
      ?.click();
    await harness.navigateByUrl('/tasks/T1');
    await harness.navigateByUrl('/analytics');
    expect(chosen()).toBe('Last Week');
    // A detour to a page that is not a task gives up the chosen period.
    await harness.navigateByUrl('/home');
    await harness.navigateByUrl('/analytics');
    expect(chosen()).toBe('This Week');
  });

  it('raises the figures after a call, and keeps the rules that are being edited', async () => {
    const { element, shows, click } = await open();
    await click('Add');
    // The first "Add" belongs to prices, which name nothing yet.
    element.querySelectorAll('form')[1]?.dispatchEvent(new Event('submit'));
    await shows('workspace · $50/month · warn 80%');

    calls = 4;
    // The event carries no figures. It only makes the screen ask for the status again, which now
    // answers with 4 calls.
    bridge.tell('event:cost-quality-updated', { at: '' });
    await shows('4 calls');
    await shows('workspace · $50/month · warn 80%');
    await click('Save governance');
    // The lists have to match in length too: there was exactly one save, and the empty price from
    // the first "Add" is not in it.
    expect(bridge.payloadsOf('costQuality:update-configuration')).toMatchObject([
      { pricingRules: [], budgets: [{ scopeId: 'local', monthlyLimitUsd: 50 }] },
    ]);
  });

  it('saves a budget that was typed and not added, with its share in percent', async () => {
    const { element, click } = await open();
    const form = element.querySelectorAll('form')[1];
    const [limit, warning] = form!.querySelectorAll<HTMLInputElement>('[type=number]');
    for (const [field, value] of [
      [limit!, '5'],
      [warning!, '75'],
    ] as const) {
      // The value alone tells the component nothing; the change event does. The "Add" of this form
      // is deliberately not clicked, and 75 typed as percent is sent as the share 0.75.
      field.value = value;
      field.dispatchEvent(new Event('change'));
    }
    await click('Save governance');
    expect(bridge.payloadsOf('costQuality:update-configuration')).toMatchObject([
      {
        pricingRules: [],
        budgets: [{ scopeId: 'local', monthlyLimitUsd: 5, warningPercent: 0.75 }],
      },
    ]);
  });

  it('keeps a price that lacks its model, and says that it is not saved', async () => {
    const { element, click } = await open();
    const price = element.querySelector<HTMLInputElement>('qx-price-rules [type=number]');
    Object.assign(price ?? {}, { value: '3' });
    price?.dispatchEvent(new Event('change'));
    await click('Save governance');
    // One message is expected, and the typed price has to be in its field after the save.
    await vi.waitFor(() =>
      expect(TestBed.inject(ToastService).toasts()).toMatchObject([
        { body: expect.stringContaining('not part of it yet') },
      ]),
    );
    expect(price?.value).toBe('3');
  });
});
