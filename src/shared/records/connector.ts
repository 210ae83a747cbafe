import type { ConnectorStatusView } from '#shared/connectors/connector-status';

export type ConnectorSource = 'workspace' | 'mcp' | 'api' | 'database';

/** A service whose tools workflows, apps and the assistant can call. */
export interface ConnectorSummary {
  readonly id: string;
  readonly name: string;
  readonly source: ConnectorSource;
  readonly toolCount: number;
  readonly status: ConnectorStatusView['status'];
  readonly statusLabel: string;
  /** A sentence, or the empty text. */
  readonly statusDetail: string;
}

export interface ConnectorTool {
  readonly connectorId: string;
  readonly name: string;
  readonly description: string;
  /** What the tool may do. Some servers do not say. */
  readonly permission?: 'read' | 'write' | 'destructive';
  /** A JSON Schema, as the connector gives it. */
  readonly inputSchema?: unknown;
}
