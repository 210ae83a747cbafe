import type { TaskStepRecord } from '#shared/records/task';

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

/** Records of older versions have none. */
export function attemptOf({ attempt }: TaskStepRecord): number {
  return attempt || 1;
}
