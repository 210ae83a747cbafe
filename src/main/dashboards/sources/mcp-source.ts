/*
 * Answers a widget by calling a tool of an MCP server and unpacking its result. The order counts:
 * the tool is looked up after waiting for the server, its annotations then decide whether the
 * widget may call it, and its input schema gives the arguments their types. `contentOf` turns the
 * result into plain data, or into an error when the server reports one.
 */
import { permissionFromMcpAnnotations } from '#shared/connectors/tool-permission';
import type { WidgetDataSource } from '#shared/dashboards/definition';
import { isRecord } from '#shared/dashboards/record-value';
import type { McpServerTool } from '#shared/records/mcp-server';
import { parseJson } from '#shared/workflow/json-value';

import { normalizeToolArgument } from '../../integrations/runtime/tool-arguments';
import { mcpManager } from '../../mcp/mcp-manager';
import { noConnector, resolveWidgetConnectorId } from './installed-connectors';
import { assertAllowed, isFromMarketplace } from './marketplace-widgets';
import type { SourceAnswer, SourceContext } from './source-answer';
import {
  declaredType,
  openArguments,
  resolveParameters,
  withFilters,
  withLists,
} from './tool-arguments';

/** Calls a tool of an MCP server. */
export async function readMcpTool(
  source: WidgetDataSource,
  context: SourceContext,
): Promise<SourceAnswer> {
  const { filterValues, signal } = context;
  const { operation, parameters, sheetColumns } = source;
  const serverId = resolveWidgetConnectorId(source, mcpManager.list());
  if (!serverId) throw noConnector(source);
  // Dashboards may be open before the servers are there.
  await mcpManager.untilConnected(serverId, signal);
  const tool = mcpManager
    .tools()
    .find((offered) => offered.serverId === serverId && offered.name === operation);
  assertToolAllowed(source, context, tool);
  const given = resolveParameters(parameters, filterValues);
  const open = openArguments(given, filterValues, tool?.inputSchema);
  const result = await mcpManager.executeTool(
    serverId,
    operation,
    inDeclaredTypes(withFilters(given, filterValues, open), tool?.inputSchema),
    signal,
  );
  return {
    data: { kind: 'answer', answer: contentOf(result, operation), shaping: { sheetColumns } },
    openArguments: open,
  };
}

/** Nobody means to delete something again at each refresh. */
function assertToolAllowed(
  source: WidgetDataSource,
  context: SourceContext,
  tool: McpServerTool | undefined,
): void {
  const permission = permissionFromMcpAnnotations(tool?.annotations);
  if (!tool || permission === 'read') return;
  const name = `“${tool.name}” of “${tool.serverName}”`;
  // This comes before `assertAllowed`, so that a permission stored earlier does not let a
  // destructive tool through. On dashboards that are not from the marketplace, such a tool goes on
  // to the check below.
  if (
    permission === 'destructive' &&
    context.dashboardId &&
    isFromMarketplace(context.dashboardId)
  ) {
    throw new Error(
      `This Marketplace widget wants to call ${name}, which can delete data. Orvane never does that for a widget.`,
    );
  }
  assertAllowed(source, context, `call ${name} at each refresh`);
}

/** Widgets have their parameters as text, and servers take no "10" for a number. */
function inDeclaredTypes(
  given: Readonly<Record<string, unknown>>,
  inputSchema: unknown,
): Record<string, unknown> {
  // An argument without a declared type passes as it is. A blank one is left out unless its type
  // is string: "" for an integer is dropped, while "" for a string is sent. The blank check looks
  // at the value as given, not at what `withLists` made of it.
  const converted = Object.entries(withLists(given, inputSchema)).flatMap(([name, value]) => {
    const type = declaredType(inputSchema, name);
    if (!type) return [[name, value]];
    const isLeftOut = type !== 'string' && given[name] === '';
    return isLeftOut ? [] : [[name, normalizeToolArgument(name, value, type)]];
  });
  return Object.fromEntries(converted);
}

/** The data in a tool's result, which most servers write as JSON into a text. */
export function contentOf(result: unknown, operation: string): unknown {
  // What is no record has no parts to look through, and is the data itself.
  if (!isRecord(result)) return result;
  const { content, structuredContent, isError } = result;
  const texts = (Array.isArray(content) ? content : []).flatMap((part: unknown) =>
    isRecord(part) && typeof part['text'] === 'string' ? [part['text']] : [],
  );
  // Errors are handled before any data is read, or their text could end up as a record. The detail
  // is cut to 300 characters, and the dash is left out when there is none.
  if (isError === true) {
    const detail = texts.join(' ').slice(0, 300).trim();
    throw new Error(`"${operation}" reported an error${detail && ` — ${detail}`}`);
  }
  if (isRecord(structuredContent)) {
    // It has to be an object, so that a list is put into one.
    const [only, ...others] = Object.values(structuredContent);
    // Only a list that is the sole property is unwrapped: `{ result: [1, 2] }` gives `[1, 2]`,
    // while `{ items: [1, 2], total: 2 }` stays whole, so that the total is not lost.
    return Array.isArray(only) && others.length === 0 ? only : structuredContent;
  }
  // Several texts with a record each become a list: '{"id":1}' and '{"id":2}' give two records. A
  // single record is returned without a list around it, and when no text holds one, the whole
  // result is the answer.
  const parsed = texts.map(parseJson).filter(isRecord);
  return parsed.length > 1 ? parsed : (parsed[0] ?? result);
}
