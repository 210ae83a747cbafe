import { type AgentAction, factsOf } from '#shared/agent/actions';
import { truncate } from '#shared/agent/texts';
import { counted } from '#shared/text/counted';

import type { ToolOutcome } from '../tool';

/** What an action does, as the screens head it. */
export const activityTitle = (action: AgentAction): string => factsOf(action).title(action);

/** What came of an action, in a line. */
export function activityResultSummary(
  { action, summary }: AgentAction,
  { observation, edits, commandExitCode }: ToolOutcome,
): string {
  if (commandExitCode !== undefined) return `Exited ${commandExitCode}`;
  if (edits > 0) return `${counted(edits, 'change')} saved`;
  if (action === 'finish') return truncate(summary || 'Done', 240);
  return truncate(/^.*\S.*$/m.exec(observation)?.[0].trim() ?? '', 200);
}
