import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Local usage analytics. */
export const commands = commandGroup('analytics', {
  track: {},
  summary: {},
});

export const contracts = () => ({
  track: notYet('The usage summary'),
  summary: notYet('The usage summary'),
});
