/*
 * Runs a list of steps side by side, in the order that their dependencies allow. A loop starts the
 * steps that are ready, sleeps until one ends, and looks again; each started step files its id
 * under succeeded, failed or skipped, which is what makes its dependants ready. The first failure
 * that may not pass becomes the root: it aborts the rest and is thrown once all have ended.
 * Control steps lead back here through their lanes, each with a list of its own.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import {
  WorkflowBlockedError,
  WorkflowCancelledError,
  WorkflowRejectedError,
} from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import type { StepRecords } from '../records/step-records';
import { executeControlStep } from './control-step';
import {
  assertExecutionActive,
  contextForStep,
  endsEveryRun,
  isControlStep,
  StepExecutionError,
} from './run-state';
import { markLanesSkipped, markStepSkipped } from './skipped-steps';
import { runStepWithRetry } from './step-run';
import { inTurn } from './step-turn';

/**
 * Runs each step as soon as those that it depends on have ended. The first failure that nothing
 * absorbs aborts the whole run.
 */
export async function executeStepListParallel(
  steps: readonly WorkflowStep[],
  context: StepContext,
  records: StepRecords,
): Promise<void> {
  // A list holds the state of a single run, so each call makes a new one.
  await new ParallelList(steps, context, records).run();
}

class ParallelList {
  readonly #context: StepContext;
  readonly #records: StepRecords;
  /**
   * Steps not started yet, in the order of the list.
   */
  readonly #waiting: Set<WorkflowStep>;
  #running = 0;
  /** Resolves when one of the steps that run has ended. */
  #nextEnd = Promise.withResolvers<void>();
  readonly #succeeded = new Set<string>();
  /**
   * Includes failures that were let pass; their dependants are skipped all the same.
   */
  readonly #failed = new Set<string>();
  readonly #skipped = new Set<string>();
  /** Why steps could not start any more. Those that depend on them wait for a later run. */
  #interruption: unknown;
  /** The first failure that ends the run. */
  #root: { readonly step: WorkflowStep; readonly error: unknown } | undefined;

  constructor(steps: readonly WorkflowStep[], context: StepContext, records: StepRecords) {
    this.#waiting = new Set(steps);
    this.#context = context;
    this.#records = records;
  }

