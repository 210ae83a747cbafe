import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** The status of a long-running task on a remote MCP server changed. */
  mcpDurableTaskUpdated: notYet(),
  /** A remote MCP server's request for input from the user appeared or changed. */
  mcpElicitationUpdated: notYet(),
});

/** MCP servers, with the tasks that run there and the questions that they ask. */
export const commands = commandGroup('mcp', {
  list: {},
  upsert: {},
  remove: {},
  tools: {},
  statuses: {},
  connect: {},
  disconnect: {},
  revoke: {},
  durableTasks: {},
  cancelTask: {},
  elicitations: {},
  resolveElicitation: {},
});

export const contracts = () => ({
  list: notYet('Connecting to MCP servers'),
  upsert: notYet('Connecting to MCP servers'),
  remove: notYet('Connecting to MCP servers'),
  tools: notYet('Connecting to MCP servers'),
  statuses: notYet('Connecting to MCP servers'),
  connect: notYet('Connecting to MCP servers'),
  disconnect: notYet('Connecting to MCP servers'),
  revoke: notYet('Connecting to MCP servers'),
  durableTasks: notYet('Connecting to MCP servers'),
  cancelTask: notYet('Connecting to MCP servers'),
  elicitations: notYet('Connecting to MCP servers'),
  resolveElicitation: notYet('Connecting to MCP servers'),
});
