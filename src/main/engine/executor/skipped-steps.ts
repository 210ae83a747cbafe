/*
 * Closes steps that will not run: a single one, or everything still pending in a set of lanes, and
 * has the step's outputs marked as skipped before its record is updated.
 */
import type { WorkflowBranch, WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import { now } from '../../database/client';
import { type LiveStep, type StepRecords, updateStep } from '../records/step-records';
import { markSkippedOutputs } from '../../step-kit/result-keys';

export function markStepSkipped(context: StepContext, step: WorkflowStep, record: LiveStep): void {
  markSkippedOutputs(step, context);
  updateStep(record, { status: 'SKIPPED', completedAt: now() });
}

/** Skips what still waits in the lanes, at any depth. What has run stays as it is. */
export function markLanesSkipped(
  lanes: readonly WorkflowBranch[] = [],
  records: StepRecords,
  context: StepContext,
): void {
  for (const step of lanes.flatMap(({ steps }) => steps)) {
    const record = records.of(step);
    if (record.status === 'PENDING') markStepSkipped(context, step, record);
    // The walk goes on below a step that has already run, since lanes nested in it may still hold
    // PENDING steps.
    markLanesSkipped(step.branches, records, context);
  }
}
