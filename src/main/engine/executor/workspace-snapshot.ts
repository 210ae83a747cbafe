import { isRecord, plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { taskStepRepo } from '../../database/repos/task-step-repo';
import { gitSearchService } from '../../workspaces/git/git-search-service';

/**
 * Commits the workspace as it is, so that the user can go back behind what an agent does next.
 * Answers the line of the log that names the commit, where one was made.
 */
export async function snapshotWorkspace({ task, log }: StepContext): Promise<string | undefined> {
  try {
    const result: unknown = await gitSearchService.gitSnapshot(task.id);
    if (!isRecord(result) || result.skipped) return undefined;
    if (!result.success) throw new Error(plainText(result.error));
    const line = `Workspace snapshot created at ${plainText(result.commit) || 'the current commit'}.`;
    log.info(line);
    return line;
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'unknown git error';
    log.warn(`Workspace snapshot could not be created: ${reason}`);
    return undefined;
  }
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
