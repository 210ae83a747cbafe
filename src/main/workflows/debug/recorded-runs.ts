import type { WorkflowDebugFixture, WorkflowDebugRun } from '#shared/records/workflow-debug';
import type { WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, recordOf } from '#shared/workflow/json-value';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import { taskRepo } from '../../database/repos/task-repo';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import { safeRecord } from './debug-data';
import { findStep } from './find-step';
import { roomFor, saveFixture } from './fixtures';
import { redactedValue } from './redacted-value';

/** Tasks of all workflows among which runs are looked for. */
const RECENT_TASKS = 250;
const MAX_RUNS = 20;

/** The last runs of the workflow in which the step took part, newest first. */
export function stepHistory(definition: unknown, stepId: string): WorkflowDebugRun[] {
  const workflow = workflowSchema.parse(definition);
  const runs: WorkflowDebugRun[] = [];
  for (const task of taskRepo.list(undefined, { limit: RECENT_TASKS })) {
    if (task.workflowId !== workflow.id) continue;
    const record = taskStepRepo.lastRecorded(task.id, findStep(workflow, stepId).step);
    if (!record) continue;
    const { attempt, status: stepStatus, completedAt } = record;
    const { id: taskId, name: taskName, status: taskStatus } = task;
    runs.push({ taskId, taskName, taskStatus, attempt, stepStatus, completedAt });
    if (runs.length === MAX_RUNS) break;
  }
  return runs;
}

/** Makes the step's fixture of what it got and gave in a run, without secrets. */
export function captureRun(
  definition: unknown,
  stepId: string,
  taskId: string,
): WorkflowDebugFixture {
  const workflow = workflowSchema.parse(definition);
  const task = taskRepo.get(taskId);
  if (task?.workflowId !== workflow.id) {
    throw new Error('The selected run does not belong to this workflow.');
  }
  const { step, earlier } = findStep(workflow, stepId);
  const record = taskStepRepo.lastRecorded(taskId, step);
  if (!record) throw new Error('This step has no recorded data in the selected run.');
  const message = task.prompt || task.description || '';
  const input = safeRecord({ ...task.input, message }, 'Captured task input');
  const fixture = {
    input: redactedValue(input),
    pinnedOutput: recordedOutput(record.stepOutputs),
  };
  const own = saveFixture(workflow.id, stepId, fixture);
  const results = resultsBefore(taskId, earlier, roomFor(workflow.id));
  return results ? saveFixture(workflow.id, stepId, { ...fixture, results }) : own;
}

/** What earlier steps had given. Where not all fits, the nearest ones count. */
function resultsBefore(
  taskId: string,
  earlier: readonly WorkflowStep[],
  room: number,
): JsonRecord | undefined {
  let results: JsonRecord | undefined;
  for (const step of earlier.toReversed()) {
    const record = taskStepRepo.lastRecorded(taskId, step);
    if (record?.status !== 'SUCCEEDED') continue;
    const more = { ...readable(record.stepOutputs), ...results };
    if (Buffer.byteLength(JSON.stringify(more)) <= room) results = more;
  }
  return results;
}

/** Of one step that holds too much, the others are worth having all the same. */
function readable(json: string | null): JsonRecord {
  try {
    return recordOf(recordedOutput(json));
  } catch {
    return {};
  }
}

function recordedOutput(json: string | null): unknown {
  try {
    return redactedValue(safeRecord(JSON.parse(json || '{}'), 'Captured step output'));
  } catch (cause) {
    throw new Error('Captured step output is unavailable or no longer valid JSON.', { cause });
  }
}
