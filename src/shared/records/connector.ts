import type { ConnectorStatusView } from '#shared/connectors/connector-status';
import type { ToolPermission } from '#shared/connectors/tool-permission';

export type ConnectorSource = 'workspace' | 'mcp' | 'api' | 'database';

/** A service whose tools workflows, apps and the assistant can call. */
export interface ConnectorSummary {
  readonly id: string;
  readonly name: string;
  readonly source: ConnectorSource;
  readonly toolCount: number;
  /** How many of its tools may do what; null when the service says it of none. */
  readonly permissions: Readonly<Record<ToolPermission, number>> | null;
  readonly status: ConnectorStatusView['status'];
  readonly statusLabel: string;
  /** A sentence, or the empty text. */
  readonly statusDetail: string;
}

export interface ToolDescription {
  /** Unique within its connector. */
  readonly name: string;
  readonly description: string;
  /** A JSON Schema of the arguments; some MCP tools give none. */
  readonly inputSchema: object | null;
  /** Null when the service does not say. */
  readonly permission: ToolPermission | null;
}

export interface ConnectorTool extends ToolDescription {
  readonly connectorId: string;
  readonly connectorName: string;
  readonly source: ConnectorSource;
}
