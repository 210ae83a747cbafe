import type { JsonRecord } from '#shared/workflow/json-value';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { Redact } from '#shared/workflow/step-context';

import type { TaskStepPatch } from '../../database/repos/task-step-repo';
import { createExecutionOutputSnapshot, createExecutionStateSnapshot } from './state-snapshot';

/** What a step was told to do in its latest attempt. Its id leads a later run back to its record. */
export function buildStepInputSnapshot(
  step: WorkflowStep,
  configuration: string,
  timeoutMs: number,
  redact: Redact,
): JsonRecord {
  const { id, type, retryCount, continueOnFailure, inputs, outputs, metadata } = step;
  return {
    stepId: id,
    stepType: type,
    configuration,
    timeoutSeconds: Math.round(timeoutMs / 1000),
    retryCount: retryCount ?? null,
    continueOnFailure,
    inputs: createExecutionOutputSnapshot(inputs, redact),
    outputs: createExecutionOutputSnapshot(outputs, redact),
    metadata: createExecutionOutputSnapshot(metadata, redact),
  };
}

/**
 * What a step has changed, and all results as they stand after it, but for those that are still as
 * in `known`. Each of a thousand rounds would hold them otherwise.
 */
export function executionStatePatch(
  changed: JsonRecord,
  results: JsonRecord,
  redact: Redact,
  known: JsonRecord = {},
): Pick<TaskStepPatch, 'stepOutputs' | 'stateSnapshot'> {
  const outputs = createExecutionOutputSnapshot(changed, redact);
  const own = Object.entries(results).filter(
    ([key, value]) => !Object.hasOwn(known, key) || known[key] !== value,
  );
  return {
    stepOutputs: Object.keys(outputs).length > 0 ? JSON.stringify(outputs) : null,
    stateSnapshot: JSON.stringify(createExecutionStateSnapshot(Object.fromEntries(own), redact)),
  };
}

/** The workflow step that a stored record belongs to, or null for one that never ran an attempt. */
export function workflowStepIdFromRecord(stepInputs: string | null): string | null {
  if (!stepInputs) return null;
  try {
    const { stepId } = Object(JSON.parse(stepInputs));
    return (typeof stepId === 'string' && stepId.trim()) || null;
  } catch {
    return null;
  }
}
