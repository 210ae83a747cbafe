import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import { RunPace } from '../../human-work/run-pace';
import { RUNS_OTHER_STEPS } from './final-failure';
import { isControlStep } from './run-state';

/** Runs a step when it is its turn. Those that run others leave the turns to them. */
export const inTurn = (
  step: WorkflowStep,
  { task }: StepContext,
  run: () => Promise<void>,
): Promise<void> =>
  isControlStep(step) || RUNS_OTHER_STEPS.has(step.type) ? run() : RunPace.of(task.id).work(run);
