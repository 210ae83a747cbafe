import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Dashboards, their live queries, export and AI authoring. */
export const commands = commandGroup('dashboards', {
  openWindow: {},
  installSamples: {},
  export: { timeLimit: 30 * MINUTE },
  saveFile: { timeLimit: 30 * MINUTE },
  list: {},
  get: {},
  upsert: {},
  delete: {},
  duplicate: {},
  queryData: { timeLimit: 5 * MINUTE },
  cancelQuery: {},
  discoverSchema: {},
  aiClarify: { needs: 'agent', timeLimit: 3 * MINUTE },
  aiGenerate: { needs: 'agent', timeLimit: 10 * MINUTE },
  aiRefine: { needs: 'agent', timeLimit: 3 * MINUTE },
});

export const contracts = () => ({
  openWindow: notYet('Working with dashboards'),
  installSamples: notYet('Working with dashboards'),
  export: notYet('Working with dashboards'),
  saveFile: notYet('Working with dashboards'),
  list: notYet('Working with dashboards'),
  get: notYet('Working with dashboards'),
  upsert: notYet('Working with dashboards'),
  delete: notYet('Working with dashboards'),
  duplicate: notYet('Working with dashboards'),
  queryData: notYet('Working with dashboards'),
  cancelQuery: notYet('Working with dashboards'),
  discoverSchema: notYet('Working with dashboards'),
  aiClarify: notYet('Working with dashboards'),
  aiGenerate: notYet('Working with dashboards'),
  aiRefine: notYet('Working with dashboards'),
});
