/*
 * Throws a WorkflowBlockedError at the first check that fails: the workflow's size, then a
 * required update, then the remaining obstacles. A normal return is the only sign that the run may
 * go on. Both WorkflowRun and runSubWorkflow call it, so a called workflow has to pass the same
 * checks as the one at the top.
 */
import type { Task } from '#shared/records/task';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { WorkflowBlockedError } from '#shared/workflow/errors';
import { describeObstacles } from '#shared/workflow/run-obstacles';
import { sizeFault } from '#shared/workflow/workflow-size';

import { installationReceiptForResource } from '../../records/installation-receipts';
import { runObstacles } from '../run-obstacles';

/** Blocks a run that cannot end well before somebody has changed the workflow, installed an update or set a secret. */
export function assertRunnable({ input }: Pick<Task, 'input'>, workflow: WorkflowDefinition): void {
  const tooLarge = sizeFault(workflow);
  if (tooLarge) throw new WorkflowBlockedError(`"${workflow.name}" cannot run. ${tooLarge}`);
  const appId = input?.appId;
  // The workflow's own receipt comes first. The app's is looked up only when there is none, and
  // only when the task's input names the app as a text.
  const receipt =
    installationReceiptForResource(workflow.id, 'WORKFLOW') ??
    (typeof appId === 'string' ? installationReceiptForResource(appId, 'APP') : undefined);
  if (receipt?.updateBlocked) {
    throw new WorkflowBlockedError(
      `A required update is available for "${workflow.name}" and must be installed before this can run. Open Marketplace to update.`,
    );
  }
  const obstacles = runObstacles(workflow);
  if (obstacles.length > 0) throw new WorkflowBlockedError(describeObstacles(obstacles));
}
