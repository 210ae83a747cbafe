import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** The tools that builds need on this computer. */
export const commands = commandGroup('project', {
  toolchainStatus: {},
  provisionNodeToolchain: { timeLimit: 10 * MINUTE },
});

export const contracts = () => ({
  toolchainStatus: notYet('Installing build tools'),
  provisionNodeToolchain: notYet('Installing build tools'),
});
