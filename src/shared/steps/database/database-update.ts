/*
 * Describes the step that updates database rows by handing one options object to `databaseStep`,
 * whose return value is exported as the facts. The editor's inputs come from
 * `databaseStepFields('update')`.
 */
import { databaseStepFields } from '#shared/steps/database/database-fields';
import { databaseStep } from '#shared/steps/database/database-step';

/**
 * Structured inputs travel as JSON text: `values` is an object of columns and `filters` a list of
 * conditions. The model example thus sets status to done where id equals the run's parameter.
 * `allowAllRows` starts as the text 'false', not a boolean.
 */
export const facts = databaseStep({
  type: 'DATABASE_UPDATE',
  title: 'Update Database Records',
  description: 'Updates rows matching safe bound conditions.',
  resultKey: 'databaseUpdate',
  defaultInputs: {
    values: '{}',
    filters: '[]',
    allowAllRows: 'false',
    outputKey: 'databaseUpdate',
  },
  destructive: true,
  capability: 'change data in your databases',
  taskStatus: 'EXECUTING',
  draftName: 'Update Database Records',
  spellings: ['DATABASEUPDATE', 'UPDATEDATABASE'],
  namesItsResult: true,
  forModels: {
    does: 'change the rows of a table that match',
    inputs: {
      connectionId: '',
      table: 'requests',
      values: '{"status":"done"}',
      filters: '[{"column":"id","operator":"eq","value":"{{ input.params.id }}"}]',
      outputKey: 'databaseUpdate',
    },
  },
  editor: {
    group: 'integrations',
    description: 'Changes the rows of a table that match your filters.',
    icon: 'pencil',
    alsoFoundAs: 'change, edit, table, row',
    retryCount: null,
    inputs: databaseStepFields('update'),
    startInputs: { values: '{}', filters: '[]' },
  },
});
