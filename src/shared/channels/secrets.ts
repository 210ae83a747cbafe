import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Stored secrets. */
export const commands = commandGroup('secrets', {
  list: {},
  set: {},
  delete: {},
});

export const contracts = () => ({
  list: notYet('Storing secrets'),
  set: notYet('Storing secrets'),
  delete: notYet('Storing secrets'),
});
