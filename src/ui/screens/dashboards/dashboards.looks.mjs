/**
 * Made-up records put the list of dashboards into five states: long, short, searched, with the
 * generator open, and empty. Each look maps channel names to functions that answer them, and may
 * add an act that drives the page. The names mix long, empty and right-to-left texts, and are used
 * again once the index runs past them.
 */
const NAMES = [
  [
    'Support this week',
    'What waits, who works on it, and how long people wait for an answer',
    'Operations',
  ],
  [
    'Revenue by region',
    'Orders, margins and returns of all shops, compared to last year',
    'Finance',
  ],
  ['Pipeline', '', 'Sales & CRM'],
  [
    'Everything that the board wants to see on the first Monday of each month',
    'Figures of all regions with a comparison to last year, what stands out and why, and the open questions of the last meeting with those who answer them.',
    'General',
  ],
  ['لوحة المبيعات', 'المبيعات حسب المنطقة', 'Finance'],
  ['Servers', 'Load, errors and disks', 'DevOps & IT'],
  ['Customs', 'What lies at the border', 'Alpha'],
];

/**
 * Follows from the index alone, so the records are the same each time. Index 8 takes the second
 * name as "Revenue by region 8", with 56 % 31 = 25 widgets, 1 section, and a last change 320,000
 * seconds before that of index 0.
 */
const dashboard = (index) => {
  const [name, description, category] = NAMES[index % NAMES.length];
  return {
    id: `d${index}`,
    name: name + (index < NAMES.length ? '' : ` ${index}`),
    description,
    category,
    tags: [],
    isTemplate: false,
    enabled: true,
    widgetCount: (index * 7) % 31,
    sectionCount: 1 + (index % 4),
    showInDashboardList: false,
    subDashboardIds: index % 5 === 1 ? ['inner'] : [],
    parentDashboardIds: [],
    createdAt: '2027-01-01T08:00:00.000Z',
    updatedAt: new Date(Date.UTC(2027, 2, 5) - index * 40_000_000).toISOString(),
  };
};
/**
 * Indexes 1, 6, 11 and so on list this id as a sub-dashboard, while it names d1 alone as its
 * parent.
 */
const inner = { ...dashboard(2), id: 'inner', name: 'One region', parentDashboardIds: ['d1'] };
const list = (length) => ({
  'dashboards:list': () => [inner, ...Array.from({ length }, (_, index) => dashboard(index))],
});

const agent = {
  id: 'openai',
  providerName: 'OPENAI',
  hasApiKey: true,
  model: 'gpt-5.1',
  models: ['gpt-5.1'],
  modelClassifications: { 'gpt-5.1': ['general'] },
  active: true,
};

export const address = '/dashboards';

export const looks = {
  content: { answers: list(1000) },
  few: { answers: list(3) },
  found: {
    answers: list(9),
    // Fits the name of the inner record but for its case. No other name or description here
    // contains it.
    act: (page) => page.getByLabel('Search dashboards').fill('one region'),
  },
  generator: {
    answers: {
      ...list(3),
      'provider:list': () => [agent],
      'mentions:catalog': () => [],
      'dataSources:list': () => [{ id: 'c', name: 'Shop' }],
    },
    act: async (page) => {
      await page.getByRole('button', { name: 'AI Generate' }).click();
      await page.getByText('Use an existing database').click();
    },
  },
  empty: { answers: { 'dashboards:list': () => [] } },
};
