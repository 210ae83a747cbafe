import { type AgentAction, describeAgentAction, factsOf } from '#shared/agent/actions';
import { WorkflowBlockedError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import type { ToolOutcome } from '../tool';
import { isVerificationCommand } from '../tools/commands/native-command';
import { AgentCheckpointPersistenceError } from './errors';
import type { ChosenAction } from './skip-rules';

/** Fails for a change that was made before this run went on. */
export function assertNotDoneBefore(
  { hasCheckpointedAgentAction }: StepContext,
  { action, fingerprint }: ChosenAction,
): void {
  const { action: name, command = '' } = action;
  // A check tells something new after every change.
  if (factsOf(action).effect !== 'changes' || isVerificationCommand(command)) return;
  if (!hasCheckpointedAgentAction?.(fingerprint)) return;
  throw new WorkflowBlockedError(
    `Checkpoint replay prevented: ${name} was already completed before this continuation. Inspect the current workspace and choose the next unfinished action.`,
  );
}

/** Has a successful change noted down by whoever keeps them for the run. */
export async function checkpointSuccessfulAgentAction(
  { checkpointAgentAction }: StepContext,
  { action, fingerprint }: ChosenAction,
  iteration: number,
  outcome: ToolOutcome,
): Promise<void> {
  if (!checkpointAgentAction || !hasSucceeded(action, outcome)) return;
  const { action: name, path, new_path: newPath } = action;
  try {
    await checkpointAgentAction({
      id: `${iteration}:${fingerprint}`,
      iteration,
      action: name,
      paths: [path, newPath].filter((each) => each !== undefined),
      openEndedMutation: !factsOf(action).isForFiles,
      summary: describeAgentAction(action),
      commandExitCode: outcome.commandExitCode,
    });
  } catch (error) {
    throw new AgentCheckpointPersistenceError(error);
  }
}

const hasSucceeded = (
  action: AgentAction,
  { observation, commandExitCode = 0 }: ToolOutcome,
): boolean =>
  factsOf(action).effect === 'changes' &&
  commandExitCode === 0 &&
  !hasFailed(observation) &&
  !observation.includes('no workspace change was made');

export const hasFailed = (observation: string): boolean =>
  observation.startsWith('Error:') || observation.includes(' failed:');

/** The fingerprint in the id of a stored change: "<session>:<turn>:<fingerprint>". */
export const checkpointActionFingerprint = (actionId: string): string | undefined =>
  /^[^:]+:[^:]+:([^]*)$/.exec(actionId)?.[1]?.trim() || undefined;
