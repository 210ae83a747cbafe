import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/**
 * Mentions in prompts: the catalogue of things that can be mentioned and the resolution of a
 * mention.
 */
export const commands = commandGroup('mentions', {
  catalog: {},
  resolve: {},
});

export const contracts = () => ({
  catalog: notYet('Mentioning things in prompts'),
  resolve: notYet('Mentioning things in prompts'),
});
