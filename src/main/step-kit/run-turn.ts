import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

/** For a step that does several things in turn: waits while the run is paused, and ends with it. */
export async function pauseWithRun(
  context: Pick<StepContext, 'isCancelled' | 'waitIfPaused'>,
): Promise<void> {
  failIfCancelled(context);
  await context.waitIfPaused();
  failIfCancelled(context);
}

/** Tells the user what the result of a step lacks. */
export function tellLeftOut(
  { leftOut, log }: Pick<StepContext, 'leftOut' | 'log'>,
  message: string,
): void {
  if (leftOut) leftOut(message);
  else log.warn(message);
}

export function failIfCancelled({ isCancelled }: Pick<StepContext, 'isCancelled'>): void {
  if (isCancelled()) throw new WorkflowCancelledError();
}

/** Ends a step whose work was stopped from outside, as far as that is why it failed. */
export function failIfStopped(context: Pick<StepContext, 'isCancelled' | 'signal'>): void {
  if (context.signal.aborted) throw new WorkflowCancelledError();
  failIfCancelled(context);
}
