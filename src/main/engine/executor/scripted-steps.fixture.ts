/*
 * Lets tests run scripted steps through the real step lists and records, and read back what became
 * of them. A call sets the script, makes sure that the sample task exists, runs the steps as a new
 * attempt and collects outcomes, log lines, results and the error. The script and the task are
 * shared, so calls must follow one another.
 */
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';
import type { StepContext } from '#shared/workflow/step-context';

import { taskRepo } from '../../database/repos/task-repo';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import { RunPace } from '../../human-work/run-pace';
import { RunRecords } from '../run/run-records';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { type Script, setScript } from './scripted-handlers.fixture';
import { executeWorkflowSteps } from './step-list';

/** A step without a meaning of its own, which publishes nothing. */
export const step = (id: string, more: Partial<WorkflowStep> = {}): WorkflowStep =>
  sampleStep(id, 'LOG_OUTPUT', {}, { retryCount: 0, ...more });

/**
 * A failed run is returned like any other, with its error; undefined there means that nothing was
 * thrown.
 */
export interface ScriptedRun {
  /** The step records as "name STATUS". */
  readonly outcomes: readonly string[];
  readonly lines: readonly string[];
  readonly results: Readonly<Record<string, unknown>>;
  readonly error: unknown;
}

/** Runs steps against a real database, but without the engine around them. */
export async function runScript(
  steps: readonly WorkflowStep[],
  scripted: Script = {},
  workflow: Partial<WorkflowDefinition> = {},
  more: Partial<StepContext> = {},
): Promise<ScriptedRun> {
  setScript(scripted);
  const task = {
    id: 'TK1',
    name: 'Sample task',
    workflowId: 'sample',
    status: 'EXECUTING',
  } as const;
  // A second call in the same test finds the task already there.
  if (!taskRepo.get(task.id)) taskRepo.create(task);
  const abort = new AbortController();
  const context = sampleContext(
    {},
    {},
    {
      workflow: sampleWorkflow(steps, workflow),
      signal: abort.signal,
      // Spread last, so a test can replace any of these, even the signal.
      abort: () => abort.abort(),
      ...more,
    },
  );
  // With its own number, the outcomes below are those of this run alone.
  const attempt = taskStepRepo.latestAttempt(task.id) + 1;
  const records = new RunRecords(task.id, attempt, null).create(context.workflow.steps);
  const unfollow = new RunPace().follow(task.id);
  // Turned into a value, so that the clean-up and the outcomes follow after a failure too.
  const error = await executeWorkflowSteps(context, records).then(
    () => undefined,
    (failure: unknown) => failure,
  );
  unfollow();
  const outcomes = taskStepRepo
    .outlines(task.id, attempt)
    .map(({ stepName, status }) => `${stepName} ${status}`);
  return { outcomes, lines: context.lines, results: context.bag.results, error };
}
