import type { AgentAction } from '#shared/agent/actions';
import type { AgentTraceNote } from '#shared/agent/run-hooks';
import { startOf } from '#shared/text/start-of';
import type { StepContext } from '#shared/workflow/step-context';

const start = (text: string | undefined, length: number) =>
  text === undefined ? null : startOf(text, length);

/** What a trace tells of an action. What files and commands hold never goes there. */
export const safeActionAttributes = (
  action: AgentAction,
  editCount = 0,
  exitCode?: number,
): Readonly<Record<string, unknown>> => ({
  action: action.action,
  path: start(action.path, 300),
  destinationPath: start(action.new_path, 300),
  server: start(action.server, 120),
  tool: start(action.tool_name, 120),
  editCount,
  exitCode: exitCode ?? null,
  contentChars: (action.contents ?? action.new_str ?? '').length,
});

/** Adds an entry to the trace of the run. */
export function trace(
  { observeAgent }: StepContext,
  category: string,
  name: string,
  status: 'ok' | 'info' | 'error' | 'blocked',
  attributes: AgentTraceNote['attributes'] = {},
  measured: Pick<AgentTraceNote, 'durationMs' | 'inputTokens' | 'outputTokens'> = {},
): void {
  observeAgent?.({ category, name, status, attributes, ...measured });
}
