import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** The application's own MCP server. */
export const commands = commandGroup('mcp', {
  serverStatus: {},
  serverConfigure: {},
  serverRegenerateToken: { timeLimit: 3 * MINUTE },
});

export const contracts = () => ({
  serverStatus: notYet("Orvane's own MCP server"),
  serverConfigure: notYet("Orvane's own MCP server"),
  serverRegenerateToken: notYet("Orvane's own MCP server"),
});
