import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { logAgent } from '../log-agent';
import { agentRequestService } from '../requests/agent-request-service';
import { askerOf } from '../requests/asker';

const OPTIONS = [
  {
    id: 'fix',
    label: 'Fix the errors, then retry',
    description: 'Read the failing output, edit the files it names, and run the check again.',
  },
  {
    id: 'direction',
    label: 'Follow my direction',
    description: 'Type below what the agent should do instead.',
  },
  { id: 'stop', label: 'Stop here', description: 'End this session. You can retry later.' },
];

const FIX =
  'Read the errors from the last failing command, open the files they name, fix the cause in the code, then run that command again. Do not re-run it before changing something.';
const ANOTHER_WAY = 'Continue, taking a different approach from the one that stalled.';

/** How a stuck agent goes on. Without a direction it does not. */
export interface StallAnswer {
  readonly direction?: string;
  /** The user said so. Nobody having answered is something else. */
  readonly isEnd?: boolean;
}

/** Asks the user how a stuck agent should go on. */
export async function askToContinueAfterStall(
  context: StepContext,
  explanation: string,
  lastFailure: string,
): Promise<StallAnswer> {
  logAgent(context, 'status', 'The agent is stuck — asking you how to continue', explanation);
  const { status, choices, text } = await agentRequestService.askQuestion({
    ...askerOf(context),
    question: `The agent is stuck: it ${explanation}. How should it continue?`,
    detail: [lastFailure, 'The work so far is kept either way.'].filter(Boolean).join('\n\n'),
    options: OPTIONS,
  });
  if (status === 'cancelled') throw new WorkflowCancelledError();
  const choice = choices[0]?.id ?? (text && 'direction');
  if (status !== 'answered' || !choice) return {};
  if (choice === 'stop') return { isEnd: true };
  const said = text || choices.map(({ label }) => label).join('; ');
  logAgent(context, 'status', 'You answered — continuing', said);
  return { direction: text || (choice === 'fix' ? FIX : ANOTHER_WAY) };
}
