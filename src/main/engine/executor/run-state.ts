import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';
import {
  WorkflowBlockedError,
  WorkflowCancelledError,
  WorkflowRejectedError,
} from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import type { LiveStep } from '../records/step-records';

/** A step failed. The message is for the user, who finds the step by its id. */
export class StepExecutionError extends Error {
  override readonly name = 'StepExecutionError';

  constructor(
    message: string,
    readonly stepId: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** A step failed in an earlier run after it had sent something, and is not tried again. */
export class SentEarlierError extends Error {
  override readonly name = 'SentEarlierError';

  constructor(stepName: string, outlivesFailure = false) {
    const advice = outlivesFailure ? '' : ' Look there first: a retry sends it again.';
    super(
      `What "${stepName}" sent in an earlier run may have arrived, so it was not tried again.${advice}`,
    );
  }

  static isIn(error: unknown): boolean {
    if (!(error instanceof Error)) return false;
    return error instanceof SentEarlierError || SentEarlierError.isIn(error.cause);
  }
}

export const isControlStep = ({ type }: WorkflowStep): boolean => STEPS[type].hasLanes === true;

/** Whether the error ends the run, whatever may continue on failure. */
export const endsEveryRun = (error: unknown): boolean =>
  error instanceof WorkflowCancelledError ||
  error instanceof WorkflowBlockedError ||
  error instanceof WorkflowRejectedError;

/** Fails when nothing more of the run may start. */
export function assertExecutionActive({ isCancelled, signal }: StepContext): void {
  if (isCancelled()) throw new WorkflowCancelledError();
  if (signal.aborted) throw new Error('Workflow execution was aborted.');
}

/**
 * For steps that run inside of another one: when they fail, only they are aborted. What that means for
 * the run is for the step around them to say.
 */
export function withOwnAbort(context: StepContext): StepContext {
  const own = new AbortController();
  const signal = AbortSignal.any([context.signal, own.signal]);
  return { ...context, signal, abort: () => own.abort() };
}

/** The run with the log of one step. */
export function contextForStep(context: StepContext, { id }: LiveStep): StepContext {
  const log = context.log.forStep?.(id);
  return log ? { ...context, log } : context;
}
