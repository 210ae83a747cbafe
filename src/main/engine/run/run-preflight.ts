import type { Task } from '#shared/records/task';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { WorkflowBlockedError } from '#shared/workflow/errors';
import { secretNamesIn } from '#shared/workflow/secret-names';
import { sizeFault } from '#shared/workflow/workflow-size';

import { secretsRepo } from '../../database/repos/secrets-repo';
import { installationReceiptForResource } from '../../records/installation-receipts';

/** Blocks a run that cannot end well before somebody has changed the workflow, installed an update or set a secret. */
export function assertRunnable({ input }: Pick<Task, 'input'>, workflow: WorkflowDefinition): void {
  const tooLarge = sizeFault(workflow);
  if (tooLarge) throw new WorkflowBlockedError(`"${workflow.name}" cannot run. ${tooLarge}`);
  const appId = input?.appId;
  const receipt =
    installationReceiptForResource(workflow.id, 'WORKFLOW') ??
    (typeof appId === 'string' ? installationReceiptForResource(appId, 'APP') : undefined);
  if (receipt?.updateBlocked) {
    throw new WorkflowBlockedError(
      `A required update is available for "${workflow.name}" and must be installed before this can run. Open Marketplace to update.`,
    );
  }
  const missing = missingSecrets(workflow);
  if (missing.length > 0) {
    throw new WorkflowBlockedError(
      `This workflow needs secrets that are not configured yet: ${missing.join(', ')}. Open the workflow's Secrets tab and add them before running.`,
    );
  }
}

function missingSecrets(workflow: WorkflowDefinition): string[] {
  const names = secretNamesIn(workflow);
  if (names.length === 0) return [];
  const secrets = secretsRepo.getForWorkflow(workflow.id);
  return names.filter((name) => !secrets[name]?.trim());
}
