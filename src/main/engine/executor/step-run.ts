/*
 * Takes one step to its end: it marks the record RUNNING, asks the policy, and repeats attempts
 * until one succeeds or no more are allowed. StepAttempts carries out an attempt, and StepRun
 * judges its error in a fixed order: first whether the run is over, then whether a provider pause
 * or a worker crash makes the try free, and last whether it was final or used up an attempt. Both
 * share one ResultChanges, which hears of writes during the attempts and is read when the step
 * ends.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';

import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { messageOf } from '#shared/errors';
import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { now, whenWritable } from '../../database/client';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import { RateLimitError } from '../../providers/gateway/rate-limit';
import { cancellableSleep } from '../../core/cancellable-sleep';
import { ResultChanges } from '../records/result-changes';
import { endStep, type LiveStep, updateStep } from '../records/step-records';
import { executionStatePatch } from '../records/step-snapshots';
import { markSkippedOutputs } from '../../step-kit/result-keys';
import { backoffForAttempt } from './backoff';
import { isFinalFailure, RUNS_OTHER_STEPS } from './final-failure';
import { waitForRateLimit } from './rate-limit-wait';
import { endsEveryRun, SentEarlierError, StepExecutionError } from './run-state';
import { StepAttempts } from './step-attempt';
import { assertStepAllowed } from './step-policy';
import { isCrashOfWorker, restartCrashedWorker } from './worker-crash-retry';
import { repeatLostSnapshot, snapshotWorkspace } from './workspace-snapshot';

/**
 * Counted over the whole run of the step, not for each attempt; a further rate limit is then
 * treated as an ordinary failure.
 */
const MAX_RATE_LIMIT_WAITS = 24;

/**
 * Runs a step until an attempt succeeds or the last one has failed. Returns normally after a failure
 * that may be passed over; the record then says FAILED.
 */
export async function runStepWithRetry(
  step: WorkflowStep,
  context: StepContext,
  record: LiveStep,
): Promise<void> {
  await new StepRun(step, context, record).run();
}

class StepRun {
  readonly #step: WorkflowStep;
  readonly #context: StepContext;
  readonly #record: LiveStep;
  readonly #mayContinue: boolean;
  readonly #changes = new ResultChanges();
  readonly #attempts: StepAttempts;
  readonly #attemptsAllowed: number;
  #rateLimitWaits = 0;
  #crashRetried = false;

