import { workflowJsonRequiresAi } from '#shared/ai-requirement';
import { describeObstacles } from '#shared/workflow/run-obstacles';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import { safeParse } from '../database/client';
import { workflowRepo } from '../database/repos/workflow-repo';
import { runObstacles } from '../engine/run-obstacles';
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

/** A secret may still be set before the run begins, which then asks again. */
export function assertCanRun(workflowSnapshot: string): void {
  const { data: workflow } = workflowSchema.safeParse(safeParse(workflowSnapshot, null));
  if (!workflow) {
    if (workflowJsonRequiresAi(workflowSnapshot)) assertAgentConfigured();
    return;
  }
  const obstacles = runObstacles(workflow);
  if (obstacles.some(({ kind }) => kind === 'agent')) assertAgentConfigured();
  const lasting = obstacles.filter(({ kind }) => kind !== 'secret');
  if (lasting.length > 0) throw new Error(describeObstacles(lasting));
}
