import { workflowJsonRequiresAi } from '#shared/ai-requirement';

import { safeParse } from '../database/client';
import { workflowRepo } from '../database/repos/workflow-repo';
import { assertAgentConfigured } from '../providers/agent-configured';

/** A workflow as a task keeps it: later changes of the workflow do not change the task. */
export interface FrozenWorkflow {
  readonly workflowId: string;
  readonly workflowSnapshot: string;
}

/** Fails with a sentence for the user when the workflow cannot run now. */
export function freezeRunnableWorkflow(workflowId: string): FrozenWorkflow {
  const frozen = freezeWorkflow(workflowId);
  assertCanRun(frozen.workflowSnapshot);
  return frozen;
}

export function freezeWorkflow(workflowId: string): FrozenWorkflow {
  const stored = workflowRepo.get(workflowId);
  if (!stored) throw new Error(`Workflow not found: ${workflowId}`);
  const { jsonContent } = stored;
  // One that cannot be read passes here. Its run tells what is wrong with it.
  if (safeParse<{ enabled?: boolean } | null>(jsonContent, null)?.enabled === false) {
    throw new Error(`Workflow is disabled: ${workflowId}`);
  }
  return { workflowId, workflowSnapshot: jsonContent };
}

export function assertCanRun(workflowSnapshot: string): void {
  if (workflowJsonRequiresAi(workflowSnapshot)) assertAgentConfigured();
}
