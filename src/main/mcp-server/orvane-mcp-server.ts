import { standIn } from '../standin';

export const orvaneMcpServer = standIn("Orvane's own MCP server", () => ({
  async start(): Promise<void> {},
  async stop(): Promise<void> {},
}));
