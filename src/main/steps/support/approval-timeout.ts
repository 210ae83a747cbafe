/*
 * Turns the input timeoutMinutes into milliseconds, capped at 1440 minutes, which is one day. The
 * two functions part ways on missing and very small values.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import { effectiveDefaultTimeoutMs } from '../../records/remote-approval-window';
import { StepInputs } from '../../step-kit/step-inputs';

const MAX_MINUTES = 1440;
const DEFAULT_MINUTES = 5;
const MINUTE_MS = 60_000;

/** How long an approval step waits for its answer. */
export function approvalTimeoutMs({ inputs }: WorkflowStep, context: StepContext): number {
  const minutes = new StepInputs(inputs, context).number('timeoutMinutes');
  // Unset, zero and negative values take the default, while 0.5 is kept as 30 seconds.
  return minutes !== undefined && minutes > 0
    ? Math.min(minutes, MAX_MINUTES) * MINUTE_MS
    : effectiveDefaultTimeoutMs(DEFAULT_MINUTES * MINUTE_MS);
}

/** How long each approval of a swarm step waits. */
export function swarmApprovalTimeoutMs({ inputs }: WorkflowStep, context: StepContext): number {
  // Zero counts as unset and gives 5 minutes; 0.5 and -3 are raised to 1 by the next line.
  const minutes = new StepInputs(inputs, context).number('timeoutMinutes') || DEFAULT_MINUTES;
  return Math.min(Math.max(minutes, 1), MAX_MINUTES) * MINUTE_MS;
}
