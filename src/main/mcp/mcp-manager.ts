import { standIn } from '../standin';

export const mcpManager = standIn('Connecting MCP servers', (missing) => ({
  async connectEnabled(): Promise<void> {},
  async disconnectAll(): Promise<void> {},
  /** Calls a tool of a connected server. The answer is a text or anything else that JSON can hold. */
  executeTool: async (
    _serverId: string,
    _toolName: string,
    _args: Readonly<Record<string, unknown>>,
    _signal?: AbortSignal,
  ): Promise<unknown> => missing(),
}));
