import type { WorkflowStep } from '#shared/workflow/definition';
import { WorkflowBlockedError } from '#shared/workflow/errors';
import type { JsonRecord } from '#shared/workflow/json-value';

import type { StepRecords } from '../records/step-records';
import type { ExecutionCheckpoint } from './execution-checkpoint';
import type { RunCheckpoint } from './run-checkpoint';

/** The step as a step of one round or call, with ids of its own at every depth. */
export function withSuffix(step: WorkflowStep, suffix: string): WorkflowStep {
  const { branches, loopBody, dependsOn } = step;
  const each = (steps: readonly WorkflowStep[]) => steps.map((inner) => withSuffix(inner, suffix));
  return {
    ...step,
    id: step.id + suffix,
    ...(dependsOn && { dependsOn: dependsOn.map((id) => id + suffix) }),
    ...(branches && {
      branches: branches.map((lane) => ({ ...lane, steps: each(lane.steps) })),
    }),
    ...(loopBody && { loopBody: each(loopBody) }),
  };
}

/**
 * What an earlier attempt left of the round or call at this place, or null when it had not done any
 * of the steps, nor sent anything. `known` are the results that it began with.
 */
export function earlierState(
  records: StepRecords,
  checkpoint: RunCheckpoint,
  place: string,
  known: JsonRecord = {},
): ExecutionCheckpoint | null {
  if (!records.hasRestored && !records.hasSent) return null;
  const saved = checkpoint.readRound(place, known);
  if (saved || !records.hasRestored) return saved;
  throw new WorkflowBlockedError(
    'This saved loop run or call has no complete output to restore. Review its completed actions before choosing Restart with original workflow.',
  );
}
