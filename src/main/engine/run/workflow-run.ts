/*
 * Takes a task from loading its workflow to a stored end status. run() loads, prepares and
 * executes; #execute holds the folder's lock around the steps and closes with #reportSuccess or
 * #fail, while the catch in run() takes what fails in preparing or escapes from #fail. Status
 * changes go through one RunTask, and LiveRun tells whether the run was cancelled or superseded.
 * The end decides what remains: a cancelled run loses its checkpoint, a failed or blocked one
 * leaves its text in the task.
 */
import { mkdir } from 'node:fs/promises';

import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { messageOf, toError } from '#shared/errors';
import type { Task } from '#shared/records/task';
import { triggerOf } from '#shared/task-source';
import { startOf } from '#shared/text/start-of';
import type { NotificationConfig, WorkflowDefinition } from '#shared/workflow/definition';
import {
  WorkflowBlockedError,
  WorkflowCancelledError,
  WorkflowRejectedError,
} from '#shared/workflow/errors';

import type { ExecutionBag } from '#shared/workflow/step-context';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { allSteps } from '#shared/workflow/step-tree';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { now, whenWritable, withTransaction } from '../../database/client';
import { metricsRepo } from '../../database/repos/metrics-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import {
  type NotificationMessage,
  notificationService,
} from '../../notifications/notification-service';
import { NoAnswerError } from '../../providers/gateway/attempt-failure';
import { describeHolder } from '../../tasks/folder-holder';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import { lockOwner, workspaceLockService } from '../../tasks/workspace-lock-service';
import { missingFolder, refuseMissingFolder } from '../../workspaces/files/missing-folder';
import { executeWorkflowSteps } from '../executor/step-list';
import { ABANDONED_SETTLE_GRACE_MS, settleWithin, withTimeout } from '../executor/time-limits';
import { publishStep } from '../records/step-records';
import { mayHaveArrived } from '../records/uncertain-requests';
import { assertNotCancelled, type LiveRun } from './live-run';
import { loadWorkflowForTask } from './load-workflow';
import { pickPrimaryReply } from './primary-reply';
import { type PreparedRun, prepareRun } from './run-context';
import { assertRunnable } from './run-preflight';
import { ENDED, RunTask } from './run-task';
import { classifyWorkflowFailure, RunTrace } from './run-trace';

const log = createLogger('engine');

type FailedEnd = 'CANCELLED' | 'BLOCKED' | 'FAILED';

const OUTCOMES = { BLOCKED: 'is blocked', FAILED: 'failed' } as const;

/** One run of a task's workflow, from the queue to the task's end status. */
export class WorkflowRun {
  readonly #run: RunTask;
  readonly #live: LiveRun;
  readonly #trace: RunTrace;
  /**
   * Taken when the object is made, so reported durations include the preparation and the wait for
   * the folder.
   */
  readonly #startedAt = Date.now();

  constructor(task: Task, live: LiveRun) {
    this.#run = new RunTask(task, live);
    this.#live = live;
    this.#trace = new RunTrace(task);
  }

