import { standIn } from '../standin';

/** A tool as its server describes it. */
export interface ConnectedTool {
  readonly serverId: string;
  readonly serverName: string;
  readonly name: string;
  readonly description?: string;
  readonly inputSchema?: unknown;
  readonly annotations?: unknown;
}

export const mcpManager = standIn('Connecting MCP servers', (missing) => ({
  async connectEnabled(): Promise<void> {},
  async disconnectAll(): Promise<void> {},
  connectedCount: (): number => 0,
  /** The tools of every connected server. */
  tools: (): readonly ConnectedTool[] => [],
  /** Calls a tool of a connected server. The answer is a text or anything else that JSON can hold. */
  executeTool: async (
    _serverId: string,
    _toolName: string,
    _args: Readonly<Record<string, unknown>>,
    _signal?: AbortSignal,
  ): Promise<unknown> => missing(),
}));
