import type { WidgetDataSource } from '#shared/dashboards/definition';
import { isRecord } from '#shared/dashboards/record-value';
import { parseJson } from '#shared/workflow/json-value';

import { mcpManager } from '../../mcp/mcp-manager';
import { noConnector, resolveWidgetConnectorId } from './installed-connectors';
import type { SourceAnswer, SourceContext } from './read-source';
import { overlayAcceptedFilters, resolveParameters } from './tool-arguments';

/** Calls a tool of an MCP server. */
export async function readMcpTool(
  source: WidgetDataSource,
  { filterValues, signal }: SourceContext,
): Promise<SourceAnswer> {
  const { connectorId, operation, parameters, sheetColumns } = source;
  const isServer = mcpManager.list().some(({ id }) => id === connectorId);
  const serverId = isServer ? connectorId : resolveWidgetConnectorId(source);
  if (!serverId) throw noConnector(source);
  const tool = mcpManager
    .tools()
    .find((offered) => offered.serverId === serverId && offered.name === operation);
  const toolArguments = overlayAcceptedFilters(
    resolveParameters(parameters, filterValues),
    filterValues,
    tool?.inputSchema,
  );
  const result = await mcpManager.executeTool(serverId, operation, toolArguments, signal);
  return {
    data: { kind: 'answer', answer: contentOf(result, operation), shaping: { sheetColumns } },
  };
}

/** The data in a tool's result, which most servers write as JSON into a text. */
export function contentOf(result: unknown, operation: string): unknown {
  if (!isRecord(result)) return result;
  const { content, structuredContent, isError } = result;
  const texts = (Array.isArray(content) ? content : []).flatMap((part: unknown) =>
    isRecord(part) && typeof part['text'] === 'string' ? [part['text']] : [],
  );
  if (isError === true) {
    const detail = texts.join(' ').slice(0, 300).trim();
    throw new Error(`"${operation}" reported an error${detail && ` — ${detail}`}`);
  }
  if (isRecord(structuredContent)) {
    // It has to be an object, so that a list is put into one.
    const [only, ...others] = Object.values(structuredContent);
    return Array.isArray(only) && others.length === 0 ? only : structuredContent;
  }
  const parsed = texts.map(parseJson).filter(isRecord);
  return parsed.length > 1 ? parsed : (parsed[0] ?? result);
}
