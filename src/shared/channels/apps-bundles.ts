import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Apps as files. */
export const commands = commandGroup('apps', {
  exportBundle: { timeLimit: 30 * MINUTE },
  importBundle: { timeLimit: 30 * MINUTE },
  marketplaceBundle: {},
});

export const contracts = () => ({
  exportBundle: notYet('Exporting and importing apps'),
  importBundle: notYet('Exporting and importing apps'),
  marketplaceBundle: notYet('Exporting and importing apps'),
});