  get #task(): Task {
    return this.#run.task;
  }

  /** Fails only when the workflow could not begin, or when its end could not be written. */
  async run(): Promise<void> {
    // Stands outside the try because the catch needs a workflow to notify with. #loadWorkflow
    // records its own failure on the task and in the trace.
    const workflow = this.#loadWorkflow();
    try {
      const prepared = await this.#prepare(workflow);
      await this.#execute(workflow, prepared);
    } catch (error) {
      const end = this.#endOf(error);
      // Read from the database, since an end may have been stored before the error came here. Such
      // an end is kept, and a task that no longer exists is not written.
      const status = taskRepo.get(this.#task.id)?.status;
      if (status && !ENDED.has(status)) {
        this.#run.transition(end, {
          completedAt: now(),
          errorMessage: messageOf(error),
          ...(end === 'CANCELLED' && { executionState: null }),
        });
      }
      this.#tellFailure(workflow, error, end, messageOf(error));
      this.#finishTrace(error, end, messageOf(error));
      // Blocked and cancelled runs resolve normally; their end stands in the task.
      if (end === 'FAILED') throw error;
    }
  }

  #loadWorkflow(): WorkflowDefinition {
    const { name, workflowId, workflowSnapshot } = this.#task;
    try {
      return loadWorkflowForTask(workflowId, workflowSnapshot);
    } catch (error) {
      const { name: errorType, message } = toError(error);
      this.#run.transition('FAILED', {
        completedAt: now(),
        errorMessage: `Cannot start task: ${message}`,
      });
      this.#trace.event({
        category: 'integration',
        name: 'Workflow loading failed',
        status: 'error',
        attributes: { errorType },
      });
      this.#trace.finish('failed', { category: 'tool_failure', message });
      throw new Error(`Cannot start task "${name}": ${message}`, { cause: error });
    }
  }

  async #prepare(workflow: WorkflowDefinition): Promise<PreparedRun> {
    const { id } = this.#task;
    const workspaceDir = effectiveWorkspaceDir(id);
    // Who goes on with earlier work must not find an empty folder in its place.
    const isMissing = (await missingFolder(id)) !== undefined;
    // A first attempt that follows no other runs may lack its folder: openWorkspace then makes it.
    // With earlier attempts, or earlier runs of the same schedule, a missing folder means lost
    // work.
    if (isMissing && (taskStepRepo.latestAttempt(id) > 0 || this.#followsOtherRuns())) {
      await refuseMissingFolder(id);
    }
    await openWorkspace(workspaceDir);
    const prepared = await prepareRun(this.#run, workflow, workspaceDir, this.#live, this.#trace);
    // A cancellation during prepareRun has to end the run here, before the task shows as started
    // and people are told so.
    assertNotCancelled(this.#live);
    // Clears the message that an earlier attempt may have left.
    this.#run.transition('ANALYZING', { startedAt: now(), errorMessage: null });
    this.#notify(workflow, 'onStart', {
      body: `Task "${this.#task.name}" started.`,
      level: 'info',
    });
    return prepared;
  }

  /** Whether its schedule has worked in the chosen folder before, which is missing then, not new. */
  #followsOtherRuns(): boolean {
    const { id, source, workspaceRoot } = this.#task;
    // Another run counts only with a startedAt, which #prepare sets after the folder was opened.
    // One that ended before that proves nothing about the folder. The chosen root must also be the
    // same, so a schedule that was moved to a new folder may begin there.
    return (
      source !== null &&
      triggerOf(source)?.trigger === 'scheduler' &&
      taskRepo
        .listBySource(source)
        .some(
          (other) => other.id !== id && other.startedAt && other.workspaceRoot === workspaceRoot,
        )
    );
  }

  async #execute(workflow: WorkflowDefinition, prepared: PreparedRun): Promise<void> {
    const { id } = this.#task;
    let unlock: (() => void) | undefined;
    try {
      // Inside the try, so that an obstacle ends in #fail, and before the lock, so that a run that
      // cannot work does not wait for the folder first.
      assertRunnable(this.#task, workflow);
      const { workspaceDir } = prepared.context;
      // The queue found it free, but a chat may have been faster.
      const owner = lockOwner.workflow(id);
      const { signal } = this.#live;
      unlock = await workspaceLockService
        .acquireWhenFree(workspaceDir, owner, signal, (holder) =>
          this.#run.setMessage(`Waits for its folder: ${describeHolder(holder)} is using it.`),
        )
        .catch((error: unknown) => {
          // When the wait was ended by a cancellation, that is thrown in place of the lock's own
          // error.
          assertNotCancelled(this.#live);
          throw error;
        });
      // Takes away the line about waiting, which would otherwise stay while the steps run.
      this.#run.setMessage(null);
      await this.#runSteps(workflow, prepared);
      // The steps may return normally although the run was cancelled near their end. Without this
      // check it would be stored as COMPLETED.
      assertNotCancelled(this.#live);
      // A failure that was allowed to pass may have left steps out, in a lane or a loop.
      taskStepRepo.skipPending(id, prepared.attempt).forEach(publishStep);
      const { bag, redact } = prepared.context;
      // Tells pickPrimaryReply which result keys were written by AI_TRANSFORM steps, so that it
      // can tell them from the rest of the bag.
      const written = allSteps(workflow.steps)
        .filter(({ type }) => type === 'AI_TRANSFORM')
        .flatMap(stepResultKeys);
      const reply = pickPrimaryReply(bag.results, written);
      // No other await stands between this one and the write of the end.
      await whenWritable();
      // The saved state goes, as nothing is left to resume. The reply may repeat a secret that a
      // step was given, so it is redacted before it is stored; an empty one stays as it is.
      this.#run.complete({
        completedAt: now(),
        errorMessage: null,
        executionState: null,
        reply: reply && redact(reply),
      });
      await this.#reportSuccess(workflow, prepared);
    } catch (error) {
      await this.#fail(workflow, prepared, error);
    } finally {
      // Since only the first end counts, this one holds just where none was written before: when
      // #fail returns early for a superseded run, or throws before it reaches its own.
      this.#trace.finish('failed', {
        category: 'unknown',
        message: 'The workflow run ended unexpectedly before a terminal outcome was recorded.',
      });
      await this.#settleAbandoned(prepared);
      // Stays undefined when the run failed before it got the lock. It comes after
      // #settleAbandoned, so the next holder does not meet work that is still ending.
      unlock?.();
    }
  }

  async #runSteps(
    { name, timeoutMinutes = ENGINE_DEFAULTS.workflowTimeoutMinutes }: WorkflowDefinition,
    { context, records, checkpoint }: PreparedRun,
  ): Promise<void> {
    this.#run.transition('EXECUTING');
    const steps = executeWorkflowSteps(context, records);
    try {
      // The limit is given in minutes and passed in milliseconds: 30 minutes become 1,800,000. The
      // time is taken from the run's own clock.
      await withTimeout(
        steps,
        this.#live.pace.clock,
        timeoutMinutes * 60_000,
        `Workflow "${name}" exceeded the ${timeoutMinutes}-minute time limit`,
      );
    } catch (error) {
      // Asked before the abort, because steps that are being stopped may no longer count as
      // running.
      const sending = taskStepRepo.runningOnce(this.#task.id);
      // Closed before the abort, so that stopping the steps does not alter the state that #fail
      // stores.
      checkpoint.close();
      context.abort();
      // Running out of time rejects the wait but does not end the promise of the steps.
      // #settleAbandoned waits for it later; when the steps failed by themselves, it has settled
      // already.
      context.trackAbandoned?.(steps);
      if (sending.length === 0) throw error;
      // The message adds which requests may have arrived all the same. The first error stays as
      // the cause, where adviceIn still finds it.
      throw new Error(`${asSentence(messageOf(error))} ${mayHaveArrived(sending)}`, {
        cause: error,
      });
    } finally {
      // Closes the checkpoint after a success; after a failure this is the second call, which
      // close() has to bear.
      checkpoint.close();
    }
  }

  /** The task is COMPLETED by now, and stays so whatever fails here. */
  async #reportSuccess(workflow: WorkflowDefinition, prepared: PreparedRun): Promise<void> {
    const { records, checkpoint } = prepared;
    const { bag } = prepared.context;
    const { id: taskId, name } = this.#task;
    const durationMs = Date.now() - this.#startedAt;
    // An error in here must not reach #fail, which would write another end over COMPLETED.
    try {
      checkpoint.discard();
      metricsRepo.record('tasks.executed', 1, taskId);
      metricsRepo.record('task.duration.ms', durationMs, taskId);
      recordBuild(bag, taskId);
      logTokens(taskId);
      recordAudit({ action: 'Task Executed', newValue: { taskId, status: 'COMPLETED' } });
      // A failure that was allowed to pass leaves the task COMPLETED, but makes the notice a
      // warning.
      const passed = passedFailure(prepared);
      this.#notify(workflow, 'onSuccess', {
        body: passed
          ? `Task "${name}" completed, but ${passed}`
          : `Task "${name}" completed successfully.`,
        level: passed ? 'warning' : 'success',
      });
      log.info('Task completed', { taskId, durationMs });
      this.#trace.event({
        category: 'verification',
        name: 'Workflow completed',
        status: 'ok',
        durationMs,
        attributes: { workflowId: workflow.id, steps: records.size },
      });
    } catch (error) {
      log.warn('Post-completion reporting failed', { taskId, error });
    }
    // Outside the try, so the trace ends as completed even if the reporting failed, and before
    // #execute writes its own fallback end.
    this.#trace.finish('completed');
  }

  async #fail(
    workflow: WorkflowDefinition,
    { context, checkpoint, attempt }: PreparedRun,
    error: unknown,
  ): Promise<void> {
    const { id: taskId } = this.#task;
    await whenWritable();
    const status = this.#endOf(error);
    // Redacted once here; the step logs, the task, the audit, the notice and the trace below all
    // take this text.
    const message = context.redact(messageOf(error));
    // The next start goes on with the task, so there is nothing to report yet.
    if (status !== 'CANCELLED' && this.#live.isSuperseded) return;
    // Goes before the task's end, so whoever hears of that end finds no step of this attempt still
    // running.
    endOpenSteps(taskId, attempt, status, message);
    // The checkpoint's text lets a later attempt go on where this one stopped. After a
    // cancellation there is nothing to go on with.
    this.#run.transition(status, {
      completedAt: now(),
      errorMessage: message,
      executionState: status === 'CANCELLED' ? null : checkpoint.text(),
    });
    if (status === 'CANCELLED') checkpoint.discard();
    // Blocked and cancelled runs count neither as failed tasks nor, below, in the build results.
    if (status === 'FAILED') metricsRepo.record('tasks.failed', 1, taskId);
    recordAudit({ action: 'Task Executed', newValue: { taskId, status, error: message } });
    if (status === 'FAILED') recordBuild(context.bag, taskId);
    this.#tellFailure(workflow, error, status, message);
    log.error('Task ended', { taskId, status, error: message });
    this.#finishTrace(error, status, message);
  }

  #tellFailure(
    workflow: WorkflowDefinition,
    error: unknown,
    end: FailedEnd,
    message: string,
  ): void {
    // Whoever cancelled the run knows of it already, so no notice goes out.
    if (end === 'CANCELLED') return;
    const isRejected = error instanceof WorkflowRejectedError;
    const outcome = isRejected ? 'was rejected by reviewer' : OUTCOMES[end];
    // Advice for people comes before the technical message, which serves only where there is none.
    const reason = asSentence(adviceIn(error) ?? message);
    this.#notify(workflow, 'onFailure', {
      body: `Task "${this.#task.name}" ${outcome}: ${reason}`,
      level: 'error',
    });
  }

  #endOf(error: unknown): FailedEnd {
    // The flag counts whatever the error is, since an aborted step may fail with an error of its
    // own.
    if (error instanceof WorkflowCancelledError || this.#live.isCancelled) return 'CANCELLED';
    return error instanceof WorkflowBlockedError ? 'BLOCKED' : 'FAILED';
  }

  #finishTrace(error: unknown, end: FailedEnd, message: string): void {
    // The category goes into both the event and the end of the trace. The event comes first, while
    // the trace is still open.
    const category = classifyWorkflowFailure(error, end);
    const { name: errorType } = toError(error);
    const isBlocked = end === 'BLOCKED';
    this.#trace.event({
      category: isBlocked ? 'policy' : 'integration',
      name: `Workflow ${end.toLowerCase()}`,
      status: isBlocked ? 'blocked' : 'error',
      durationMs: Date.now() - this.#startedAt,
      attributes: { category, errorType },
    });
    this.#trace.finish(end === 'CANCELLED' ? 'cancelled' : 'failed', { category, message });
  }

  /** Work that outlived its time gets a moment to end before others may use the workspace. */
  async #settleAbandoned({ abandoned }: PreparedRun): Promise<void> {
    if (abandoned.size === 0) return;
    // allSettled does not reject, so abandoned work that fails cannot throw out of the finally in
    // #execute. When the grace is over the lock is released all the same, with the warning below.
    if (await settleWithin(Promise.allSettled(abandoned), ABANDONED_SETTLE_GRACE_MS)) return;
    log.warn('Releasing the workspace while timed-out work is still running', {
      taskId: this.#task.id,
      pending: abandoned.size,
    });
  }

  /** No run waits until people have been told. */
  #notify(
    { name, notifications }: WorkflowDefinition,
    occasion: Exclude<keyof NotificationConfig, 'channels'>,
    message: Omit<NotificationMessage, 'title'>,
  ): void {
    // The workflow can switch each occasion off by itself.
    if (!notifications[occasion]) return;
    const { channels } = notifications;
    // With no channel chosen, the notice still appears as a toast.
    const chosen = channels.length > 0 ? channels : (['toast'] as const);
    void notificationService.dispatch(chosen, { title: name, ...message });
  }
}

