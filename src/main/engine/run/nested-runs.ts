import type { Task } from '#shared/records/task';
import type { StepContext } from '#shared/workflow/step-context';

import type { StepRecords } from '../records/step-records';
import { runLoopIteration } from './loop-iteration';
import type { RunCheckpoint } from './run-checkpoint';
import type { RunRecords } from './run-records';
import type { RunSecrets } from './run-secrets';
import { runSubWorkflow } from './sub-workflow';

/** What the calls and loops of one run share. */
export interface NestedRun {
  readonly task: Task;
  readonly runRecords: RunRecords;
  readonly checkpoint: RunCheckpoint;
  readonly secrets: RunSecrets;
}

/** Where steps run: the calls and rounds around them, from the outside in. */
export interface NestedPlace {
  readonly records: StepRecords;
  readonly scope: readonly string[];
}

/** The context with the two ways in which a step can run other steps. */
export function withNestedRuns(
  context: StepContext,
  run: NestedRun,
  place: NestedPlace,
): StepContext {
  const wired: StepContext = {
    ...context,
    executeSubWorkflow: (step, caller = wired) => runSubWorkflow(step, wired, caller, run, place),
    executeLoopIteration: (step, item, index, total, caller = wired) =>
      runLoopIteration({ step, item, index, total }, wired, caller, run, place),
  };
  return wired;
}

/**
 * What belongs to the attempt of the step that runs the others. When that attempt is over, it stops
 * them, and they can no longer speak for the task.
 */
export function attemptScope({
  signal,
  setTaskMessage,
  hintStatus,
  isOver,
  outlivesFailure,
}: StepContext): Pick<
  StepContext,
  'signal' | 'setTaskMessage' | 'hintStatus' | 'isOver' | 'outlivesFailure'
> {
  return { signal, setTaskMessage, hintStatus, isOver, outlivesFailure };
}
