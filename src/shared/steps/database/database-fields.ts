/*
 * Builds the editor form for each database step from the operation it performs. A form starts with
 * the choice of connection, continues with the fields of the operation, and ends with the result
 * name. Table operations take their fields from a record keyed by operation, while custom SQL has
 * a list whose fields depend on the chosen action. The constants are made once at load and shared
 * between forms.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import type { StepFieldDescriptor } from '#shared/steps/step-editor';

/**
 * The word is also used to build the result key, so renaming a member changes the key that the
 * form suggests.
 */
export type DatabaseOperation = 'fetch' | 'insert' | 'update' | 'delete' | 'custom';

/**
 * Indented JSON for placeholders, in the form that the input accepts. It has to stand above the
 * constants below, which call it while the module loads.
 */
const exampleOf = (value: unknown) => JSON.stringify(value, null, 2);

/** What a step does to a database decides which fields it has. */
export function databaseStepFields(operation: DatabaseOperation): readonly StepFieldDescriptor[] {
  // `fetch` becomes `Fetch` and yields `databaseFetch`; `custom` yields `databaseCustom`. These
  // have to equal the `resultKey` that each step declares.
  const name = operation.charAt(0).toUpperCase() + operation.slice(1);
  // Ruling out `custom` first lets the compiler accept the lookup in `tableFields`, which has no
  // such entry. Both constants are declared further down, so this function may only be called once
  // the module has loaded.
  return [
    {
      key: 'connectionId',
      label: 'Data source',
      kind: 'select',
      required: true,
      help: 'Choose a connection configured under Data Sources. Credentials remain encrypted in the main process.',
    },
    ...(operation === 'custom' ? statementFields : tableFields[operation]),
    resultKeyField(`database${name}`),
  ];
}

/**
 * For tables that exist already, hence a choice from a list. Creating a table uses a text field of
 * its own under the same key.
 */
const table: StepFieldDescriptor = {
  key: 'table',
  label: 'Table',
  kind: 'select',
  required: true,
  help: 'Tables and columns are discovered from the selected database.',
};

/**
 * The help spells out the same twelve operators as `DATABASE_FILTER_OPERATORS`, but by hand, so a
 * new operator has to be added here too. In the placeholder the template stands inside JSON
 * quotes, which keeps the text parseable before it is filled in.
 */
const filters: StepFieldDescriptor = {
  key: 'filters',
  label: 'Conditions (JSON array)',
  kind: 'textarea',
  placeholder: exampleOf([
    { column: 'status', operator: 'eq', value: '{{ input.params.status }}' },
  ]),
  help: 'Operators: eq, neq, gt, gte, lt, lte, like, not-like, in, not-in, is-null, is-not-null. Conditions are joined with AND.',
};

/**
 * A function, because the label and the second option name the operation: for `delete` they read
 * "Allow delete with no conditions" and "Yes — explicitly delete every row". The options are text
 * and pair with their labels by position.
 */
const allowAllRows = (operation: 'update' | 'delete'): StepFieldDescriptor => ({
  key: 'allowAllRows',
  label: `Allow ${operation} with no conditions`,
  kind: 'select',
  options: ['false', 'true'],
  optionLabels: ['No — require conditions', `Yes — explicitly ${operation} every row`],
});

/**
 * The type asks for an entry for every operation except `custom`, so a new table operation does
 * not compile until its fields are listed. `allowAllRows` appears only for update and delete, the
 * two that change existing rows by condition.
 */
const tableFields: Readonly<
  Record<Exclude<DatabaseOperation, 'custom'>, readonly StepFieldDescriptor[]>
> = {
  fetch: [
    table,
    {
      key: 'columns',
      label: 'Columns (comma separated; blank = all)',
      kind: 'text',
      placeholder: 'id, name, status',
    },
    filters,
    {
      key: 'limit',
      label: 'Maximum rows',
      kind: 'text',
      placeholder: '500',
      help: 'Hard-capped at 5,000 rows.',
    },
  ],
  insert: [
    table,
    {
      key: 'values',
      label: 'Record or records (JSON)',
      kind: 'textarea',
      required: true,
      placeholder: exampleOf({ name: '{{ input.params.name }}', status: 'new' }),
      help: 'Use an object for one row or an array for a transactional batch.',
    },
  ],
  update: [
    table,
    {
      key: 'values',
      label: 'Columns to update (JSON)',
      kind: 'textarea',
      required: true,
      placeholder: exampleOf({ status: '{{ input.params.status }}' }),
      help: 'Only these columns are changed; values are always parameterized.',
    },
    filters,
    allowAllRows('update'),
  ],
  delete: [table, filters, allowAllRows('delete')],
};

/**
 * These two conditions split the custom form. Their values have to match the options of
 * `schemaAction` below; a renamed option would leave its fields hidden.
 */
const runsStatement = { key: 'schemaAction', equals: ['sql'] };
const createsTable = { key: 'schemaAction', equals: ['create-table'] };

/**
 * `sql` and the new table's fields are all marked required, yet belong to different actions. The
 * check in `validateDatabaseStep` makes the same split by `schemaAction`, so the keys and the word
 * `create-table` have to agree with it. `allowSchemaChanges` has no condition and is shown for
 * both actions.
 */
const statementFields: readonly StepFieldDescriptor[] = [
  {
    key: 'schemaAction',
    label: 'Advanced operation',
    kind: 'select',
    options: ['sql', 'create-table'],
    optionLabels: ['Run custom SQL', 'Create table (portable)'],
  },
  {
    key: 'sql',
    label: 'SQL statement',
    kind: 'textarea',
    required: true,
    showWhen: runsStatement,
    placeholder: 'SELECT * FROM orders WHERE customer_id = :customerId',
    help: 'Use :named parameters for dynamic values. SQL structure is never built from workflow input.',
  },
  {
    key: 'parameters',
    label: 'Named parameters (JSON)',
    kind: 'textarea',
    showWhen: runsStatement,
    placeholder: exampleOf({ customerId: '{{ input.params.customerId }}' }),
    help: 'Keys match :names in SQL. Values keep their native number, boolean, array, object, or null type.',
  },
  {
    key: 'table',
    label: 'New table name',
    kind: 'text',
    required: true,
    showWhen: createsTable,
    placeholder: 'customer_requests',
  },
  {
    key: 'schemaColumns',
    label: 'Columns (portable JSON)',
    kind: 'textarea',
    required: true,
    showWhen: createsTable,
    placeholder: exampleOf([
      { name: 'id', type: 'bigint', primaryKey: true, autoIncrement: true },
      { name: 'name', type: 'string' },
      { name: 'created_at', type: 'timestamp' },
    ]),
    help: 'Portable types: string, text, integer, bigint, decimal, boolean, date, timestamp, json, uuid, binary. Orvane maps them to the selected engine/version family.',
  },
  {
    key: 'ifNotExists',
    label: 'If the table already exists',
    kind: 'select',
    showWhen: createsTable,
    options: ['true', 'false'],
    optionLabels: ['Succeed without changing it', 'Fail and report the conflict'],
  },
  {
    key: 'allowSchemaChanges',
    label: 'Allow CREATE / ALTER / DROP / TRUNCATE',
    kind: 'select',
    options: ['false', 'true'],
    optionLabels: ['No — block schema changes', 'Yes — explicitly allow and audit'],
  },
];
