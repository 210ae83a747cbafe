import { type AgentLogKind, formatAgentLogLine } from '#shared/agent/log-line';
import type { StepContext } from '#shared/workflow/step-context';

/** Writes what the agent does to the log of its step. Chats and screens read these lines back. */
export function logAgent(
  { log }: Pick<StepContext, 'log'>,
  kind: AgentLogKind,
  title: string,
  detail?: string,
): void {
  log[kind === 'warning' ? 'warn' : 'info'](formatAgentLogLine({ kind, title, detail }));
}
