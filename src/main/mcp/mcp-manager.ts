import { standIn } from '../standin';

export const mcpManager = standIn('Connecting MCP servers', () => ({
  async connectEnabled(): Promise<void> {},
  async disconnectAll(): Promise<void> {},
}));
