/*
 * Calls a tool of an MCP server for the model, with a minute at most, and returns its result as
 * text together with the number of workspace edits that countChanges found around the call.
 */
import { withinTime } from '#node/within-time';
import { truncate } from '#shared/agent/texts';
import { messageOf } from '#shared/errors';

import { mcpManager } from '../../mcp/mcp-manager';
import { logAgent } from '../log-agent';
import type { AgentTool } from '../tool';
import { MAX_OBSERVATION, observe } from './outcome';
import { countChanges } from './workspace-changes';

const MCP_TOOL_TIMEOUT_MS = 60_000;

export const callMcpTool: AgentTool = async (run) => {
  const { context, action } = run;
  const { server, tool_name: tool, tool_input: input = {} } = action;
  if (!server) return observe('call_mcp_tool requires "server".');
  if (!tool) return observe('call_mcp_tool requires "tool_name".');
  logAgent(context, 'tool', `Calling MCP tool ${tool}`, `server: ${server}`);
  const timeoutMessage = `MCP tool "${tool}" timed out after ${MCP_TOOL_TIMEOUT_MS / 1000}s`;
  try {
    const { result, edits } = await countChanges(run, () =>
      withinTime({ ms: MCP_TOOL_TIMEOUT_MS, timeoutMessage, signal: context.signal }, (signal) =>
        mcpManager.executeTool(server, tool, input, signal),
      ),
    );
    // JSON.stringify gives undefined for a tool that returns undefined, hence the empty text.
    const text = typeof result === 'string' ? result : (JSON.stringify(result, null, 2) ?? '');
    return observe(truncate(text, MAX_OBSERVATION), edits);
  } catch (error) {
    // When the run was aborted, that is the reason told, whatever error the call ended with.
    return observe(`MCP tool error: ${context.signal.aborted ? 'Cancelled' : messageOf(error)}`);
  }
};
