/*
 * Declares the action that calls a tool on a connected server; its texts also read well when the
 * model left a name out.
 */
import { agentTool } from '../agent-tool';

export const callMcpTool = agentTool({
  fields: ['server', 'tool_name', 'tool_input'],
  effect: 'changes',
  needs: ['server', 'tool_name'],
  isForFiles: false,
  offered: 'usually',
  label: 'MCP tools',
  icon: 'plug',
  forModel:
    '{"action":"call_mcp_tool","server":"<server id>","tool_name":"…","tool_input":{…}} calls one of the connected tools listed below.',
  title: ({ tool_name: tool, server }) => `Use ${tool || 'tool'}${server ? ` (${server})` : ''}`,
  describe: ({ tool_name: tool = '', server = '' }) =>
    `calling MCP tool "${tool}" on server "${server}"`,
  sameAs: ({ server, tool_name: tool }) => [server, tool],
  approval: {
    icon: 'plug',
    title: 'Use this tool?',
    // Server "db" with tool "query" gives the key "mcp:db:query", whatever the input. With no tool
    // name the label reads "the MCP tool".
    similar: ({ server = '', tool_name: tool = '' }) => ({
      key: `mcp:${server}:${tool}`,
      label: `the ${tool || 'MCP'} tool`,
    }),
  },
});
