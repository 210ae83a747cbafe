import { databaseStep } from '#shared/steps/database/database-step';

export const databaseUpdateStep = databaseStep({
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
  taskStatus: 'EXECUTING',
  comesLater: true,
  draftName: 'Update Database Records',
  spellings: ['DATABASEUPDATE', 'UPDATEDATABASE'],
  namesItsResult: true,
});
