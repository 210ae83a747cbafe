/*
 * Creates, copies, updates, restores, resets and deletes stored workflows, and writes an audit
 * entry for each. Input from outside is first validated as a full definition. Creating, updating
 * and restoring then check the references before a version is saved, so a failed check leaves the
 * stored state alone. Updating and restoring share one helper that holds on to the identity of the
 * record, while copying goes through creation.
 */
import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import { ValidationError } from '#shared/errors';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { isRecord } from '#shared/workflow/json-value';
import { readWorkflow, workflowSchema } from '#shared/workflow/workflow-schema';

import { recordAudit } from '../audit/audit';
import { defaultWorkflow } from './default-workflow';
import { Id } from '../core/ids';
import { type StoredDefinition, workflowRepo } from '../database/repos/workflow-repo';
import { installationReceiptForResource } from '../records/installation-receipts';
import { nextWorkflowCopyName } from './copy-name';
import {
  getWorkflow,
  requireStored,
  requireVersion,
  requireWorkflow,
} from '../records/read-workflow';
import {
  nextVersion,
  parseWorkflow,
  readCurrentWorkflow,
  saveVersionedWorkflow,
} from '../records/stored-workflow';
import { checkReferences } from '../records/workflow-references';
import { workflowReferenceBlockers } from './workflow-usage';

const now = () => new Date().toISOString();

/** Replaces the definition that has the same id, if there is one. */
export function createWorkflow(input: unknown): WorkflowDefinition {
  // One reading of the clock serves both fields, so a new workflow has equal times. They are
  // spread after the input and replace any times that it brought.
  const time = now();
  const workflow = {
    ...checkedDefinition(withGeneratedIdIfMissing(input)),
    createdAt: time,
    updatedAt: time,
  };
  checkReferences(workflow);
  saveVersionedWorkflow(workflow, 'created');
  const { id, name } = workflow;
  recordAudit({ action: 'Workflow Created', newValue: { id, name } });
  return workflow;
}

/** The copy starts a history of its own. What runs the source keeps running the source. */
export function duplicateWorkflow(sourceId: string): WorkflowDefinition {
  const source = requireWorkflow(sourceId);
  const names = workflowRepo.list().map(({ name }) => name);
  // Going through createWorkflow gives the copy fresh times and the usual checks. It also means
  // two audit entries for each copy, one for the creation and one that names the source.
  const copy = createWorkflow({
    ...source,
    id: Id.workflow(),
    name: nextWorkflowCopyName(source.name, names),
    workflowVersion: '1.0.0',
  });
  const { id, name } = copy;
  recordAudit({ action: 'Workflow Duplicated', newValue: { id, sourceId, name } });
  return copy;
}

/**
 * A definition that comes with the stored version gets the next one; any other version is kept. The
 * marketplace updates its own workflows, also those that nobody may edit.
 */
export function updateWorkflow(
  id: string,
  input: unknown,
  { byMarketplace = false } = {},
): WorkflowDefinition {
  const stored = requireStored(id);
  // Only an explicit false blocks the edit. Without a receipt, or with a receipt that does not set
  // the flag, the comparison fails and editing goes on.
  if (!byMarketplace && installationReceiptForResource(id, 'WORKFLOW')?.allowFork === false) {
    throw new Error(
      'This workflow was installed from the Marketplace with editing disabled by its publisher.',
    );
  }
  const incoming = checkedDefinition(input);
  const previous = parseWorkflow(stored.jsonContent);
  // With 1.2.0 stored, an incoming 1.2.0 moves on to the next version, while an incoming 2.0.0
  // stays 2.0.0. The test is plain equality, so a lower number such as 1.0.0 is kept as well.
  const workflowVersion =
    incoming.workflowVersion === previous.workflowVersion
      ? nextVersion(previous)
      : incoming.workflowVersion;
  const workflow = replace(stored, previous, { ...incoming, workflowVersion }, 'updated');
  const { name } = workflow;
  recordAudit({
    action: 'Workflow Updated',
    oldValue: stored.jsonContent,
    newValue: { id, name },
  });
  return workflow;
}

/** Makes an earlier state the current one, under the version that it had. */
export function restoreWorkflowVersion(id: string, versionId: string): WorkflowDefinition {
  const stored = requireStored(id);
  const snapshot = requireVersion(id, versionId);
  // The snapshot goes in with its own version number, without the step to a next version that
  // updateWorkflow takes.
  const workflow = replace(stored, parseWorkflow(stored.jsonContent), snapshot, 'restored');
  const { name } = workflow;
  recordAudit({
    action: 'Workflow Version Restored',
    oldValue: stored.jsonContent,
    newValue: { id, versionId, name },
  });
  return workflow;
}

/**
 * Saves a new state over a stored record. The id and creation time come from the record, whatever
 * the new state says, so neither an edit nor a snapshot can move it to another id.
 */
function replace(
  { id }: StoredDefinition,
  previous: WorkflowDefinition,
  next: WorkflowDefinition,
  action: 'updated' | 'restored',
): WorkflowDefinition {
  const workflow = { ...next, id, createdAt: previous.createdAt, updatedAt: now() };
  checkReferences(workflow);
  return saveVersionedWorkflow(workflow, action, previous);
}

/** Refuses while anything still runs the workflow. Tasks that ran it keep a copy of their own. */
export function removeWorkflow(id: string): void {
  if (id === DEFAULT_WORKFLOW_ID) {
    throw new Error('The default workflow cannot be deleted. You can reset it instead.');
  }
  // Looked up before the removal, and all blockers are named at once: two of them read as "used by
  // A and B".
  const blockers = workflowReferenceBlockers(id);
  if (blockers.length > 0) {
    throw new Error(
      `This workflow is used by ${blockers.join(' and ')}. Remove or reassign those references before deleting it.`,
    );
  }
  workflowRepo.remove(id);
  recordAudit({ action: 'Workflow Deleted', oldValue: { id } });
}

/** The workflow of tasks that name none, as the user left it. */
export function ensureDefaultWorkflow(): WorkflowDefinition {
  // Without a stored default this writes the built-in one, so the call can save and audit; once it
  // is stored, later calls just read it.
  return readCurrentWorkflow(DEFAULT_WORKFLOW_ID) ?? resetDefaultWorkflow();
}

/**
 * Overwrites the user's changes to the default workflow with the built-in definition. The stored
 * one is handed to the save as the previous state, and on first use there may be none.
 */
export function resetDefaultWorkflow(): WorkflowDefinition {
  const workflow = workflowSchema.parse({ ...defaultWorkflow(), updatedAt: now() });
  saveVersionedWorkflow(workflow, 'reset', getWorkflow(DEFAULT_WORKFLOW_ID));
  recordAudit({ action: 'Workflow Reset', newValue: { id: DEFAULT_WORKFLOW_ID } });
  return workflow;
}

/**
 * Turns the error list of readWorkflow into an exception, so callers go on only with a valid
 * definition. Refining a workflow with a model relies on it too.
 */
export function checkedDefinition(input: unknown): WorkflowDefinition {
  const { workflow, errors } = readWorkflow(input);
  if (workflow) return workflow;
  throw new ValidationError('Workflow validation failed', { errors });
}

/**
 * An id of spaces counts as missing, but a usable id is kept untrimmed. Input that is not a record
 * passes through unchanged, and checkedDefinition then reports what is wrong with it.
 */
function withGeneratedIdIfMissing(input: unknown): unknown {
  if (!isRecord(input)) return input;
  return typeof input.id === 'string' && input.id.trim() ? input : { ...input, id: Id.workflow() };
}
