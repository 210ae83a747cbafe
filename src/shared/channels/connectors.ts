import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { ConnectorUsage } from '#shared/connectors/connector-references';
import type { ConnectorSummary, ConnectorTool } from '#shared/records/connector';

export const events = eventGroup({});

/**
 * Everything that offers tools to workflows, apps and the assistant, as one list of connectors, and
 * where each connector is used.
 */
export const commands = commandGroup('connectors', {
  list: {},
  tools: {},
  usage: {},
  usages: {},
});

const kindSchema = () => z.object({ kind: z.enum(['database', 'api', 'mcp']) });

export const contracts = () => ({
  list: answers<readonly ConnectorSummary[]>(),
  /** Of one connector, by its id or name, or of all. */
  tools: takes(() => z.object({ connectorId: z.string().nullish() }).optional()).answers<
    readonly ConnectorTool[]
  >(),
  /** What uses one connector. */
  usage: takes(() => kindSchema().extend({ id: z.string().min(1) })).answers<
    readonly ConnectorUsage[]
  >(),
  /** The same of every connector of a kind, by its id. Those that nothing uses are left out. */
  usages: takes(kindSchema).answers<Readonly<Record<string, readonly ConnectorUsage[]>>>(),
});
