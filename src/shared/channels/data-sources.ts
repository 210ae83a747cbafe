import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { DatabaseConnection, DatabaseTable } from '#shared/records/data-source';

export const events = eventGroup({});

/** Saved connections to outside databases and AI database design. */
export const commands = commandGroup('dataSources', {
  list: {},
  get: {},
  upsert: {},
  remove: {},
  test: { callsPerMinute: 20 },
  query: { callsPerMinute: 60 },
  introspect: { callsPerMinute: 20 },
  pickFile: { timeLimit: 30 * MINUTE },
  pickSaveFile: { timeLimit: 30 * MINUTE },
  createSqlite: {},
  designGenerate: { needs: 'agent', timeLimit: 3 * MINUTE },
  designApply: { timeLimit: 10 * MINUTE },
});

export const contracts = () => ({
  list: notYet<readonly DatabaseConnection[]>('Connecting to databases'),
  get: notYet('Connecting to databases'),
  upsert: notYet('Connecting to databases'),
  remove: notYet('Connecting to databases'),
  test: notYet('Connecting to databases'),
  query: notYet('Connecting to databases'),
  introspect: notYet<readonly DatabaseTable[]>('Connecting to databases'),
  pickFile: notYet('Connecting to databases'),
  pickSaveFile: notYet('Connecting to databases'),
  createSqlite: notYet('Connecting to databases'),
  designGenerate: notYet('Connecting to databases'),
  designApply: notYet('Connecting to databases'),
});
