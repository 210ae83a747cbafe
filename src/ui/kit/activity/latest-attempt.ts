import type { TaskStepRecord } from '#shared/records/task';
import { BROKEN_OFF, DONE_EARLIER } from '#shared/workflow/step-log-marks';

/** The steps of the newest attempt, in their order. Older attempts are history. */
export function latestAttempt(steps: readonly TaskStepRecord[]): {
  readonly number: number;
  readonly steps: readonly TaskStepRecord[];
} {
  const number = steps.reduce((latest, step) => Math.max(latest, attemptOf(step)), 1);
  return {
    number,
    steps: steps
      .filter((step) => attemptOf(step) === number)
      .sort((one, other) => one.order - other.order),
  };
}

/**
 * The steps since the latest run began from its start, in their order: an attempt can go on with the
 * run of the one before it.
 */
export function stepsOfRun(steps: readonly TaskStepRecord[]): readonly TaskStepRecord[] {
  const latest = latestAttempt(steps);
  const earlier = steps.filter((step) => attemptOf(step) < latest.number);
  const holds = (list: readonly TaskStepRecord[], mark: string) =>
    list.some(({ logs }) => logs?.includes(mark));
  const goesOn =
    holds(latest.steps, DONE_EARLIER) || holds(latestAttempt(earlier).steps, BROKEN_OFF);
  return goesOn ? [...stepsOfRun(earlier), ...latest.steps] : latest.steps;
}

/** Records of older versions have none. */
export function attemptOf({ attempt }: TaskStepRecord): number {
  return attempt || 1;
}
