/*
 * Drives the dashboard store against a fake bridge and checks which queries it sends, cancels and
 * repeats. Queries stay open until a test answers them by hand, which makes limits, late answers
 * and replaced requests visible. Request ids join the widget's id with a running number, so 'a:1'
 * tells both who asked and in which order. Tests open a dashboard, answer some queries, let the
 * promises settle and then compare the ids that were sent.
 */
import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { DashboardStore } from './dashboard-store';

/**
 * The id serves as the title too; what a test cares about goes into the second argument.
 */
const widget = (id: string, more = {}) => ({ id, type: 'kpi', title: id, ...more });

describe('DashboardStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  /** The queries that wait for an answer, by the id of their widget. */
  let answers: Map<string, (result: unknown) => void>;
  beforeEach(() => {
    bridge = installFakeBridge();
    answers = new Map();
    bridge.accept('dashboards:upsert');
    // 'a:1' is filed under 'a'. A newer query of the same widget replaces the older resolver, so a
    // test that needs the older one has to take it out beforehand.
    bridge.answer(
      'dashboards:queryData',
      (payload) =>
        new Promise((resolve) => answers.set(Object(payload).requestId.split(':')[0], resolve)),
    );
  });
  afterEach(() => bridge.remove());

  // The requested id is spread into the answer, so 'd1' and 'copy' load the same content as two
  // different dashboards.
  async function open(dashboard: object, values = {}) {
    bridge.answer('dashboards:get', (payload) => ({ ...Object(payload), ...dashboard }));
    const store = TestBed.inject(DashboardStore);
    await store.loadDashboard('d1', values);
    return store;
  }
  // A timeout fires after the waiting promise callbacks, so the store has dealt with an answer by
  // then.
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  const asked = () =>
    bridge.payloadsOf('dashboards:queryData').map((payload) => Object(payload).requestId);

  it('asks for four widgets at once, and for the next as soon as one is there', async () => {
    await open({ widgets: ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => widget(id)) });
    expect(asked()).toEqual(['a:1', 'b:2', 'c:3', 'd:4']);
    answers.get('c')?.({ type: 'scalar', value: 3 });
    await settle();
    expect(asked().slice(4)).toEqual(['e:5']);
  });

  it('drops the answer of a query that a newer one has replaced, and gives its place away', async () => {
    const store = await open({ widgets: ['a', 'b', 'c', 'd', 'e'].map((id) => widget(id)) });
    // Taken now, because the map will hold the resolver of the newer query later.
    const late = answers.get('a');
    store.executeWidgetQuery('a');
    expect(bridge.payloadsOf('dashboards:cancelQuery')).toEqual([{ requestId: 'a:1' }]);
    // The cancelled query frees a place that 'e' takes, since it waited longer. The new query of
    // 'a' has to wait until 'b' is answered.
    expect(asked()).toEqual(['a:1', 'b:2', 'c:3', 'd:4', 'e:5']);
    late?.({ type: 'scalar', value: 'old' });
    answers.get('b')?.({ type: 'scalar', value: 2 });
    await settle();
    // Still loading: the old value came in but was not taken as the answer to the new query.
    expect(store.widgetStates().get('a')).toMatchObject({ loading: true });
    answers.get('a')?.({ type: 'scalar', value: 'new' });
    await settle();
    expect(store.widgetStates().get('a')).toMatchObject({
      loading: false,
      result: { value: 'new' },
    });
  });

  it('ends what the widgets wait for when the user leaves', async () => {
    const store = await open({ widgets: ['a', 'b', 'c', 'd', 'e'].map((id) => widget(id)) });
    store.leave();
    await settle();
    expect(bridge.payloadsOf('dashboards:cancelQuery')).toEqual(
      ['a:1', 'b:2', 'c:3', 'd:4'].map((requestId) => ({ requestId })),
    );
    // 'e' was still waiting, and the places freed by cancelling must not send it.
    expect(asked()).toHaveLength(4);
  });

  it('never shows the data of one dashboard in a copy of it', async () => {
    const store = await open({ widgets: [widget('a')] });
    answers.get('a')?.({ type: 'scalar', value: 'mine' });
    await settle();
    // The second query of 'a' stays open here, so the value that is still shown comes from the
    // first one.
    await store.loadDashboard('d1');
    expect(store.widgetStates().get('a')?.result).toMatchObject({ value: 'mine' });
    // The copy has a widget with the same id 'a', so the id alone must not decide whether a result
    // is kept.
    await store.loadDashboard('copy');
    expect(store.widgetStates().get('a')?.result).toBeUndefined();
  });

  it('asks again only for widgets that use a changed filter', async () => {
    const source = (text: string) => ({ dataSource: { requestUrl: text } });
    const store = await open(
      {
        globalFilters: [
          { key: 'region', defaultValue: 'EU' },
          { key: 'team', defaultValue: 'A' },
        ],
        widgets: [
          widget('bound', {
            filterBindings: [{ globalFilterKey: 'region', targetFieldKey: 'country' }],
          }),
          widget('placed', source('https://example.test?in={{ filters.region.list }}')),
          widget('other', source('https://example.test?in={{regions}}')),
        ],
      },
      { team: 'B' },
    );
    // Values passed while loading win over defaults: team is B rather than A, while region keeps
    // its default EU.
    expect(store.globalFilterValues()).toEqual({ region: 'EU', team: 'B' });
    for (const answer of answers.values()) answer({ type: 'scalar', value: 1 });
    await settle();
    store.setGlobalFilter('region', 'US');
    // 'placed' names the filter inside an expression. 'other' names 'regions', which merely begins
    // with the key and must not match.
    expect(asked().slice(3)).toEqual(['bound:4', 'placed:5']);
    // The fourth payload is the new one of 'bound': its binding turns the region into a condition
    // on the field 'country'.
    expect(bridge.payloadsOf('dashboards:queryData')[3]).toMatchObject({
      globalFilterValues: { region: 'US', team: 'B' },
      query: { filters: [{ field: 'country', operator: 'equals', value: 'US' }] },
    });
  });

  it('asks again for widgets whose source takes a filter by its name', async () => {
    const sources = {
      tasks: { sourceType: 'internal', connectorId: 'tasks' },
      projects: { sourceType: 'internal', connectorId: 'projects' },
      tool: { sourceType: 'api', connectorId: 'shop' },
      other: { sourceType: 'api', connectorId: 'shop' },
      sql: { sourceType: 'sql', sqlQuery: 'SELECT * FROM pets WHERE status = :status' },
    };
    const widgets = Object.entries(sources).map(([id, dataSource]) => widget(id, { dataSource }));
    const store = await open({ widgets });
    // Four queries run at once, so the first round answers four and lets 'sql' go out, and the
    // second answers that one. Resolving the first four again has no effect.
    for (const count of [4, 5]) {
      for (const [id, answer] of [...answers].slice(0, count)) {
        answer({ type: 'scalar', openArguments: id === 'tool' ? ['status'] : ['page'] });
      }
      await settle();
    }
    store.setGlobalFilter('status', 'FAILED');
    // 'tool' is asked again because its answer listed 'status' among the open arguments. 'other'
    // has the same connector but listed just 'page'. 'tasks' listed 'page' too, so it is its
    // connector that counts.
    expect(asked().slice(5)).toEqual(['tasks:6', 'tool:7', 'sql:8']);
  });

  it('finds a filter in each form that sources name it in', async () => {
    const queries = [
      '@team',
      '$team',
      '{{ input.params.team }}',
      `{{ filters["team"] }}`,
      '@teams',
    ];
    const widgets = queries.map((sqlQuery, index) =>
      widget(`w${index}`, { dataSource: { sourceType: 'sql', sqlQuery } }),
    );
    const store = await open({ widgets });
    // Answers the first four; the fifth query goes out afterwards and needs the second loop.
    for (const answer of answers.values()) answer({ type: 'scalar' });
    await settle();
    for (const answer of answers.values()) answer({ type: 'scalar' });
    await settle();
    store.setGlobalFilter('team', 'B');
    expect(asked().slice(5)).toEqual(['w0:6', 'w1:7', 'w2:8', 'w3:9']);
  });

  it('asks once for a widget of which several filters change', async () => {
    const requestUrl = 'https://example.test?in={{region}}&of={{team}}';
    const store = await open({ widgets: [widget('both', { dataSource: { requestUrl } })] });
    store.setGlobalFilters({ region: 'US', team: 'B' });
    // Setting both filters in one call gives one new query that carries both values, not one for
    // each filter.
    expect(asked()).toEqual(['both:1', 'both:2']);
    expect(bridge.payloadsOf('dashboards:queryData')[1]).toMatchObject({
      globalFilterValues: { region: 'US', team: 'B' },
    });
  });

  it('lets a slow source come to its end while the others refresh by themselves', async () => {
    const store = await open({ widgets: [widget('slow'), widget('fast')] });
    answers.get('fast')?.({ type: 'scalar', value: 1 });
    await settle();
    store.refreshSettledWidgets();
    // 'slow' has no second request, as its first one is still open and would otherwise be started
    // over with each refresh.
    expect(asked()).toEqual(['slow:1', 'fast:2', 'fast:3']);
  });

  it('keeps what another window has edited when the interval changes', async () => {
    const store = await open({ name: 'Old', widgets: [] });
    // Stands for an edit made elsewhere after the store had loaded the dashboard as 'Old'.
    bridge.answer('dashboards:get', () => ({ id: 'd1', name: 'New', widgets: [widget('a')] }));
    await store.saveRefreshInterval(60);
    await store.saveRefreshInterval(60);
    // The saved definition has the new name and widget, so it was built on a fresh read. The list
    // has one entry, so repeating the same interval wrote nothing.
    expect(bridge.payloadsOf('dashboards:upsert')).toMatchObject([
      { id: 'd1', name: 'New', definition: { refreshInterval: 60, widgets: [{ id: 'a' }] } },
    ]);
  });

  it('reads the choices of a filter from its source', async () => {
    bridge.answer('dashboards:queryData', () => ({
      type: 'records',
      rows: [
        { ID: 2, name: 'Zurich' },
        { ID: 1, name: 'Aarhus' },
        { ID: 2, name: 'Again' },
        { ID: '', name: 'None' },
      ],
    }));
    const filter = { key: 'city', optionValueField: 'id', optionLabelField: 'name' };
    const store = await open({ globalFilters: [{ ...filter, dataSource: {} }] });
    await settle();
    // The column 'ID' is found although the filter says 'id', and numbers become strings. Of the
    // two rows with 2 the first gives the label, and the row with an empty value is left out.
    expect(store.filterOptions().get('city')).toEqual([
      { value: '1', label: 'Aarhus' },
      { value: '2', label: 'Zurich' },
    ]);
  });
});
