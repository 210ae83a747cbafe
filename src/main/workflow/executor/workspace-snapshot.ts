import { isRecord, plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { gitSearchService } from '../../workspaces/git/git-search-service';

/** Commits the workspace as it is, so that the user can go back behind what an agent does next. */
export async function snapshotWorkspace({ task, log }: StepContext): Promise<void> {
  try {
    const result: unknown = await gitSearchService.gitSnapshot(task.id);
    if (!isRecord(result) || result.skipped) return;
    if (!result.success) throw new Error(plainText(result.error));
    log.info(`Workspace snapshot created at ${plainText(result.commit) || 'the current commit'}.`);
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'unknown git error';
    log.warn(`Workspace snapshot could not be created: ${reason}`);
  }
}