/**
 * "Timed out" becomes "Timed out.", while "Really?" keeps its mark. An empty text would become a
 * lone full stop, so passedFailure tests its reason first.
 */
const asSentence = (text: string): string => text.replace(/[.!?…]?$/, (end) => end || '.');

/** When no agent answered, people read what helps, not what the providers wrote. */
function adviceIn(error: unknown): string | undefined {
  // Follows the causes from the outside in, since #runSteps and others wrap errors. It ends at the
  // first cause that is no Error.
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if (cause instanceof NoAnswerError) return cause.advice;
  }
  return undefined;
}

/** The first failure that the run was allowed to pass, as the rest of a sentence. */
function passedFailure({ context, passed: [first] }: PreparedRun): string | undefined {
  if (!first) return undefined;
  const { stepName, error } = first;
  // Keeps the first line only, because the notice is a single sentence.
  const [reason = ''] = (adviceIn(error) ?? context.redact(messageOf(error))).split('\n');
  // An error "No connection" in the step "Send" gives: "Send" failed: No connection. Without a
  // reason the sentence ends after "failed".
  return `"${stepName}" failed${reason ? `: ${asSentence(startOf(reason, 300))}` : '.'}`;
}

/** Only a build or a test that ran says how well builds go. */
function recordBuild({ buildResult }: ExecutionBag, taskId: string): void {
  if (!buildResult || buildResult['checked'] === false) return;
  // Stored as 1 or 0, so the average of the values is the share of builds that passed.
  metricsRepo.record('build.result', buildResult.ok ? 1 : 0, taskId);
}

