import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** The private marketplace changed. */
  privateMarketplaceUpdated: notYet(),
});

/** Browsing, publishing and installing marketplace items. */
export const commands = commandGroup('marketplace', {
  items: {},
  categories: {},
  submit: {},
  republish: {},
  publicationInfo: {},
  sourceLockInfo: {},
  install: { timeLimit: 30 * MINUTE },
});

export const contracts = () => ({
  items: notYet('The marketplace'),
  categories: notYet('The marketplace'),
  submit: notYet('The marketplace'),
  republish: notYet('The marketplace'),
  publicationInfo: notYet('The marketplace'),
  sourceLockInfo: notYet('The marketplace'),
  install: notYet('The marketplace'),
});
