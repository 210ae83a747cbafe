import { commandGroup, eventGroup, notYet, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { ConnectorUsage } from '#shared/connectors/connector-references';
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

const kindSchema = () => z.object({ kind: z.enum(['database', 'api']) });

export const contracts = () => ({
  list: notYet<readonly ConnectorSummary[]>('The list of connectors'),
  tools: notYet<readonly ConnectorTool[]>('The list of connectors'),
  /** What uses one connector. */
  usage: takes(() => kindSchema().extend({ id: z.string().min(1) })).answers<
    readonly ConnectorUsage[]
  >(),
  /** The same of every connector of a kind, by its id. Those that nothing uses are left out. */
  usages: takes(kindSchema).answers<Readonly<Record<string, readonly ConnectorUsage[]>>>(),
});
