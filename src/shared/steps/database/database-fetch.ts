import { databaseStep } from '#shared/steps/database/database-step';

export const databaseFetchStep = databaseStep({
  type: 'DATABASE_FETCH',
  title: 'Fetch Database Rows',
  description: 'Reads matching rows from a configured database.',
  resultKey: 'databaseFetch',
  defaultInputs: { filters: '[]', limit: '500', outputKey: 'databaseFetch' },
  destructive: false,
  taskStatus: 'EXECUTING',
  comesLater: true,
  draftName: 'Fetch Database Rows',
  spellings: ['DATABASEFETCH', 'FETCHDATABASE'],
  namesItsResult: true,
});
