import type { TaskStepRecord } from '#shared/records/task';
import { redactWith } from '#shared/redaction/known-secrets';
import { isRecord, parseJson } from '#shared/workflow/json-value';
import type { Redact } from '#shared/workflow/step-context';

import { taskRepo } from '../../database/repos/task-repo';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import { readSecrets } from '../../step-kit/templates/read-secrets';
import { createExecutionOutputSnapshot } from '../../engine/records/state-snapshot';

const MAX_RAW_CHARS = 4000;
/** Longer than anything that a run stores. */
const MAX_SNAPSHOT_CHARS = 1_000_000;

/** The records of a task's steps as screens may see them: without what is a secret by now. */
export function stepViews(taskId: string): TaskStepRecord[] {
  const task = taskRepo.get(taskId);
  const redact = redactWith(task ? Object.values(readSecrets(task.workflowId)) : []);
  return taskStepRepo.listByTask(taskId).map((step) => ({
    ...step,
    stepInputs: sanitizePersistedSnapshot(step.stepInputs, redact),
    stepOutputs: sanitizePersistedSnapshot(step.stepOutputs, redact),
    stateSnapshot: sanitizePersistedSnapshot(step.stateSnapshot, redact),
  }));
}

export function sanitizePersistedSnapshot(json: string | null, redact: Redact): string | null {
  if (!json) return null;
  const redacted = redact(json);
  const value = parseJson(json);
  if (!isRecord(value)) {
    const text = typeof value === 'string' ? redact(value) : redacted;
    return JSON.stringify({ value: text.slice(0, MAX_RAW_CHARS) });
  }
  // A run cuts what it stores. Cutting that again would count what is missing wrongly.
  if (redacted === json && json.length <= MAX_SNAPSHOT_CHARS) return json;
  return JSON.stringify(createExecutionOutputSnapshot(value, redact));
}
