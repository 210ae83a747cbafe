import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Backups and exported archives. */
export const commands = commandGroup('backup', {
  create: { timeLimit: 2 * MINUTE },
  restore: { timeLimit: 2 * MINUTE },
  list: {},
  exportSelected: {},
  selectArchive: { timeLimit: 30 * MINUTE },
  importArchive: {},
});

export const contracts = () => ({
  create: notYet('Backing up'),
  restore: notYet('Backing up'),
  list: notYet('Backing up'),
  exportSelected: notYet('Backing up'),
  selectArchive: notYet('Backing up'),
  importArchive: notYet('Backing up'),
});
