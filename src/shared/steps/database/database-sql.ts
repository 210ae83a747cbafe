/*
 * Declares the step for what the table operations cannot express: one SQL statement, or the
 * creation of a table. Which of the two applies is decided by the `schemaAction` input, and both
 * the form and the shared input check follow it.
 */
import { databaseStepFields } from '#shared/steps/database/database-fields';
import { databaseStep } from '#shared/steps/database/database-step';

/**
 * The result key is `databaseCustom`, not formed from the type, because the form derives it from
 * the operation word `custom`. The type matters as well: `validateDatabaseStep` compares it with
 * `DATABASE_SQL` to choose its rules. The defaults select the statement action and leave schema
 * changes off.
 */
export const facts = databaseStep({
  type: 'DATABASE_SQL',
  title: 'Custom Database SQL',
  description: 'Runs one advanced statement with named bound parameters.',
  resultKey: 'databaseCustom',
  defaultInputs: {
    schemaAction: 'sql',
    parameters: '{}',
    schemaColumns: '[]',
    allowSchemaChanges: 'false',
    outputKey: 'databaseCustom',
  },
  destructive: true,
  capability: 'run any SQL on your databases, also to delete tables',
  taskStatus: 'EXECUTING',
  draftName: 'Custom Database SQL',
  spellings: ['DATABASESQL', 'CUSTOMSQL', 'CREATETABLE'],
  namesItsResult: true,
  forModels: {
    does: 'run one SQL statement, such as a SELECT over several tables',
    inputs: {
      connectionId: '',
      sql: 'SELECT name, total FROM orders WHERE customer_id = :customer',
      parameters: '{"customer":"{{ input.params.customer }}"}',
      outputKey: 'databaseCustom',
    },
  },
  editor: {
    group: 'integrations',
    description: 'Runs an SQL statement of your own, or creates a table.',
    icon: 'terminal',
    alsoFoundAs: 'query, select, table',
    retryCount: null,
    inputs: databaseStepFields('custom'),
    startInputs: { schemaAction: 'sql', sql: '', parameters: '{}', schemaColumns: '[]' },
  },
});
