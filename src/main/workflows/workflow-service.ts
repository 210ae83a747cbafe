import { describeObstacles } from '#shared/workflow/run-obstacles';
import { readWorkflow, type WorkflowCheck } from '#shared/workflow/workflow-schema';

import { taskRepo } from '../database/repos/task-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { componentUpgrades } from './components/component-upgrades';
import { runObstacles } from '../engine/run-obstacles';
import {
  createWorkflow,
  duplicateWorkflow,
  ensureDefaultWorkflow,
  removeWorkflow,
  resetDefaultWorkflow,
  restoreWorkflowVersion,
  updateWorkflow,
} from './edit-workflow';
import {
  getWorkflow,
  semanticVersion,
  versionSnapshot,
  workflowHistory,
  workflowRuns,
} from '../records/read-workflow';
import {
  exportEncryptedWorkflow,
  importEncryptedWorkflow,
  p2pPublicKey,
} from './sharing/share-workflow';
import { workflowUsage } from './workflow-usage';

/**
 * The workflows of the user. A definition is stored only when it passes every rule, and each version
 * that it ever had stays there for those who call it.
 */
export const workflowService = {
  list: workflowRepo.list,
  get: getWorkflow,
  getRaw: (id: string): string | null => workflowRepo.get(id)?.jsonContent ?? null,
  semanticVersion,
  validate: checkWorkflow,
  usage: workflowUsage,
  componentUpgrades,
  history: workflowHistory,
  versionSnapshot,
  runs: workflowRuns,
  runStats: taskRepo.workflowRunStats,

  create: createWorkflow,
  duplicate: duplicateWorkflow,
  update: updateWorkflow,
  restoreVersion: restoreWorkflowVersion,
  remove: removeWorkflow,
  ensureDefault: ensureDefaultWorkflow,
  resetDefault: resetDefaultWorkflow,

  p2pPublicKey,
  exportEncryptedWorkflow,
  importEncryptedWorkflow,
};

/** What is wrong with a definition, and else what keeps it from running now. */
function checkWorkflow(input: unknown): WorkflowCheck {
  const { workflow, errors } = readWorkflow(input);
  if (!workflow) return { valid: false, errors };
  const obstacle = describeObstacles(runObstacles(workflow));
  return { valid: true, errors: [], ...(obstacle && { obstacle }) };
}
