// What the trial model answers when it is asked to design a database. An empty one gets projects and
// their tasks; an existing one a due date on its first table, and notes that belong to it.

const json = (value: unknown) => JSON.stringify(value, null, 2);

/**
 * One object shared by the tables that list it, so a change here changes the key of each. Sharing
 * does no harm because the tables are only serialised.
 */
const KEY = { name: 'id', type: 'integer', primaryKey: true, autoIncrement: true };
/**
 * Without a description the field is undefined, and JSON.stringify leaves it out: text('email')
 * arrives as a name and a type.
 */
const text = (name: string, description?: string) => ({ name, type: 'string', description });

/**
 * The table tasks stands first although its columns refer to projects and members, so creating the
 * tables in this order meets references to tables that do not exist yet. The sample rows run the
 * other way, projects before tasks, and no task sets member_id because members has no rows here.
 */
const NEW_DATABASE = {
  summary: 'Projects with their tasks, and who works on them.',
  tables: [
    {
      name: 'tasks',
      description: 'What is to be done.',
      columns: [
        KEY,
        { ...text('title'), nullable: false },
        text('status', 'One of: open, in progress, done.'),
        { name: 'due_date', type: 'date' },
        { name: 'project_id', type: 'integer', references: { table: 'projects', column: 'id' } },
        { name: 'member_id', type: 'integer', references: { table: 'members', column: 'id' } },
        { name: 'created_at', type: 'timestamp' },
      ],
    },
    {
      name: 'projects',
      description: 'What the tasks belong to.',
      columns: [KEY, { ...text('name'), nullable: false }, { name: 'budget', type: 'decimal' }],
    },
    { name: 'members', columns: [KEY, text('full_name'), text('email')] },
  ],
  sampleRows: {
    projects: [
      { id: 1, name: 'Website', budget: 12_000 },
      { id: 2, name: 'Mobile app', budget: 40_000 },
    ],
    tasks: [
      { id: 1, title: 'Draw the home page', status: 'done', project_id: 1 },
      { id: 2, title: 'Write the texts', status: 'open', project_id: 1, due_date: '2027-03-01' },
      { id: 3, title: 'Choose a name', status: 'in progress', project_id: 2 },
    ],
  },
};

/**
 * The existing table is named with its new column alone, not with the columns it already has. For
 * "orders" the second table is "orders_notes", whose sample row points at the order with id 1.
 */
const addition = (table: string) => ({
  summary: `A due date for ${table}, and notes on them.`,
  tables: [
    { name: table, columns: [{ name: 'due_date', type: 'date' }] },
    {
      name: `${table}_notes`,
      columns: [
        KEY,
        { name: 'note', type: 'text' },
        { name: 'about_id', type: 'integer', references: { table, column: 'id' } },
      ],
    },
  ],
  sampleRows: { [`${table}_notes`]: [{ id: 1, note: 'Ask again on Monday', about_id: 1 }] },
});

/**
 * The order matters: the second pattern also fits a schema that lists tables, so the rule that
 * captures the first table name must be tried before it. The answers get the captured groups
 * without the whole match, which is why the name is the first element.
 */
export const DESIGN_RULES: readonly (readonly [
  lastMessage: RegExp,
  answer: (parts: readonly string[]) => string,
])[] = [
  [/^Database engine: \w+\nCurrent schema:\n- (\w+)/, ([table = '']) => json(addition(table))],
  [/^Database engine: \w+\nCurrent schema:\n/, () => json(NEW_DATABASE)],
];