/** What a run leaves open was stopped with it. A cancelled one never begins the rest. */
function endOpenSteps(taskId: string, attempt: number, end: FailedEnd, reason: string): void {
  // One transaction closes all open steps or none of them.
  withTransaction(() => {
    for (const { id, status } of taskStepRepo.outlines(taskId, attempt)) {
      const isRunning = status === 'RUNNING';
      const isCancelled = end === 'CANCELLED';
      // A cancelled run turns RUNNING into CANCELLED and PENDING into SKIPPED. A failed or blocked
      // run turns RUNNING into FAILED and leaves PENDING steps as they are. Steps that have ended
      // are not touched.
      if (!isRunning && !(isCancelled && status === 'PENDING')) continue;
      const stopped = isCancelled ? 'CANCELLED' : 'FAILED';
      taskStepRepo.update(id, { status: isRunning ? stopped : 'SKIPPED', completedAt: now() });
      // EarlierSteps.wasSent looks for failed steps that still carry the mark, so without it the
      // next attempt does not take this step as sent.
      if (isRunning) {
        // People are told where to look, and that a retry sends it again.
        taskStepRepo.markRunsOnce(id, false);
        taskStepRepo.appendLog(id, `[ERROR] Stopped with the run: ${reason}`);
      }
      publishStep(id);
    }
  });
}

