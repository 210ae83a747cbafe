/*
 * Compares the workflow version that each calling step is pinned to with the current one. The
 * input is parsed first, then every call found in it gets one entry, whose status is missing,
 * current, compatible or breaking.
 */
import {
  compareWorkflowComponentContracts,
  type WorkflowComponentUpgrade,
} from '#shared/workflow/component-upgrade';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import { readCurrentWorkflow, resolveWorkflowVersion } from '../../records/stored-workflow';
import { subWorkflowCalls } from '../../records/workflow-references';

type Call = ReturnType<typeof subWorkflowCalls>[number];

/** Tells for each step that calls another workflow whether it could call the latest version. */
export function componentUpgrades(input: unknown): WorkflowComponentUpgrade[] {
  return subWorkflowCalls(workflowSchema.parse(input)).map(upgradeOf);
}

function upgradeOf({ step, targetId, version }: Call): WorkflowComponentUpgrade {
  const current = readCurrentWorkflow(targetId);
  // The part that all outcomes share. The empty lists stay unless a later spread replaces them.
  const upgrade = {
    stepId: step.id,
    stepName: step.name,
    workflowId: targetId,
    workflowName: current?.name ?? (targetId || 'Unknown workflow'),
    pinnedVersion: version,
    latestVersion: current?.workflowVersion ?? '',
    changes: [],
    blockers: [],
  };
  const missing = (blocker: string) => ({
    ...upgrade,
    status: 'missing' as const,
    blockers: [blocker],
  });
  if (!current) return missing('The referenced workflow no longer exists.');
  const pinned = resolveWorkflowVersion(current, version);
  if (!pinned) return missing(`Pinned version ${version || '(none)'} is unavailable.`);
  // This compares identity, not content: it holds only if the version resolved to the very object
  // that was read as current. Otherwise the contracts are compared.
  if (pinned === current) return { ...upgrade, status: 'current' };
  const differences = compareWorkflowComponentContracts(step, pinned.contract, current.contract);
  const status = differences.blockers.length > 0 ? 'breaking' : 'compatible';
  // The differences have to come after the defaults, or the empty blockers would hide the real
  // ones.
  return { ...upgrade, ...differences, status };
}
