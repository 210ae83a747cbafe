import type { ActivityItem, AgentCommand, LiveAgentRun } from '../../../services/live-agent-run';
import { runningDuration } from '../durations';

/** After this much silence, people wonder whether anything still happens. */
const QUIET_MS = 45_000;

export interface ActivityStatus {
  readonly text: string;
  /** Epoch milliseconds; 0 when nobody knows. */
  readonly since: number;
  readonly isCommand?: boolean;
}

export function runningCommand(items: readonly ActivityItem[]): AgentCommand | undefined {
  return items.findLast(({ command }) => command?.exitCode === null)?.command;
}

/** What an agent does right now. `items` are those of its run from `since` on. */
export function activityStatus(
  { turn, turnStartedAt, modelChars }: LiveAgentRun,
  items: readonly ActivityItem[],
  since: number,
): ActivityStatus {
  const command = runningCommand(items);
  if (command) {
    return { text: `Running ${command.command}`, since: command.startedAt, isCommand: true };
  }
  const last = items.at(-1);
  if (last?.kind === 'step' && !last.result && last.action !== 'run_command') {
    return { text: last.title, since: last.at };
  }
  if (turnStartedAt > 0 && turnStartedAt >= Math.max(since, last?.at ?? 0)) {
    const text =
      modelChars > 0
        ? `Thinking — writing step ${turn} (${modelChars.toLocaleString()} characters)`
        : `Waiting for the model to answer (step ${turn})`;
    return { text, since: turnStartedAt };
  }
  return { text: 'Working', since: last?.at ?? since };
}

/** Reassures whoever watches a run that has said nothing for a while. */
export function quietNote(silenceMs: number, runsCommand: boolean): string {
  if (silenceMs < QUIET_MS) return '';
  const reason = runsCommand
    ? 'The command is still running — builds and test suites often go quiet while they compile.'
    : 'The agent is still running; local models can take a while on large files. You can pause at any time — nothing is lost.';
  return `No new output for ${runningDuration(silenceMs)}. ${reason}`;
}
