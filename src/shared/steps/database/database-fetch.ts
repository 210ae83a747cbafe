/*
 * Declares the step that reads rows of one table. The shared builder turns this description into
 * complete step facts, and the form comes from the field list for `fetch`. Of the database steps
 * built this way, it is the one marked as not destructive.
 */
import { databaseStepFields } from '#shared/steps/database/database-fields';
import { databaseStep } from '#shared/steps/database/database-step';

/**
 * The defaults and the starting form both set no conditions and a limit of 500, written as text,
 * and should change together. The name `databaseFetch` also has to match the key that the form
 * derives from `fetch`.
 */
export const facts = databaseStep({
  type: 'DATABASE_FETCH',
  title: 'Fetch Database Rows',
  description: 'Reads matching rows from a configured database.',
  resultKey: 'databaseFetch',
  defaultInputs: { filters: '[]', limit: '500', outputKey: 'databaseFetch' },
  destructive: false,
  capability: 'read your databases',
  taskStatus: 'EXECUTING',
  draftName: 'Fetch Database Rows',
  spellings: ['DATABASEFETCH', 'FETCHDATABASE'],
  namesItsResult: true,
  forModels: {
    does: 'read rows of one table of a database',
    inputs: {
      connectionId: '',
      table: 'invoices',
      columns: 'id, name',
      filters: '[{"column":"status","operator":"eq","value":"open"}]',
      limit: '500',
      outputKey: 'databaseFetch',
    },
  },
  editor: {
    group: 'integrations',
    description: 'Reads the rows of a table that match your filters.',
    icon: 'database',
    alsoFoundAs: 'select, query, read, table, rows, search',
    inputs: databaseStepFields('fetch'),
    startInputs: { filters: '[]', limit: '500' },
  },
});
