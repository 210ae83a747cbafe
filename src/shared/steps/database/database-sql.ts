import { databaseStep } from '#shared/steps/database/database-step';

export const databaseSqlStep = databaseStep({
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
  taskStatus: 'EXECUTING',
  comesLater: true,
  draftName: 'Custom Database SQL',
  spellings: ['DATABASESQL', 'CUSTOMSQL', 'CREATETABLE'],
  namesItsResult: true,
});
