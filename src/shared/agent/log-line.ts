import { truncate } from './texts';

export const AGENT_LOG_KINDS = [
  'status',
  'model',
  'thought',
  'tool',
  'edit',
  'command',
  'success',
  'warning',
] as const;
export type AgentLogKind = (typeof AGENT_LOG_KINDS)[number];

/** A line in which the agent tells the log of its step what it does. */
export interface AgentLogLine {
  readonly kind: AgentLogKind;
  readonly title: string;
  readonly detail?: string;
}

const MAX_DETAIL_CHARS = 500;

export const formatAgentLogLine = ({ kind, title, detail }: AgentLogLine): string =>
  `[agent:${kind}] ${title}${detail ? ` -- ${truncate(detail, MAX_DETAIL_CHARS)}` : ''}`;

/** Reads such a line back, or undefined when somebody else wrote it. */
export function parseAgentLogLine(line: string): AgentLogLine | undefined {
  const [, label, title = '', detail] =
    /^\[agent:(\w+)\] ([^]*?)(?:\s+--\s+([^]*))?$/.exec(line) ?? [];
  const kind = AGENT_LOG_KINDS.find((known) => known === label);
  return kind && { kind, title, ...(detail && { detail }) };
}
