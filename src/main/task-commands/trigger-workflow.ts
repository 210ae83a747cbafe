import { safeParse } from '../database/client';
import { workflowRepo } from '../database/repos/workflow-repo';

/** A disabled trigger may wait for a workflow that is not ready yet. */
export function assertWorkflowRunnable(workflowId: string, enabled: boolean): void {
  const workflow = workflowRepo.get(workflowId);
  if (!workflow) throw new Error('Choose a valid workflow for this trigger.');
  const definition = safeParse<{ enabled?: boolean }>(workflow.jsonContent, {});
  if (enabled && definition.enabled === false) {
    throw new Error(
      'Choose an enabled workflow for this trigger, or disable the trigger until the workflow is ready.',
    );
  }
}
