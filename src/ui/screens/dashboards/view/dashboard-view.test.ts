/*
 * Runs the dashboard page with a real router and a faked bridge, and judges it by what it shows,
 * asks for and writes into the address. Each test opens a board with one table, whose row click
 * carries the action under test. Tests that need another board replace the answers and navigate on
 * within the same router. As answers come asynchronously, each step has to settle before the page
 * is read.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter, withComponentInputBinding } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import type { WidgetAction } from '#shared/dashboards/definition';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { ToastService } from '../../../services/toast';
import DashboardViewComponent from './dashboard-view';

/**
 * The ampersand shows whether a value is encoded properly on its way into addresses. The second
 * row has neither url nor name.
 */
const rows = [
  { region: 'R&D', amount: 12, url: 'https://example.test/a', name: 'Sale of May' },
  { region: 'Other', amount: 3 },
];

describe('qx-dashboard-view', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => (bridge = installFakeBridge()));
  afterEach(() => bridge.remove());

  // Has to be called once per test, as it configures the test module. The id “gone” is answered
  // with null, any other with a board of that id. The region filter has the default “EU” and is
  // bound to the table.
  async function open(action: Partial<WidgetAction> = {}, address = '/dashboards/d1') {
    bridge.answer('dashboards:get', (payload) => {
      const { id } = Object(payload);
      if (id === 'gone') return null;
      return {
        id,
        name: `Board ${id}`,
        parentDashboards: [],
        globalFilters: [
          { key: 'region', label: 'Region', controlType: 'text_search', defaultValue: 'EU' },
        ],
        widgets: [
          {
            id: 'w',
            type: 'table',
            title: 'Sales',
            displayOptions: { actions: [{ trigger: 'on_row_click', ...action }] },
            filterBindings: [{ globalFilterKey: 'region', targetFieldKey: 'region' }],
          },
        ],
      };
    });
    bridge.answer('dashboards:queryData', () => ({
      type: 'records',
      columns: ['region', 'amount'],
      rows,
      totalRows: 2,
    }));
    TestBed.configureTestingModule({
      providers: [
        provideRouter(
          [
            { path: 'dashboards/:id', component: DashboardViewComponent },
            { path: '**', children: [] },
          ],
          withComponentInputBinding(),
        ),
      ],
    });
    const harness = await RouterTestingHarness.create(address);
    const router = TestBed.inject(Router);
    const page = () => harness.routeNativeElement as HTMLElement;
    // Gives answers and timers a few real milliseconds to arrive, then waits until Angular has
    // nothing left to do.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 5));
      await harness.fixture.whenStable();
    };
    await settle();
    return {
      page,
      settle,
      text: () => page().textContent,
      // Decoded, so that expectations can be written with a plain “R&D” instead of %26.
      address: () => decodeURIComponent(router.url),
      toasts: () =>
        TestBed.inject(ToastService)
          .toasts()
          .map(({ title }) => title),
      // A row that does not exist is skipped silently, so a test has to check an effect of the
      // click.
      async clickRow(row = 0) {
        page().querySelectorAll<HTMLElement>('tbody tr')[row]?.click();
        await settle();
      },
    };
  }
  // The latest request counts, since earlier ones were made with older filters.
  const lastQuery = () => Object(bridge.payloadsOf('dashboards:queryData').at(-1));

  it('shows a dashboard with its data, and takes its filters from the address', async () => {
    const { text, address } = await open({}, '/dashboards/d1?f.region=US');
    expect(text()).toMatch(/Board d1.*Updated just now.*Sales.*R&D.*12/s);
    // The address goes before the default of the filter, which would be “EU”.
    expect(lastQuery().globalFilterValues).toEqual({ region: 'US' });
    expect(address()).toBe('/dashboards/d1?f.region=US');
  });

  it('says when there is no such dashboard', async () => {
    const { text } = await open({}, '/dashboards/gone');
    expect(text()).toContain('Dashboard Not Found');
  });

  // Widgets a and b fail with the same text and share one notice, while c fails alone and keeps
  // its own message.
  it('says once what keeps several widgets from their data, and tries them again together', async () => {
    const { page, settle, text } = await open();
    bridge.answer('dashboards:get', () => ({
      id: 'd2',
      name: 'Offline',
      parentDashboards: [],
      widgets: ['a', 'b', 'c'].map((id) => ({ id, type: 'table', title: id })),
    }));
    bridge.answer('dashboards:queryData', (payload) => {
      // The request id begins with the id of the widget, which tells here who is asking.
      const isOther = Object(payload).requestId.startsWith('c');
      return Promise.reject(new Error(isOther ? 'No such table.' : 'The source is offline.'));
    });
    // The route stays the same and only its id changes, so this also covers a page that goes from
    // one board to the next.
    await TestBed.inject(Router).navigateByUrl('/dashboards/d2');
    await settle();
    expect(text().match(/The source is offline/g)).toHaveLength(1);
    expect(text()).toMatch(/No such table.*Retry.*2 widgets could not load.*Retry/s);

    const asked = bridge.payloadsOf('dashboards:queryData').length;
    bridge.answer('dashboards:queryData', () => ({ type: 'records', columns: [], rows: [] }));
    page().querySelector<HTMLElement>('qx-outage-notices button')?.click();
    await settle();
    // Two more requests, for a and b; c is not part of the outage and is not asked again.
    expect(bridge.payloadsOf('dashboards:queryData')).toHaveLength(asked + 2);
    expect(text()).not.toContain('could not load');
  });

  it('shows days of a table as its column writes them', async () => {
    const { settle, text } = await open({});
    const tableColumns = [{ key: 'due', type: 'date_time', formatting: { type: 'full_date' } }];
    bridge.answer('dashboards:get', () => ({
      id: 'd3',
      name: 'Bills',
      parentDashboards: [],
      widgets: [{ id: 'w', type: 'table', title: 'Bills', displayOptions: { tableColumns } }],
    }));
    // The first date could be read either way round, but the second can only start with the day.
    // So the first has to be January 5 and not May 1.
    const rows = [{ due: '05/01/2027' }, { due: '31/01/2027' }];
    bridge.answer('dashboards:queryData', () => ({ type: 'records', columns: ['due'], rows }));
    await TestBed.inject(Router).navigateByUrl('/dashboards/d3');
    await settle();
    expect(text()).toMatch(/January 5, 2027.*January 31, 2027/s);
  });

  it('filters by a record, keeps that in the address, and lets go on a second click', async () => {
    const { clickRow, address, toasts } = await open({
      targetType: 'cross_filter',
      targetFilterKey: 'region',
    });
    // The first click replaces the default “EU” with the region of the row, and the query filters
    // by it.
    await clickRow();
    expect(lastQuery().query.filters).toMatchObject([{ field: 'region', value: 'R&D' }]);
    expect(address()).toBe('/dashboards/d1?f.region=R&D');
    // The same row again clears the filter entirely: the default does not come back.
    await clickRow();
    expect(lastQuery().query.filters).toEqual([]);
    expect(toasts()).toEqual(['Filtered by Region: R&D', 'Region filter cleared']);
  });

  // The two buttons write different files: the one of the widget has the keys of the columns as
  // its header, the one of the table their labels and a name ending in _export.
  it('saves all data of a widget, and the rows that its table shows', async () => {
    bridge.answer('dashboards:saveFile', () => ({ path: '/home/me/sales.csv' }));
    const { page, settle, toasts } = await open();
    for (const title of ['Download data (CSV)', 'Export CSV']) {
      page().querySelector<HTMLElement>(`[title="${title}"]`)?.click();
      await settle();
    }
    expect(bridge.payloadsOf('dashboards:saveFile')).toEqual([
      { name: 'Sales', extension: 'csv', content: 'region,amount\r\nR&D,12\r\nOther,3\r\n' },
      {
        name: 'Sales_export',
        extension: 'csv',
        content: 'Region,Amount\r\nR&D,12\r\nOther,3\r\n',
      },
    ]);
    expect(toasts()).toEqual(['Data downloaded', 'Data downloaded']);
  });

  // The faked source holds 120 records and honours the limit of each query, so the last ones are
  // reached only if the page asks again with a higher limit.
  it('searches, sorts and saves all records, and not only those that the limit leaves', async () => {
    const { page, settle } = await open();
    const all = Array.from({ length: 120 }, (_, n) => ({ region: `R${n}`, amount: n }));
    bridge.accept('dashboards:saveFile');
    bridge.answer('dashboards:queryData', (payload) => {
      const rows = all.slice(0, Object(payload).query.limit);
      return { type: 'records', columns: ['region', 'amount'], rows, totalRows: all.length };
    });
    const click = async (selector: string) => {
      page().querySelector<HTMLElement>(selector)?.click();
      await settle();
    };
    // The board was opened with the two sample rows; this loads from the new answer.
    await click('[title="Refresh data"], [aria-label="Refresh data"]');
    const body = () => page().querySelector('tbody')?.textContent;
    expect(body()).not.toContain('R119');
    // The second click on the header turns the order round, so the largest amount comes first.
    // R119 was not loaded before, which proves that sorting went beyond the rows at hand.
    await click('th:nth-child(2) button');
    await click('th:nth-child(2) button');
    expect(body()).toMatch(/^\s*R119/);
    const search = page().querySelector<HTMLInputElement>('qx-table-widget input');
    search!.value = 'r77';
    // Setting the value by script fires no event, so the page has to be told.
    search!.dispatchEvent(new Event('input'));
    await settle();
    // The search ignores case and leaves the one matching row.
    expect(body()).toMatch(/^\s*R77\s*77\s*$/);
    await click('[title="Download data (CSV)"]');
    const { content } = Object(bridge.payloadsOf('dashboards:saveFile').at(-1));
    // One header and 120 records, although the search leaves a single row on the screen.
    expect(content.trim().split('\r\n')).toHaveLength(121);
  });

  it('opens no app when none was chosen for a button', async () => {
    // An app is available, so the dialog must not fall back to the first one in the list when the
    // id is empty.
    bridge.answer('apps:list', () => [{ id: 'a1', name: 'Delete Task', formFields: [] }]);
    const { clickRow } = await open({ targetType: 'open_app', targetAppId: '' });
    await clickRow();
    const dialog = document.querySelector('qx-app-action-dialog')?.textContent;
    expect(dialog).toContain('No app is chosen');
    expect(dialog).not.toContain('Delete Task');
  });

  it('shows all of a record under its own name', async () => {
    const { clickRow } = await open({ targetType: 'view_payload', label: 'Inspect' });
    await clickRow();
    // The name of the record is the heading, not the label “Inspect” of the action.
    expect(document.querySelector('qx-record-dialog h2')?.textContent).toBe('Sale of May');
  });

  it('leads to another dashboard with values of the record, and back', async () => {
    // The first parameter is a template and resolves to “R&D”; the second points to a field that
    // the row lacks and must not turn up in the address.
    const { clickRow, page, address } = await open({
      targetType: 'drill_through',
      targetDashboardId: 'd2',
      drillParameters: { region: '{{ row.region }}', missing: 'row.none' },
    });
    await clickRow();
    expect(address()).toBe('/dashboards/d2?f.region=R&D');
    expect(lastQuery().globalFilterValues).toEqual({ region: 'R&D' });
    // The link back comes from the drill-through itself, as the answered board names no parents.
    const back = page().querySelector<HTMLAnchorElement>('header a');
    expect([back?.title, back?.getAttribute('href')]).toEqual([
      'Back to Board d1',
      '/dashboards/d1',
    ]);
  });

  // A value inside a longer address is encoded, so its ampersand cannot start a new parameter. An
  // expression that provides the beginning or the whole of the address is left as it is.
  it.each([
    ['https://example.test/?q={{ row.region }}&n=1', 'https://example.test/?q=R%26D&n=1'],
    ['{{ row.url }}?full', 'https://example.test/a?full'],
    ['row.url', 'https://example.test/a'],
  ])('opens %s', async (url, opened) => {
    // Keeps the test from opening a real window, and records the arguments.
    const openWindow = vi.spyOn(window, 'open').mockReturnValue(null);
    const { clickRow } = await open({ targetType: 'open_url', url });
    await clickRow();
    expect(openWindow.mock.calls).toEqual([[opened, '_blank', 'noopener,noreferrer']]);
    openWindow.mockRestore();
  });

  it('starts a workflow with values of the record', async () => {
    bridge.accept('task:create');
    const { clickRow, toasts } = await open({
      targetType: 'run_workflow',
      targetWorkflowId: 'wf',
      label: 'Restock',
      workflowArguments: { amount: 'row.amount', note: 'For {{row.region}}' },
    });
    await clickRow();
    // A bare expression keeps the type of its value, so the amount arrives as the number 12. A
    // template within a text gives text.
    expect(bridge.payloadsOf('task:create')).toEqual([
      { name: 'Restock · Board d1', workflowId: 'wf', input: { amount: 12, note: 'For R&D' } },
    ]);
    expect(toasts()).toEqual(['Restock started']);
  });
});
