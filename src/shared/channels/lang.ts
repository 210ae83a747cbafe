import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Editor language intelligence for script files. */
export const commands = commandGroup('lang', {
  update: {},
  completions: {},
  hover: {},
  definition: {},
  diagnostics: {},
  close: {},
});

export const contracts = () => ({
  update: notYet('Language intelligence'),
  completions: notYet('Language intelligence'),
  hover: notYet('Language intelligence'),
  definition: notYet('Language intelligence'),
  diagnostics: notYet('Language intelligence'),
  close: notYet('Language intelligence'),
});
