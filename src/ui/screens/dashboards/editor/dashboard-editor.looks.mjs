/*
 * Puts the editor into five states, built on the answers of the dashboard view so that both show
 * the same data. Each look spreads those answers and replaces single channels, except for the
 * missing dashboard, which answers with null alone.
 */
import { looks as views } from '../view/dashboard-view.looks.mjs';

const full = views.content.answers;
/**
 * An answer is a function, so it is called once here to get the record that the looks below vary.
 */
const dashboard = full['dashboards:get']();
const sub = (id, name) => ({ id, name });

const connections = [
  { id: 'c1', name: 'Shop' },
  { id: 'c2', name: 'Warehouse of the northern regions' },
];
/**
 * Adds a filter without fixed options, whose choices come from a query on connection c1, the first
 * of those above.
 */
const filters = [
  ...dashboard.globalFilters,
  {
    id: 'f9',
    key: 'region',
    label: 'Region',
    controlType: 'select',
    options: [],
    dataSource: { connectionId: 'c1', sqlQuery: 'SELECT DISTINCT region FROM sales' },
    optionValueField: 'region',
  },
];

/**
 * More than one element can bear this name, and a click on several would fail.
 */
const select = async (page) => {
  await page.getByRole('group', { name: 'Tickets by month' }).first().click();
};

export const address = '/dashboards/d1/edit';

export const looks = {
  content: {
    answers: {
      ...full,
      'dashboards:get': () => ({
        ...dashboard,
        subDashboards: [sub('d2', 'One region'), sub('d3', 'One customer')],
      }),
    },
  },
  selected: { answers: full, act: select },
  locked: {
    answers: {
      ...full,
      'marketplace:sourceLockInfo': () => ({ locked: true, itemId: 'i' }),
      'dashboards:get': () => ({ ...dashboard, widgets: [] }),
    },
  },
  filters: {
    answers: {
      ...full,
      'dataSources:list': () => connections,
      'dashboards:get': () => ({ ...dashboard, globalFilters: filters }),
    },
    act: async (page) => {
      await page.getByRole('button', { name: 'Filters' }).click();
      // The editor of the filters opens after the click, so the look waits for a field of it.
      // Being in the document is enough; it need not be visible.
      await page.getByLabel('Value column').first().waitFor({ state: 'attached' });
    },
  },
  missing: { answers: { 'dashboards:get': () => null } },
};
