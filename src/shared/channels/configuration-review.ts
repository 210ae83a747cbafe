import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Configuration reviews. */
export const commands = commandGroup('configurationReview', {
  status: {},
  policy: {},
  create: { timeLimit: 10 * MINUTE },
  decide: {},
  comment: {},
});

export const contracts = () => ({
  status: notYet('The configuration review'),
  policy: notYet('The configuration review'),
  create: notYet('The configuration review'),
  decide: notYet('The configuration review'),
  comment: notYet('The configuration review'),
});
