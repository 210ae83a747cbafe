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
  try {
    const { result, edits } = await countChanges(run, () =>
      withinLimits(context.signal, `MCP tool "${tool}"`, (signal) =>
        mcpManager.executeTool(server, tool, input, signal),
      ),
    );
    const text = typeof result === 'string' ? result : (JSON.stringify(result, null, 2) ?? '');
    return observe(truncate(text, MAX_OBSERVATION), edits);
  } catch (error) {
    return observe(`MCP tool error: ${messageOf(error)}`);
  }
};

/** Waits neither longer than a tool may take, nor after the run has ended. */
async function withinLimits<Result>(
  run: AbortSignal,
  name: string,
  call: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const seconds = MCP_TOOL_TIMEOUT_MS / 1000;
  const limit = new AbortController();
  const { promise: stopped, reject } = Promise.withResolvers<never>();
  const stop = (reason: string) => {
    const error = new Error(reason);
    reject(error);
    limit.abort(error);
  };
  const timer = setTimeout(stop, MCP_TOOL_TIMEOUT_MS, `${name} timed out after ${seconds}s`);
  const cancel = () => stop('Cancelled');
  run.addEventListener('abort', cancel, { once: true });
  if (run.aborted) cancel();
  try {
    return await Promise.race([stopped, call(limit.signal)]);
  } finally {
    clearTimeout(timer);
    run.removeEventListener('abort', cancel);
  }
}
