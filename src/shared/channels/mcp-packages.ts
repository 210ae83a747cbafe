import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** MCP servers from package catalogues. */
export const commands = commandGroup('mcp', {
  catalogues: {},
  packageStatus: {},
  packageInstall: { timeLimit: 10 * MINUTE },
  packageUninstall: { timeLimit: 10 * MINUTE },
});

export const contracts = () => ({
  catalogues: notYet('Installing MCP servers'),
  packageStatus: notYet('Installing MCP servers'),
  packageInstall: notYet('Installing MCP servers'),
  packageUninstall: notYet('Installing MCP servers'),
});
