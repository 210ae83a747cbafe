import {
  type AgentAction,
  changesFilesOnly,
  describeAgentAction,
  factsOf,
} from '#shared/agent/actions';
import type { StepContext } from '#shared/workflow/step-context';

import { safeResolve } from '../safe-resolve';
import type { ToolOutcome } from '../tool';
import { isVerificationCommand } from '../tools/commands/native-command';
import { readTextFile } from '../tools/files/text-file';
import { AgentCheckpointPersistenceError } from './errors';
import type { ChosenAction } from './skip-rules';

/**
 * Fails for a change that was made before this run went on and that would be made twice. A fingerprint
 * knows only how long a text is, so the file tells whether this one is there already.
 */
export async function assertNotDoneBefore(
  { hasCheckpointedAgentAction, workspaceDir }: StepContext,
  { action, fingerprint }: ChosenAction,
  hasChangedFiles: boolean,
): Promise<void> {
  const { action: name, command = '' } = action;
  if (factsOf(action).effect !== 'changes' || !hasCheckpointedAgentAction?.(fingerprint)) return;
  // A command tells something new after every change, and a check always.
  const isRepeated = changesFilesOnly(action)
    ? await isInFile(workspaceDir, action)
    : !hasChangedFiles && !isVerificationCommand(command);
  if (!isRepeated) return;
  // No policy refuses it: after the next change it may be needed again.
  throw new Error(
    `Checkpoint replay prevented: ${name} was already completed before this continuation. Inspect the current workspace and choose the next unfinished action.`,
  );
}

/** Whatever else changes files can tell by itself that there is nothing left to do. */
async function isInFile(root: string, action: AgentAction): Promise<boolean> {
  const { action: name, path = '', contents, old_str: old, new_str: replacement } = action;
  if (name !== 'write_file' && name !== 'patch_file') return false;
  const text = (await readTextFile(safeResolve(root, path)))?.text;
  if (text === undefined) return false;
  if (name === 'write_file') return text === contents;
  // What adds to a passage would find it again, and add to it twice.
  return !!old && !!replacement?.includes(old) && text.includes(replacement);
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
