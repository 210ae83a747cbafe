export const EXPOSED_KINDS = ['app', 'workflow'] as const;

/** An app or a workflow that other programs may run as a tool. */
export interface McpExposedItem {
  readonly kind: (typeof EXPOSED_KINDS)[number];
  readonly id: string;
}

/** What the user may offer as a tool. Only what is enabled is offered. */
export interface McpToolCandidate extends McpExposedItem {
  readonly name: string;
  readonly enabled: boolean;
  /** Unique among all apps and workflows. */
  readonly toolName: string;
}

/** Orvane's own MCP server, as the user sees it. */
export interface OwnMcpServerStatus {
  /** The user switched it on. */
  readonly enabled: boolean;
  readonly running: boolean;
  readonly port: number;
  readonly endpoint: string;
  /** What clients sign in with. Null while the server is off. */
  readonly token: string | null;
  readonly exposed: readonly McpExposedItem[];
  /** Whether clients may search the knowledge base. */
  readonly exposeKnowledge: boolean;
  /** Why the server could not start. */
  readonly error: string | null;
  readonly candidates: readonly McpToolCandidate[];
}
