import type { StepContext } from '#shared/workflow/step-context';

import { taskStepRepo } from '../../database/repos/task-step-repo';
import { taskSnapshots } from '../../workspaces/snapshots/task-snapshots';

/**
 * Keeps the workspace as it is, so that the user can go back behind what an agent does next. Answers
 * the line of the log that names the snapshot, or says that there is none.
 */
export async function snapshotWorkspace({
  task,
  log,
  providers,
}: StepContext): Promise<string | undefined> {
  const providerId = providers[0]?.id;
  const { commit, error } = await taskSnapshots.take(task.id, { providerId });
  const line = commit
    ? `Workspace snapshot created at ${commit}.`
    : `Workspace snapshot could not be created: ${error || 'unknown git error'}. What the agent changes cannot be undone as a whole.`;
  log[commit ? 'info' : 'warn'](line);
  return line;
}

/** The log of a long step has lost its beginning, and the way back with it: it is told again. */
export function repeatLostSnapshot({ log }: StepContext, recordId: string, line: string): void {
  // Writes the lines that still wait.
  log.setActiveStep(null);
  const stored = taskStepRepo.getById(recordId)?.logs;
  if (!stored || stored.includes(line)) return;
  log.setActiveStep(recordId);
  log.info(line);
  log.setActiveStep(null);
}
