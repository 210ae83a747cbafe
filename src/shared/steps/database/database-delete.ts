/*
 * Declares the step that deletes rows. `databaseStep` adds the contract, result keys and input
 * check common to the database steps, and `databaseStepFields` supplies the form, so only what is
 * particular to deleting stands here.
 */
import { databaseStepFields } from '#shared/steps/database/database-fields';
import { databaseStep } from '#shared/steps/database/database-step';

/**
 * `resultKey`, the default `outputKey` and the key that the form derives from `delete` are all
 * `databaseDelete` and have to stay equal. `filters` and `allowAllRows` are text, even where they
 * look like a list or a boolean.
 */
export const facts = databaseStep({
  type: 'DATABASE_DELETE',
  title: 'Delete Database Records',
  description: 'Deletes rows matching safe bound conditions.',
  resultKey: 'databaseDelete',
  defaultInputs: { filters: '[]', allowAllRows: 'false', outputKey: 'databaseDelete' },
  destructive: true,
  capability: 'delete rows from your databases',
  taskStatus: 'EXECUTING',
  draftName: 'Delete Database Records',
  spellings: ['DATABASEDELETE', 'DELETEDATABASE'],
  namesItsResult: true,
  forModels: {
    does: 'delete the rows of a table that match',
    inputs: {
      connectionId: '',
      table: 'requests',
      filters: '[{"column":"id","operator":"eq","value":"{{ input.params.id }}"}]',
      outputKey: 'databaseDelete',
    },
  },
  editor: {
    group: 'integrations',
    description: 'Removes the rows of a table that match your filters.',
    icon: 'trash',
    alsoFoundAs: 'remove, erase, table, row',
    retryCount: null,
    inputs: databaseStepFields('delete'),
    startInputs: { filters: '[]' },
  },
});
