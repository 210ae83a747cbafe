/*
 * Opens the settings and the wizard of a widget as a user would and checks what they close with. A
 * fake bridge answers the IPC calls and records their payloads. The helpers find controls by their
 * visible name, act on them and wait for rendering, so a test reads as a list of steps. Two tables
 * at the end check plain functions without a dialog: reading and writing name-value lines, and
 * recommending a widget type.
 */
import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import type { DashboardWidget } from '#shared/dashboards/definition';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';

import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { windowProviders } from '../../../../shell/window-providers';
import { openWidgetSettings, openWidgetWizard } from './open-widget-dialogs';
// The dialogs are loaded on demand, which takes its time on a busy machine.
import './settings/widget-properties-drawer';
import { NAME_VALUE_LINES } from './settings/name-values';
import { recommendWidgetType } from './wizard/widget-wizard';
import './wizard/widget-wizard-dialog';

/**
 * What each source answers unless a test says otherwise. The wizard test counts these three, and
 * the column test uses their keys and labels.
 */
const FIELDS = [
  { key: 'id', label: 'Id', dataType: 'number' },
  { key: 'status', label: 'Status', dataType: 'string' },
  { key: 'amount', label: 'Amount', dataType: 'number' },
];

/**
 * One endpoint with parameters both blank and preset, one that needs a second path parameter, and
 * one POST, which the wizard must not offer.
 */
const ENDPOINTS = [
  {
    id: 'list-orders',
    name: 'List orders',
    method: 'GET',
    path: '/stores/{store}/orders',
    params: [
      { key: 'Status', value: '' },
      { key: 'text', value: '' },
      { key: 'format', value: 'json' },
    ],
  },
  { id: 'get-order', name: 'Get an order', method: 'GET', path: '/stores/{store}/orders/{order}' },
  { id: 'add-order', name: 'Add an order', method: 'POST', path: '/orders' },
];

