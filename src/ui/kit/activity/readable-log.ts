import type { AgentLogKind } from '#shared/agent/log-line';

/** What people read in place of the agent's marks. Other marks stay as they are. */
const AGENT_LABELS: Partial<Record<AgentLogKind, string>> = {
  status: 'Agent',
  thought: 'Thinking',
  tool: 'Tool',
  edit: 'Edit',
  command: 'Command',
  success: 'Done',
  warning: 'Warning',
};

const REPLACEMENTS: readonly (readonly [RegExp, string])[] = [
  [/^\[(?:INFO|WARN|ERROR)\]\s*/i, ''],
  ...Object.entries(AGENT_LABELS).map(
    ([kind, label]) => [new RegExp(`^\\[agent:${kind}\\]\\s*`, 'i'), `${label}: `] as const,
  ),
  [/\s--\s/g, ' - '],
];

/** A line of a step's log, without the marks that are meant for programs. */
export function readableLogLine(line: string): string {
  return REPLACEMENTS.reduce((text, [mark, label]) => text.replace(mark, label), line);
}

/** The lines of a step's log that say something, as people read them. */
export function readableLog(logs: string | null): string[] {
  return (logs ?? '')
    .split('\n')
    .map((line) => readableLogLine(line.trim()))
    .filter(Boolean);
}
