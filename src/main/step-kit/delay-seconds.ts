import type { StepInputs } from './step-inputs';

const DEFAULT_SECONDS = 5;
const MAX_SECONDS = 3600;

/** How long a delay step waits. */
export function delaySeconds(inputs: StepInputs): number {
  const duration = inputs.number('duration') ?? 0;
  return duration > 0 ? Math.min(duration, MAX_SECONDS) : DEFAULT_SECONDS;
}