describe('the dialogs of a widget', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Loads both dialogs ahead, as settle() waits too briefly to count on for a first import.
  beforeAll(async () => {
    await import('./settings/widget-properties-drawer');
    await import('./wizard/widget-wizard-dialog');
  });
  // Each test gets a new bridge. A test can answer a channel again to replace what is set here.
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('dashboards:discoverSchema', () => ({ fields: FIELDS }));
    bridge.answer('dashboards:list', () => []);
    bridge.answer('workflow:list', () => []);
    bridge.answer('integrations:list', () => [{ id: 'shop', name: 'Shop', endpoints: ENDPOINTS }]);
    bridge.answer('dataSources:list', () => [{ id: 'db', name: 'Sales', engine: 'postgres' }]);
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
  });
  // Some tests leave their dialog open. Since the helpers search the whole document, its controls
  // would be found by the next test.
  afterEach(() => {
    TestBed.inject(Dialog).closeAll();
    bridge.remove();
  });

  // The timer lets pending promises, such as answers of the bridge, run first. Only then does it
  // make sense to wait for Angular to finish rendering.
  const settle = async () => {
    await new Promise((resolve) => setTimeout(resolve, 20));
    await TestBed.inject(ApplicationRef).whenStable();
  };
  // Without an open dialog this is an empty string, so a check that some text is absent would pass
  // as well.
  const text = () => document.querySelector('.cdk-overlay-container')?.textContent ?? '';
  // Looks for a button or field whose aria-label or whole text is the name, then for a label that
  // starts with it. The text has to match fully, so '+ Add' does not find '+ Add metric'. The last
  // match wins, which favours what was added to the page latest.
  const named = (name: string) => {
    const elements = [...document.querySelectorAll('button, input, textarea')];
    const found = elements.findLast(
      (element) => element.ariaLabel === name || element.textContent.trim() === name,
    );
    const label = [...document.querySelectorAll('label')].findLast((candidate) =>
      candidate.textContent.trim().startsWith(name),
    );
    const control = found ?? label?.control;
    // Fails with the name, so that a renamed control is easy to tell from a wrong result.
    if (!(control instanceof HTMLElement)) throw new Error(`There is no "${name}".`);
    return control;
  };
  async function click(name: string) {
    named(name).click();
    await settle();
  }
  // Setting the value from code fires no event, so both are sent by hand: some fields listen to
  // input, while those for numbers report only once they are left.
  async function type(name: string, value: string) {
    Object.assign(named(name), { value });
    named(name).dispatchEvent(new Event('input', { bubbles: true }));
    named(name).dispatchEvent(new Event('change', { bubbles: true }));
    await settle();
  }

  /** `result` is what the dialog closes with. */
  async function openSettings(widget: Partial<DashboardWidget>) {
    // The widget is spread last, so a test can replace the id and title too. The region filter is
    // there for the test about bindings.
    const dashboard = normalizeDashboard({
      globalFilters: [{ key: 'region', label: 'Region' }],
      widgets: [{ id: 'w', title: 'Orders', ...widget }],
    });
    const [edited] = dashboard.widgets;
    if (!edited) throw new Error('There is no widget.');
    // Not awaited, because it settles only when the dialog closes.
    const result = openWidgetSettings(TestBed.inject(Dialog), { widget: edited, dashboard });
    await settle();
    // The promise travels inside an object. Returned by itself, it would make this async function
    // wait for the dialog to close, and the test would hang.
    return { result, edited };
  }

  // Static widgets never ask. A kpi asks once for its fields, and a table once more for its
  // columns.
  it.each([
    ['markdown', 0],
    ['action_bar', 0],
    ['kpi', 1],
    ['table', 2],
  ])('tries the source of a %s widget %i times', async (widgetType, times) => {
    await openSettings({ type: widgetType });
    expect(bridge.payloadsOf('dashboards:discoverSchema')).toHaveLength(times);
  });

  // The added filter and the added threshold stay blank and must vanish, while the threshold with
  // the value 0 must stay. The added metric is expected in the result, as a count of id.
  it('leaves out what was added and never filled in', async () => {
    const { result } = await openSettings({
      type: 'kpi',
      displayOptions: { thresholds: [{ operator: 'equals', value: 0 }] },
    });
    await type('Widget Title', 'All orders');
    await click('Query');
    await click('+ Add metric');
    await click('+ Add filter');
    await click('Display');
    await click('+ Add');
    // Typed and then cleared, so that the setting has to be gone and not left as an empty entry.
    await type('Decimals', '2');
    await type('Decimals', '');
    await click('Apply Changes');
    expect(await result).toMatchObject({
      title: 'All orders',
      query: { metricFields: [{ field: 'id', aggregation: 'count' }], filters: [] },
      displayOptions: { thresholds: [{ operator: 'equals', value: 0 }], valueFormatting: {} },
    });
    // toMatchObject accepts extra keys, so an empty object there proves little. This checks that
    // no decimals are left.
    expect(Object(await result).displayOptions.valueFormatting).toEqual({});
  });

  // Also checks the widget that was passed in, which would show if the draft wrote into it.
  it('changes nothing when the user leaves', async () => {
    const { result, edited } = await openSettings({ type: 'kpi' });
    await type('Widget Title', 'Other');
    await click('Cancel');
    expect(await result).toBeUndefined();
    expect(edited.title).toBe('Orders');
  });

  // The badge map has no part in these steps and must survive them. The column id is never
  // switched on, so it is missing from the result.
  it('keeps what a table column had, while others come, move and go', async () => {
    const badgeMap = { open: { label: 'Open' } };
    const { result } = await openSettings({
      type: 'table',
      displayOptions: { tableColumns: [{ key: 'status', badgeMap }] },
    });
    await click('Display');
    await click('Show amount');
    // Two steps up bring amount before status, the column that was saved first.
    await click('Move amount up');
    await click('Move amount up');
    await click('Apply Changes');
    expect(Object(await result).displayOptions.tableColumns).toEqual([
      { key: 'amount', label: 'Amount' },
      { key: 'status', label: 'Status', badgeMap },
    ]);
  });

  it('binds the widget to a filter of the dashboard', async () => {
    const { result } = await openSettings({ type: 'bar_chart' });
    await click('Query');
    await type('Field for Region', 'country');
    await click('Apply Changes');
    expect(await result).toMatchObject({
      filterBindings: [{ globalFilterKey: 'region', targetFieldKey: 'country' }],
    });
  });

  // On its way to 'status' the name is briefly 's', which another parameter already has. Merging
  // the two at that moment would lose the value 1.
  it('renames a parameter without losing others on the way', async () => {
    const { result } = await openSettings({
      type: 'kpi',
      dataSource: {
        sourceType: 'mcp',
        connectorId: 'files',
        operation: 'list',
        parameters: { s: 1, state: 'open' },
      },
    });
    await click('Data');
    // The last field is the one for 'state'. It is looked up once, so the test also needs the
    // element to survive each rendering.
    const key = [...document.querySelectorAll<HTMLInputElement>('[aria-label=Parameter]')].at(-1);
    for (const value of ['s', 'st', 'status']) {
      Object.assign(key ?? {}, { value });
      key?.dispatchEvent(new Event('input', { bubbles: true }));
      await settle();
    }
    await click('Apply Changes');
    expect(Object(await result).dataSource.parameters).toEqual({ s: 1, status: 'open' });
  });

  it('makes a widget of a request that only reads', async () => {
    const result = openWidgetWizard(TestBed.inject(Dialog), { targetSectionId: 'sales' });
    await settle();
    // The one left out is the POST endpoint.
    expect(text()).toContain('1 endpoint that changes data is not offered');
    await type('text', 'late');
    await click('Next');
    expect(text()).toContain('Found 3 fields in API Connector "Shop".');
    await click('Next');
    await click('Add Widget to Dashboard');
    // Only text was typed. The format comes from the preset of the endpoint, and the wizard itself
    // supplies store and Status, which have no value there.
    const dataSource = {
      sourceType: 'api',
      connectorId: 'shop',
      connectorName: 'Shop',
      operation: 'list-orders',
      parameters: { store: '1', Status: 'available', text: 'late', format: 'json' },
    };
    // The source is tried exactly once, with the same settings that the widget ends up with.
    expect(bridge.payloadsOf('dashboards:discoverSchema')).toEqual([{ dataSource }]);
    expect(await result).toMatchObject({
      title: 'API Connector "Shop" Data',
      sectionId: 'sales',
      type: 'table',
      dataSource,
    });
  });

  it('writes the query for a table of the only database', async () => {
    // Only this test browses tables, so only it answers this channel.
    bridge.answer('dataSources:introspect', () => [{ schema: 'sales', table: 'orders' }]);
    const result = openWidgetWizard(TestBed.inject(Dialog));
    await settle();
    await click('SQL Query');
    // There is no query yet, so the step can't be left. Picking a table writes one.
    expect(named('Next').ariaDisabled).toBe('true');
    await click('Browse tables');
    await click('sales.orders');
    await click('Next');
    await click('Next');
    await click('Add Widget to Dashboard');
    // The id 'db' from the list appears with its prefix in both id fields, and schema and table
    // are quoted separately.
    expect(await result).toMatchObject({
      title: 'SQL Query Metrics',
      dataSource: {
        sourceType: 'sql',
        connectorId: 'orvane.database.db',
        connectionId: 'orvane.database.db',
        sqlQuery: 'SELECT * FROM "sales"."orders"',
      },
    });
  });

  it('goes no further with a source that fails, but back to it', async () => {
    // Replaces the answer from beforeEach, so the source fails when the wizard tries it.
    bridge.answer('dashboards:discoverSchema', () => {
      throw new Error('The shop is closed.');
    });
    void openWidgetWizard(TestBed.inject(Dialog));
    await settle();
    await click('Next');
    expect(text()).toContain('The shop is closed.');
    // Clicking on after the failure must not reach the choice of a visual type.
    await click('Next');
    expect(text()).not.toContain('Select Visual Type');
    await click('Back');
    expect(text()).toContain('Choose Data Source');
  });
});

// A line is split at its first equals sign, so 'query = a = b' gives the value 'a = b'. Blank
// lines, a name without an equals sign and a value without a name are dropped.
test.each([
  [
    'developer = {{ row.assignee }}\nstatus = open',
    { developer: '{{ row.assignee }}', status: 'open' },
  ],
  ['query = a = b\n\n name\n = x', { query: 'a = b' }],
])('the lines %j', (lines, values) => {
  expect(NAME_VALUE_LINES.read(lines)).toEqual(values);
  // Compares values and not lines, because dropped lines can't come back when written.
  expect(NAME_VALUE_LINES.read(NAME_VALUE_LINES.write(values))).toEqual(values);
});

// A lone number suits a kpi, text with a number a bar chart, a date with a number a line chart.
// With no fields at all, a table is left.
test.each([
  ['kpi', ['number']],
  ['bar_chart', ['string', 'number']],
  ['line_chart', ['date', 'number']],
  ['table', []],
] as const)('recommends %s for fields of the types %j', (type, dataTypes) => {
  // The data type serves as key and label too, as these cases differ in nothing else.
  const fields = dataTypes.map((dataType) => ({ key: dataType, label: dataType, dataType }));
  expect(recommendWidgetType(fields)).toBe(type);
});