async function openWorkspace(folder: string): Promise<void> {
  try {
    // With `recursive`, a folder that exists already is no error, and missing parents are made
    // too.
    await mkdir(folder, { recursive: true });
  } catch (cause) {
    const { code } = Object(cause);
    // EEXIST means that the path itself is a file, ENOTDIR that one of its parents is. Both need
    // the same remedy, unlike a missing drive or missing rights.
    const isFile = code === 'EEXIST' || code === 'ENOTDIR';
    throw new Error(
      isFile
        ? `This task cannot work in "${folder}": there is a file where the folder should be. Move the file, or choose another folder.`
        : `The folder "${folder}" could not be created (${code}). Check that its drive is connected and that you may write there, then retry.`,
      { cause },
    );
  }
}

function logTokens(taskId: string): void {
  // The sums are asked for by task and not by attempt, so tokens recorded in earlier attempts
  // count as well.
  const input = metricsRepo.sumForTask('ai.tokens.input', taskId);
  const output = metricsRepo.sumForTask('ai.tokens.output', taskId);
  // A task that used no tokens gets no line in the log.
  if (input + output === 0) return;
  const [prompt, completion, total] = [input, output, input + output].map((count) =>
    count.toLocaleString(),
  );
  log.info(`Token usage — prompt: ~${prompt}, completion: ~${completion}, total: ~${total}`, {
    taskId,
  });
}
