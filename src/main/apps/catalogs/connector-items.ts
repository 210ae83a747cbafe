import { apiToolResultData } from '#shared/connectors/api-tool-response';

import { connectorToolService } from '../../integrations/tools/connector-tool-service';

export interface ConnectorItemsRequest {
  readonly connectorId: string;
  /** Finds the connector of an app that came from another machine. */
  readonly connectorName?: string | undefined;
  readonly toolName: string;
  readonly arguments?: Readonly<Record<string, string>> | undefined;
}

/** What a connector offers for choice. Opening a form changes nothing, so only a tool that reads runs. */
export async function connectorItems(
  { connectorId, connectorName = '', toolName, arguments: given = {} }: ConnectorItemsRequest,
  signal?: AbortSignal,
): Promise<{ readonly data: unknown }> {
  const tool =
    connectorToolService.findTool(connectorId, toolName) ??
    connectorToolService.findTool(connectorName, toolName);
  if (!tool) {
    throw new Error(
      `"${toolName}" is not available on that connector. Re-select the source on this field.`,
    );
  }
  if (tool.permission !== 'read') {
    const reason = tool.permission ? 'changes data' : 'does not declare that it only reads data';
    throw new Error(
      `"${toolName}" ${reason}, so it cannot fill a picker. Choose a read-only capability.`,
    );
  }
  const answer = await connectorToolService.runTool(tool, given, { signal });
  return { data: tool.source === 'api' ? apiToolResultData(answer, toolName) : answer };
}
