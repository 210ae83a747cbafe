import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import type { AppDefinition } from '#shared/records/app';

export const events = eventGroup({});

/** Apps as files. */
export const commands = commandGroup('apps', {
  exportBundle: { timeLimit: 30 * MINUTE },
  importBundle: { timeLimit: 30 * MINUTE },
  marketplaceBundle: {},
});

export const contracts = () => ({
  /** Null when the user cancels. Fails for an app that nobody could import. */
  exportBundle: takes(idSchema).answers<{ readonly path: string } | null>(),
  /** All apps with the new one, or null when the user cancels. */
  importBundle: answers<readonly AppDefinition[] | null>(),
  /** The text that the marketplace keeps of the app. */
  marketplaceBundle: takes(idSchema).answers<string>(),
});