  constructor(step: WorkflowStep, context: StepContext, record: LiveStep) {
    this.#step = step;
    this.#mayContinue = step.continueOnFailure || context.workflow.continueOnFailure;
    // A copy, so that outlivesFailure can be set for this step without changing the caller's
    // context.
    this.#context = {
      ...context,
      outlivesFailure: this.#mayContinue || context.outlivesFailure,
    };
    this.#record = record;
    this.#attempts = new StepAttempts(step, this.#context, record, this.#changes);
    // The step's own retryCount wins, even when it is 0, which gives a single attempt; then comes
    // maxRetries of the workflow, then the default. With maxRetries 2 there are 3 attempts.
    this.#attemptsAllowed =
      1 + (step.retryCount ?? context.workflow.maxRetries ?? ENGINE_DEFAULTS.maxRetries);
  }

  async run(): Promise<void> {
    const { name, type } = this.#step;
    const { log } = this.#context;
    // Steps that never wait would keep everything else waiting.
    await nextTurn();
    await whenWritable();
    updateStep(this.#record, { status: 'RUNNING', startedAt: now() });
    log.setActiveStep(this.#record.id);
    const { taskStatus } = STEPS[type];
    if (taskStatus) this.#context.hintStatus?.(taskStatus);
    log.info(`▶ Step "${name}" (${type}) started.`);
    const { wasSent, brokeOff } = this.#record;
    // What was sent before is not sent again if it broke off or if the step may outlive a failure:
    // the step goes straight to #giveUp, with no policy check and no attempt.
    if (wasSent && (brokeOff || this.#context.outlivesFailure)) {
      taskStepRepo.markRunsOnce(this.#record.id);
      return this.#giveUp(new SentEarlierError(name, this.#context.outlivesFailure));
    }
    this.#askPolicy();
    if (type !== 'AGENTIC_CODING') return this.#tryUntilDone();
    const snapshot = await snapshotWorkspace(this.#context);
    try {
      await this.#tryUntilDone();
    } finally {
      // Done in a finally block, so that it also happens when the step fails or the run is
      // cancelled.
      if (snapshot) repeatLostSnapshot(this.#context, this.#record.id, snapshot);
    }
  }

  async #tryUntilDone(): Promise<void> {
    const { name } = this.#step;
    const { log } = this.#context;
    for (let attempt = 1; ; attempt++) {
      let failure = await this.#attempt();
      // Free tries keep the same attempt number, so attempt 1/3 is still 1/3 after a pause or a
      // restart.
      while (failure && (await this.#costsNoAttempt(failure.error))) {
        failure = await this.#attempt();
      }
      await whenWritable();
      if (!failure) return this.#succeed();
      const { error } = failure;
      // A final failure is logged without a count, as the remaining attempts will not be used.
      const isFinal = !this.#attempts.isRepeatable || isFinalFailure(error, this.#step);
      const count = isFinal ? '' : ` attempt ${attempt}/${this.#attemptsAllowed}`;
      log.warn(`✖ Step "${name}"${count} failed: ${failureText(error)}`);
      // Comes before both ways on, so that a handler which outlived its timeout gets its moment to
      // end before the next attempt starts or the record is closed.
      await this.#attempts.settleAbandoned();
      if (isFinal || attempt >= this.#attemptsAllowed) return this.#giveUp(error);
      await cancellableSleep(backoffForAttempt(attempt), this.#context.signal);
      // The run may have ended during the pause, and then the step must end here instead of going
      // on to another attempt.
      this.#raiseIfOver(error);
    }
  }

  /**
   * The error is wrapped in an object, so that even a thrown undefined can be told from null,
   * which means success.
   */
  #attempt(): Promise<{ readonly error: unknown } | null> {
    return this.#attempts.run().then(
      () => null,
      (error: unknown) => ({ error }),
    );
  }

  #askPolicy(): void {
    try {
      assertStepAllowed(this.#step, this.#context.task);
    } catch (error) {
      // A refusal is not subject to continueOnFailure: the record is closed as FAILED and the
      // error is thrown in any case.
      this.#end('FAILED');
      throw new StepExecutionError(failureText(error), this.#step.id, { cause: error });
    }
  }

  #succeed(): void {
    const { log } = this.#context;
    log.info(`✔ Step "${this.#step.name}" succeeded.`);
    for (const message of this.#attempts.leftOut) log.warn(message);
    this.#end('SUCCEEDED');
    this.#context.setTaskMessage?.(null);
  }

  /** Whether the step may simply try again: its providers needed a pause, or a worker died once. */
  async #costsNoAttempt(error: unknown): Promise<boolean> {
    // Must come first, or a cancelled run would still wait for a provider or restart a worker.
    this.#raiseIfOver(error);
    // What the inner steps could not wait for or restart, nobody can.
    if (RUNS_OTHER_STEPS.has(this.#step.type)) return false;
    if (error instanceof RateLimitError && this.#rateLimitWaits < MAX_RATE_LIMIT_WAITS) {
      this.#rateLimitWaits++;
      await waitForRateLimit(error, this.#step, this.#context);
      return true;
    }
    if (isCrashOfWorker(error) && !this.#crashRetried) {
      this.#crashRetried = true;
      restartCrashedWorker(error, this.#step, this.#context);
      return true;
    }
    return false;
  }

  /** Ends the step with what ends the run, whatever may continue on failure. */
  #raiseIfOver(error: unknown): void {
    const { isCancelled, signal, log } = this.#context;
    const { name, type } = this.#step;
    // The engine ends the records of a cancelled run. A step that was aborted alone may say the same.
    const isCancellation = error instanceof WorkflowCancelledError && !signal.aborted;
    if (isCancellation || isCancelled()) throw new WorkflowCancelledError();
    // Nobody approved, so nothing that waits for the approval may go on.
    if (!signal.aborted && !endsEveryRun(error) && type !== 'HUMAN_APPROVAL') return;
    log.warn(`✖ Step "${name}" failed: ${failureText(error)}`);
    this.#end('FAILED');
    // The error leaves as it came, not wrapped in a StepExecutionError, so that callers can still
    // recognise one that ends every run.
    throw error;
  }

  /** After the last attempt: the step stays failed, whether or not the run goes on. */
  #giveUp(error: unknown): void {
    const { id, name } = this.#step;
    const { log } = this.#context;
    // With this set the method returns normally, and the caller learns of the failure only from
    // the FAILED record.
    if (this.#mayContinue) {
      markSkippedOutputs(this.#step, this.#context);
      this.#context.passFailure?.(name, error);
      log.warn(`Continuing past failed step "${name}" (continueOnFailure).`);
    }
    this.#end('FAILED');
    if (!this.#mayContinue) throw new StepExecutionError(failureText(error), id, { cause: error });
  }

  /**
   * Both outcomes store the results that changed during the step, so a failed step keeps what its
   * attempts wrote, such as found: 3 before an error.
   */
  #end(status: 'SUCCEEDED' | 'FAILED'): void {
    const { bag, redact, resultsBeforeRound } = this.#context;
    const { results } = bag;
    const changed = this.#changes.of(results);
    endStep(this.#context, this.#record, {
      status,
      ...executionStatePatch(changed, results, redact, resultsBeforeRound),
    });
  }
}

/**
 * An error with an empty message still gets a readable text.
 */
const failureText = (error: unknown): string => messageOf(error) || 'Step failed';
