/*
 * Reads workflows, their earlier versions and their runs for callers that want either null or an
 * error. The require functions throw when a record is not there, and the lists check the workflow
 * first, so an unknown id is an error and not an empty list.
 */
import type { Task } from '#shared/records/task';
import type { WorkflowVersion } from '#shared/records/workflow';
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { taskRepo } from '../database/repos/task-repo';
import { type StoredDefinition, workflowRepo } from '../database/repos/workflow-repo';
import { parseWorkflow, readCurrentWorkflow, resolveWorkflowVersion } from './stored-workflow';

const MAX_RUNS = 500;

/** Null also for a stored definition that breaks the rules: it can be neither shown nor run. */
export function getWorkflow(id: string): WorkflowDefinition | null {
  const stored = workflowRepo.get(id);
  try {
    return stored && parseWorkflow(stored.jsonContent);
  } catch {
    return null;
  }
}

export function requireWorkflow(id: string): WorkflowDefinition {
  const workflow = getWorkflow(id);
  // A stored definition that cannot be parsed ends here as well, with the same message as a
  // missing one.
  if (!workflow) throw new Error(`Workflow not found: ${id}`);
  return workflow;
}

/** The workflow as it was at that version. */
export function semanticVersion(id: string, version: string): WorkflowDefinition | null {
  // Unlike getWorkflow, this lets the error of a broken definition through. Null means that the
  // workflow or the version is not there.
  const current = readCurrentWorkflow(id);
  return current && resolveWorkflowVersion(current, version);
}

/** The last 30 saved states, newest first. */
export function workflowHistory(id: string): WorkflowVersion[] {
  requireStored(id);
  return workflowRepo.history(id);
}

/** The tasks that ran the workflow, newest first. */
export function workflowRuns(id: string, limit = 100): Task[] {
  requireStored(id);
  // Keeps the limit between 1 and 500: 0 becomes 1, and 900 becomes 500.
  return taskRepo.listByWorkflow(id, { limit: Math.min(Math.max(limit, 1), MAX_RUNS) });
}

export function versionSnapshot(id: string, versionId: string): WorkflowDefinition {
  requireStored(id);
  return requireVersion(id, versionId);
}

export function requireStored(id: string): StoredDefinition {
  const stored = workflowRepo.get(id);
  if (!stored) throw new Error(`Workflow not found: ${id}`);
  return stored;
}

export function requireVersion(id: string, versionId: string): WorkflowDefinition {
  // Looked up by both ids, so the version is asked for as one of this workflow. A snapshot that
  // breaks the rules throws when it is parsed.
  const version = workflowRepo.getVersion(id, versionId);
  if (!version) throw new Error(`Workflow version not found: ${versionId}`);
  return parseWorkflow(version.jsonContent);
}
