import { databaseStep } from '#shared/steps/database/database-step';

export const databaseInsertStep = databaseStep({
  type: 'DATABASE_INSERT',
  title: 'Insert Database Records',
  description: 'Inserts bound record values into a configured database.',
  resultKey: 'databaseInsert',
  defaultInputs: { values: '{}', outputKey: 'databaseInsert' },
  destructive: true,
  taskStatus: 'EXECUTING',
  comesLater: true,
  draftName: 'Insert Database Records',
  spellings: ['DATABASEINSERT', 'INSERTDATABASE'],
  namesItsResult: true,
});
