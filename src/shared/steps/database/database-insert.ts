/*
 * Declares the step that adds rows to a table. It passes its own wording, defaults and form to
 * `databaseStep`, which completes them with the contract and the check that an insert brings
 * column values.
 */
import { databaseStepFields } from '#shared/steps/database/database-fields';
import { databaseStep } from '#shared/steps/database/database-step';

/**
 * `values` is JSON text, an object for one row or an array for several, which is why it starts as
 * `'{}'`. The key `databaseInsert` is repeated in the form through the word `insert`.
 */
export const facts = databaseStep({
  type: 'DATABASE_INSERT',
  title: 'Insert Database Records',
  description: 'Inserts bound record values into a configured database.',
  resultKey: 'databaseInsert',
  defaultInputs: { values: '{}', outputKey: 'databaseInsert' },
  destructive: true,
  capability: 'change data in your databases',
  taskStatus: 'EXECUTING',
  draftName: 'Insert Database Records',
  spellings: ['DATABASEINSERT', 'INSERTDATABASE'],
  namesItsResult: true,
  forModels: {
    does: 'add rows to a table of a database',
    inputs: {
      connectionId: '',
      table: 'requests',
      values: '{"name":"{{ input.params.name }}","status":"new"}',
      outputKey: 'databaseInsert',
    },
  },
  editor: {
    group: 'integrations',
    description: 'Adds one or more rows to a table.',
    icon: 'plus',
    alsoFoundAs: 'add, save, store, new row, table',
    retryCount: null,
    inputs: databaseStepFields('insert'),
    startInputs: { values: '{}' },
  },
});
