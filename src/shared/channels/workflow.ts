import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Workflow definitions, their versions and their runs. */
export const commands = commandGroup('workflow', {
  create: {},
  duplicate: {},
  update: {},
  delete: {},
  validate: {},
  list: {},
  get: {},
  marketplaceBundle: {},
  usage: {},
  history: {},
  runs: {},
  runStats: {},
  componentUpgrades: {},
  versionSnapshot: {},
  restoreVersion: {},
  resetDefault: {},
});

export const contracts = () => ({
  create: notYet('Editing workflows'),
  duplicate: notYet('Editing workflows'),
  update: notYet('Editing workflows'),
  delete: notYet('Editing workflows'),
  validate: notYet('Editing workflows'),
  list: notYet('Editing workflows'),
  get: notYet('Editing workflows'),
  marketplaceBundle: notYet('Editing workflows'),
  usage: notYet('Editing workflows'),
  history: notYet('Editing workflows'),
  runs: notYet('Editing workflows'),
  runStats: notYet('Editing workflows'),
  componentUpgrades: notYet('Editing workflows'),
  versionSnapshot: notYet('Editing workflows'),
  restoreVersion: notYet('Editing workflows'),
  resetDefault: notYet('Editing workflows'),
});
