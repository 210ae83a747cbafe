import type { WorkflowVersionAction } from '#shared/records/workflow';
import { type WorkflowDefinition, workflowFieldsSchema } from '#shared/workflow/definition';
import { workflowSchema } from '#shared/workflow/workflow-schema';
import { sizeFault } from '#shared/workflow/workflow-size';

import { workflowRepo } from '../database/repos/workflow-repo';

/** Null when nothing is stored. A stored definition that breaks the rules fails with what is wrong. */
export function readCurrentWorkflow(id: string): WorkflowDefinition | null {
  const stored = workflowRepo.get(id);
  return stored && parseWorkflow(stored.jsonContent);
}

/** The workflow as it was at that version, which callers can pin. Null when it never had it. */
export function resolveWorkflowVersion(
  current: WorkflowDefinition,
  version: string,
): WorkflowDefinition | null {
  if (current.workflowVersion === version) return current;
  const stored = workflowRepo.getSemanticVersion(current.id, version);
  return stored && parseWorkflow(stored.jsonContent);
}

/** One that is too large to be checked can still be looked at and made smaller, but not run. */
export function parseWorkflow(json: string): WorkflowDefinition {
  const document: unknown = JSON.parse(json);
  const schema = sizeFault(document) ? workflowFieldsSchema : workflowSchema;
  return schema.parse(document);
}

/** Stores a definition and its version at once. Without the previous one its version might be lost. */
export function saveVersionedWorkflow(
  workflow: WorkflowDefinition,
  action: WorkflowVersionAction,
  previous?: WorkflowDefinition | null,
): WorkflowDefinition {
  workflowRepo.saveVersioned({
    ...versionOf(workflow),
    id: workflow.id,
    enabled: workflow.enabled,
    action,
    ...(previous && { previous: versionOf(previous) }),
  });
  return workflow;
}

function versionOf(workflow: WorkflowDefinition) {
  const { name, workflowVersion: version } = workflow;
  return { name, version, jsonContent: JSON.stringify(workflow) };
}

/**
 * The version after this one that the workflow never had: after a restore there are later ones, and
 * who has pinned one of them goes on with what it was.
 */
export function nextVersion({ id, workflowVersion }: WorkflowDefinition): string {
  let last = workflowVersion;
  let next = bumpPatchVersion(last);
  while (next !== last && workflowRepo.getSemanticVersion(id, next)) {
    last = next;
    next = bumpPatchVersion(last);
  }
  return next;
}

/** "1.0.9" becomes "1.0.10". Any other text stays as it is. */
function bumpPatchVersion(version: string): string {
  const [, line, patch] = /^(\d+\.\d+)\.(\d+)$/.exec(version) ?? [];
  return line === undefined ? version : `${line}.${Number(patch) + 1}`;
}
