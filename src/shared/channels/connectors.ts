import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { ConnectorSummary, ConnectorTool } from '#shared/records/connector';

export const events = eventGroup({});

/**
 * The tools of MCP servers and imported APIs offered as one list of connectors, and where each
 * connector is used.
 */
export const commands = commandGroup('connectors', {
  list: {},
  tools: {},
  usage: {},
  usages: {},
});

export const contracts = () => ({
  list: notYet<readonly ConnectorSummary[]>('The list of connectors'),
  tools: notYet<readonly ConnectorTool[]>('The list of connectors'),
  usage: notYet('The list of connectors'),
  usages: notYet('The list of connectors'),
});