  async run(): Promise<void> {
    while (this.#waiting.size > 0 || this.#running > 0) {
      this.#failIfCancelled();
      // A Set may lose entries while it is walked, so #start can remove the step at once.
      for (const step of this.#waiting) if (this.#isReady(step)) this.#start(step);
      if (this.#running > 0) await this.#nextEnd.promise;
      else if (this.#interruption) break;
      else this.#skipUnreachable();
    }
    // Cancellation goes before the root failure, and that before an interruption.
    this.#failIfCancelled();
    if (this.#root) throw this.#failure(this.#root);
    if (this.#interruption) throw this.#interruption;
  }

  #failIfCancelled(): void {
    if (this.#context.isCancelled()) throw new WorkflowCancelledError();
  }

  /**
   * Any end counts, even a failed one, so that #dispatch can skip the step and name the reason. An
   * id that is not in the list never ends, which leaves the step to #skipUnreachable.
   */
  #isReady({ dependsOn = [] }: WorkflowStep): boolean {
    return dependsOn.every(
      (id) => this.#succeeded.has(id) || this.#failed.has(id) || this.#skipped.has(id),
    );
  }

  /**
   * Removed and counted before any waiting, so the loop neither starts it twice nor takes the list
   * for idle.
   */
  #start(step: WorkflowStep): void {
    this.#waiting.delete(step);
    this.#running++;
    void this.#dispatch(step)
      .catch((error: unknown) => {
        // Only errors from before the work arrive here, such as an abort during a pause. The step
        // gets into none of the three sets, so its dependants stay waiting.
        this.#interruption ??= error;
      })
      .finally(() => {
        this.#running--;
        // Resolved before it is replaced: the loop awaits the old promise and would sleep on if
        // only the new one were resolved.
        this.#nextEnd.resolve();
        this.#nextEnd = Promise.withResolvers();
      });
  }

  #skipUnreachable(): void {
    for (const step of this.#waiting) {
      this.#context.log.warn(
        `Step "${step.name}" skipped — dependency cycle or unresolvable dependency.`,
      );
      this.#skip(step, this.#context);
    }
    this.#waiting.clear();
  }

  #skip(step: WorkflowStep, context: StepContext): void {
    markStepSkipped(context, step, this.#records.of(step));
    markLanesSkipped(step.branches, this.#records, context);
    this.#skipped.add(step.id);
  }

  async #dispatch(step: WorkflowStep): Promise<void> {
    this.#failIfCancelled();
    const record = this.#records.of(step);
    const context = contextForStep(this.#context, record);
    if (this.#root) return this.#skip(step, context);
    await context.waitIfPaused();
    // Asked again, since a sibling may have failed during the pause. It must come before the next
    // check, which would throw because of the abort instead of marking the step as skipped.
    if (this.#root) return this.#skip(step, context);
    assertExecutionActive(context);

    if (!step.enabled) {
      this.#skip(step, context);
      context.log.info(`Step "${step.name}" skipped (disabled).`);
      return;
    }
    // Skipped counts as unmet too, so a skip passes down the whole chain.
    const unmet = (step.dependsOn ?? []).filter((id) => !this.#succeeded.has(id));
    if (unmet.length > 0) {
      context.log.warn(
        `Step "${step.name}" skipped — dependency did not succeed: ${unmet.join(', ')}`,
      );
      return this.#skip(step, context);
    }
    if (record.status === 'SUCCEEDED') {
      context.log.info(`Step "${step.name}" already completed in a previous run — skipping.`);
      this.#succeeded.add(step.id);
      return;
    }

    try {
      // A control step takes no turn: it would hold it while the steps of its lane wait for
      // theirs.
      if (isControlStep(step)) await executeControlStep(step, context, this.#records);
      else {
        await inTurn(step, context, async () => {
          // The run may have failed while the step waited for its turn.
          if (this.#root) this.#skip(step, context);
          else await runStepWithRetry(step, context, record);
        });
      }
      if (this.#skipped.has(step.id)) return;
      // A step can also end as FAILED without throwing; then the run goes on, but its dependants
      // do not.
      const failed = this.#records.of(step).status === 'FAILED';
      (failed ? this.#failed : this.#succeeded).add(step.id);
    } catch (error) {
      this.#failed.add(step.id);
      this.#judge(step, error);
    }
  }

  /** Unlike in a sequential list, any ordinary failure may be let pass, retried or not. */
  #judge(step: WorkflowStep, error: unknown): void {
    // Siblings stopped by an abort may report a cancellation, which must not become the root. A
    // real one is thrown by run().
    if (error instanceof WorkflowCancelledError) return;
    const mayContinue = step.continueOnFailure || this.#context.workflow.continueOnFailure;
    if (mayContinue && !endsEveryRun(error)) {
      this.#context.passFailure?.(step.name, error);
      return;
    }
    // The first failure stays; those that its abort causes come later and do not replace it.
    this.#root ??= { step, error };
    this.#context.abort();
  }

  #failure({ step, error }: { step: WorkflowStep; error: unknown }): Error {
    // Passed on unwrapped, because endsEveryRun looks at the error itself and not at its cause.
    if (error instanceof WorkflowBlockedError || error instanceof WorkflowRejectedError) {
      return error;
    }
    if (!(error instanceof Error)) {
      return new StepExecutionError(
        `${this.#failed.size} step(s) failed in PARALLEL execution`,
        step.id,
      );
    }
    const siblings = this.#failed.size - 1;
    const aborted = siblings > 0 ? ` (${siblings} sibling step(s) aborted)` : '';
    // The cause keeps the chain that SentEarlierError.isIn follows.
    return new StepExecutionError(
      `Step "${step.name}" failed: ${error.message}${aborted}`,
      step.id,
      { cause: error },
    );
  }
}
