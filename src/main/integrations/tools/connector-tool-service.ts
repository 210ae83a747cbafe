import { resolveInstalledConnectorId } from '#shared/connectors/connector-reference';
import { connectorViewIsUsable } from '#shared/connectors/connector-status';
import { redactForModel } from '#shared/connectors/redact-for-model';
import type { ToolPermission } from '#shared/connectors/tool-permission';
import type { ConnectorSummary, ConnectorTool, ToolDescription } from '#shared/records/connector';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { getSettings } from '../../settings/settings';
import type { ConnectorSourceService, SourceConnector, ToolCallOptions } from '../connector-source';
import type { ApiToolCallOptions } from '../runtime/execute-tool';
import { needsWorkspace } from './workspace-connectors';

const log = createLogger('connectors');

export interface ToolListOptions {
  /** Also those of connectors that are turned off. */
  readonly includeDisabled?: boolean;
  /** Only those of connectors that can be used right now. */
  readonly readyOnly?: boolean;
}

interface ListedConnector extends SourceConnector {
  readonly source: ConnectorSourceService;
}

let sources: readonly ConnectorSourceService[] = [];

/**
 * Databases and MCP servers stand on higher floors, so the start hands over all sources. Their tools
 * are listed in this order.
 */
export function provideConnectorSources(all: readonly ConnectorSourceService[]): void {
  sources = all;
}

/** Everything that offers tools, as one list of connectors. */
export const connectorToolService = {
  /** By their names. Those that offer no tool are left out. */
  listConnectors: (): ConnectorSummary[] =>
    connectors()
      .map(({ id, name, source, tools, status }) => ({
        id,
        name,
        source: source.source,
        toolCount: tools.length,
        permissions: countPermissions(tools),
        ...status,
      }))
      .sort((one, other) => one.name.localeCompare(other.name)),

  /** Of the connector with this id, or with this name if only one has it; else of all. */
  listTools(
    reference?: string | null,
    { includeDisabled = false, readyOnly = false }: ToolListOptions = {},
  ): ConnectorTool[] {
    const listed = connectors(includeDisabled);
    const wanted = resolveInstalledConnectorId(reference, listed);
    return listed
      .filter(({ id }) => wanted === null || id === wanted)
      .filter(({ status }) => !readyOnly || connectorViewIsUsable(status))
      .flatMap(({ id, name: connectorName, source, tools }) =>
        tools.map(({ name, description, inputSchema, permission }) => ({
          connectorId: id,
          connectorName,
          source: source.source,
          name,
          description,
          inputSchema,
          permission,
        })),
      );
  },

  /** Also finds tools that cannot be called right now: the call tells why. */
  findTool(reference: string, toolName: string): ConnectorTool | undefined {
    if (!reference.trim()) return undefined;
    return this.listTools(reference, { includeDisabled: true }).find(
      ({ name }) => name === toolName,
    );
  },

  /** A chat has no folder to work in, and nobody there to say that data may be deleted. */
  isAssistantCallable: ({ permission, source }: ConnectorTool): boolean =>
    permission !== 'destructive' && source !== 'workspace',

  /** Runs a tool for the assistant, and gives the answer as its model may see it. */
  async executeAssistantTool(
    reference: string,
    toolName: string,
    toolArguments: Readonly<Record<string, unknown>>,
    options?: ToolCallOptions,
  ): Promise<unknown> {
    const tool = this.findTool(reference, toolName);
    if (!tool) throw new Error(`"${toolName}" is not available on that connector.`);
    const { connectorId, connectorName, source } = tool;
    if (source === 'workspace') throw new Error(needsWorkspace(toolName));
    if (!this.isAssistantCallable(tool)) {
      throw new Error(`"${toolName}" can delete data and cannot be run from a chat.`);
    }
    recordAudit({
      actor: 'assistant',
      action: 'Assistant Used Connector',
      newValue: { connectorId, connectorName, tool: toolName, source },
    });
    const answer = await this.runTool(tool, toolArguments, options);
    const { value, redactions } = redactForModel(answer, {
      maskContactDetails: getSettings().maskContactDetailsForModel,
    });
    const masked = Object.values(redactions).reduce((sum, count) => sum + count, 0);
    if (masked > 0) {
      log.info('Withheld sensitive values from a connector result before the model saw it.', {
        connectorId,
        tool: toolName,
        masked,
        redactions,
      });
    }
    return value;
  },

  /** Who calls this has seen to it that the tool may run. Only web APIs need more than a signal. */
  async runTool(
    { source: kind, connectorId, name }: ConnectorTool,
    toolArguments: Readonly<Record<string, unknown>>,
    options?: ApiToolCallOptions,
  ): Promise<unknown> {
    const source = sources.find((one) => one.source === kind);
    if (!source) throw new Error(`"${name}" belongs to a connector that is not available.`);
    return source.run(connectorId, name, toolArguments, options);
  },
};

function connectors(includeDisabled = false): ListedConnector[] {
  return sources
    .flatMap((source) => listOf(source).map((connector) => ({ ...connector, source })))
    .filter(({ enabled, tools }) => (enabled || includeDisabled) && tools.length > 0);
}

/** One source that fails takes nothing from the others. */
function listOf(source: ConnectorSourceService): readonly SourceConnector[] {
  try {
    return source.list();
  } catch (error) {
    log.warn('Could not list the connectors of a source', { source: source.source, error });
    return [];
  }
}

/** A tool of which the service says nothing may write, unless it says nothing of any. */
function countPermissions(
  tools: readonly ToolDescription[],
): Readonly<Record<ToolPermission, number>> | null {
  if (tools.every(({ permission }) => permission === null)) return null;
  const counts = { read: 0, write: 0, destructive: 0 };
  for (const { permission } of tools) counts[permission ?? 'write']++;
  return counts;
}
