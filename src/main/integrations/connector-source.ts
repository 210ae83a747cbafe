import type { ConnectorSummary, ToolDescription } from '#shared/records/connector';

export interface ToolCallOptions {
  readonly signal?: AbortSignal;
}

/** A connector with what it offers. Lists count its tools themselves. */
export interface SourceConnector extends Pick<ConnectorSummary, 'id' | 'name'> {
  readonly tools: readonly ToolDescription[];
  /** Turned-off connectors are found by name and id, and not listed. */
  readonly enabled: boolean;
  readonly status: Pick<ConnectorSummary, 'status' | 'statusLabel' | 'statusDetail'>;
}

/** A kind of connectors: imported APIs, MCP servers, databases, the workspace of a task. */
export interface ConnectorSourceService {
  readonly source: ConnectorSummary['source'];
  /** What is there right now. What cannot be reached is left out. */
  list(): readonly SourceConnector[];
  /** Calls a tool by its exact name, and gives what the source answers. */
  run(
    connectorId: string,
    toolName: string,
    toolArguments: Readonly<Record<string, unknown>>,
    options?: ToolCallOptions,
  ): Promise<unknown>;
}
