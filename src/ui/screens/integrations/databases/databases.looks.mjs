/**
 * Sets up named states of the database integration screens, each made of canned answers and the
 * clicks that lead to it. An entry of looks pairs answers, which maps channel names to handler
 * functions, with act, which drives the page by role and visible label. Longer paths are built
 * from shorter ones: newFile starts with newDatabase, and designed starts with designer. The
 * answers build on few, so a look states only what it adds. Renaming a button in the interface
 * breaks the paths that click it.
 */
const database = (index) => ({
  ...[
    { name: 'Shop', engine: 'postgres', host: 'db.example.test', port: 5432, database: 'shop' },
    { name: 'Old ledger', engine: 'sqlite', filePath: '/home/ada/Documents/ledger.sqlite' },
  ][index],
  id: `DB${index}`,
  username: 'orvane_reader',
  sslMode: 'require',
  hasPassword: index === 0,
  readOnly: index === 0,
  createdAt: '2027-03-04T08:00:00.000Z',
  updatedAt: '2027-03-04T08:00:00.000Z',
});
const few = {
  'integrations:list': () => [],
  'integrations:connector-provenance-list': () => [],
  'integrations:categories:list': () => [],
  'connectors:usages': () => ({}),
  'dataSources:list': () => [database(0), database(1)],
  'mcp:list': () => [],
  'mcp:statuses': () => [],
  'mcp:elicitations': () => [],
};
/**
 * Exact matching keeps Shop from also hitting buttons with longer names. Playwright refuses to
 * click when several elements match, so first settles on one.
 */
const open = (name) => (page) => page.getByRole('button', { name, exact: true }).first().click();
const newDatabase = async (page) => {
  await open('Add connector')(page);
  await page.getByRole('menuitem', { name: 'Database' }).click();
};
const newFile = async (page) => {
  await newDatabase(page);
  await page.locator('.engines').getByText('SQLite file').click();
};
/**
 * Answers with ok false instead of throwing, so the look shows a test that ran and was refused.
 */
const refusedTls = () => ({
  ok: false,
  error: 'The server does not support SSL connections',
  latencyMs: 3,
});

const key = { name: 'id', type: 'integer', nullable: false, primaryKey: true };
/**
 * The extras are spread last, so they can override the default: name with nullable false becomes a
 * required column, while due_date stays optional.
 */
const column = (name, type, more) => ({ name, type, nullable: true, ...more });
const designedTables = [
  {
    name: 'tasks',
    columns: [key, column('due_date', 'date'), column('priority', 'string')],
  },
  {
    name: 'tags',
    description: 'Words that mark tasks, such as the customer or the kind of work.',
    columns: [key, column('name', 'string', { nullable: false }), column('color', 'string')],
  },
  {
    name: 'task_tags_with_the_day_on_which_they_were_attached',
    description: 'Which task has which tags.',
    columns: [
      key,
      column('task_id', 'integer', { references: { table: 'tasks', column: 'id' } }),
      column('tag_id', 'integer', { references: { table: 'tags', column: 'id' } }),
      column('attached_to_the_task_by_the_member_named', 'string', { nullable: false }),
      column('created_at', 'timestamp'),
    ],
  },
];
/**
 * Changes and tables have to agree by name, because the dialog shows only columns that the changes
 * account for. Of the three columns of tasks, due_date and priority appear as added; the two later
 * tables appear whole, with 3 and 5 columns.
 */
const design = {
  design: {
    summary:
      'Adds a due date and a priority to each task, and tags that can be attached to any number of them.',
    tables: designedTables,
    sampleRows: {},
  },
  changes: [
    { kind: 'add-column', table: 'tasks', column: 'due_date', type: 'date' },
    { kind: 'add-column', table: 'tasks', column: 'priority', type: 'string' },
    ...designedTables.slice(1).map(({ name, columns }) => ({
      kind: 'create-table',
      table: name,
      columns: columns.length,
      rows: 12,
    })),
  ],
  notes: [
    'New columns on existing tables are optional (nullable), so rows already there stay valid.',
  ],
};
const withDesign = {
  ...few,
  'provider:list': () => [
    {
      id: 'P',
      providerName: 'OLLAMA',
      models: ['llama3.1:8b'],
      model: 'llama3.1:8b',
      modelClassifications: { 'llama3.1:8b': ['general'] },
      modelCapabilityProfiles: {},
      purposes: [],
      extraHeaders: [],
    },
  ],
  'dataSources:createSqlite': () => ({ ...database(1), readOnly: false }),
  'dataSources:designGenerate': () => design,
  'dataSources:designApply': () => ({
    tablesCreated: designedTables.slice(1).map(({ name }) => name),
    columnsAdded: ['tasks.due_date', 'tasks.priority'],
    rowsInserted: 28,
  }),
};
/**
 * Shop is database(0) and read-only, so a design can be shown for it but not applied.
 */
const designer = async (page) => {
  await open('Shop')(page);
  await open('Update with AI')(page);
};

export const address = '/integrations?kind=database';

export const looks = {
  missing: {
    answers: few,
    act: async (page) => {
      await newDatabase(page);
      await open('Add connection')(page);
    },
  },
  file: { answers: few, act: newFile },
  failed: {
    answers: { ...few, 'dataSources:test': refusedTls },
    act: async (page) => {
      await open('Shop')(page);
      await open('Test connection')(page);
    },
  },
  designer: { answers: withDesign, act: designer },
  designed: {
    answers: withDesign,
    act: async (page) => {
      await designer(page);
      await page.getByRole('textbox', { name: 'What should be added?' }).fill('Tags for tasks');
      await open('Design tables')(page);
    },
  },
  built: {
    answers: withDesign,
    // Create tables works at the end because createSqlite answers with a writable connection. No
    // design button is clicked in between, since the designer starts by itself with the purpose
    // typed here.
    act: async (page) => {
      await newFile(page);
      await page.getByRole('textbox', { name: 'Name' }).fill('Work');
      await page.getByRole('textbox', { name: 'What is it for?' }).fill('Tasks and tags');
      await open('Create and design')(page);
      await open('Create tables')(page);
    },
  },
};
