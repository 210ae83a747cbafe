import { SECOND, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** E-mail triggers. */
export const commands = commandGroup('emailTrigger', {
  list: {},
  create: {},
  update: {},
  remove: {},
  test: { slowAfter: 15 * SECOND },
  pollNow: {},
});

export const contracts = () => ({
  list: notYet('The e-mail trigger'),
  create: notYet('The e-mail trigger'),
  update: notYet('The e-mail trigger'),
  remove: notYet('The e-mail trigger'),
  test: notYet('The e-mail trigger'),
  pollNow: notYet('The e-mail trigger'),
});
