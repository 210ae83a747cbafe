/*
 * Builds what a run needs before its first step, from the task, its workflow and what an earlier
 * attempt left. Providers come first, since they decide how attachments are prepared; then the
 * resume plan, which shapes the records, the data bag and the checkpoint. One bag is shared by the
 * step context and the checkpoint, so what steps put into it is what gets saved. The context is
 * wired for nested runs last, once everything that loops and calls share exists.
 */
import { serviceName } from '#shared/ai/provider-label';
import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { withoutLogin } from '#shared/git/remote-address';
import type { Task } from '#shared/records/task';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import type { ExecutionBag, StepContext } from '#shared/workflow/step-context';

import { withProjectGuardrails } from '../../records/project-guardrails';
import { providerService } from '../../providers/provider-service';
import { createStepLogger } from '../records/step-logger';
import type { StepRecords } from '../records/step-records';
import { checkpointSlots } from './execution-checkpoint';
import type { LiveRun } from './live-run';
import { withNestedRuns } from './nested-runs';
import { openInput } from './open-input';
import { planResume } from './resume-plan';
import { bringAttachments, type RunAttachments } from './run-attachments';
import { RunCheckpoint } from './run-checkpoint';
import { RunRecords } from './run-records';
import { RunSecrets } from './run-secrets';
import type { RunTask } from './run-task';
import type { RunTrace } from './run-trace';

/** All that a run needs before its first step. */
export interface PreparedRun {
  readonly context: StepContext;
  readonly records: StepRecords;
  readonly checkpoint: RunCheckpoint;
  readonly attempt: number;
  /** Work that goes on although nobody waits for it any more. */
  readonly abandoned: ReadonlySet<Promise<unknown>>;
  /** The failures that the run was allowed to pass. */
  readonly passed: readonly PassedFailure[];
}

interface PassedFailure {
  readonly stepName: string;
  readonly error: unknown;
}

export async function prepareRun(
  run: RunTask,
  workflow: WorkflowDefinition,
  workspaceDir: string,
  live: LiveRun,
  trace: RunTrace,
): Promise<PreparedRun> {
  const { task } = run;
  // What was meant for an agent that is gone, perhaps one on this computer, goes to no other.
  const isAgentGone = task.providerId && !providerService.resolve(task.providerId);
  // With an empty list, the trace below falls back to the provider id and model of the task, and
  // images are described as for a model without vision.
  const providers = isAgentGone
    ? []
    : providerService.resolveForPurpose('automation', task.providerId, task.model);
  const [first] = providers;
  trace.setAgent(first ? serviceName(first) : task.providerId, first?.model ?? task.model);
  const attachments = await bringAttachments(task, workspaceDir, first, live);

  // Has to come before the RunCheckpoint, whose constructor removes stored data: a saved state
  // that does not fit throws here, while that data is still there.
  const { attempt, earlier } = planResume(task);
  const runRecords = new RunRecords(task.id, attempt, earlier);
  const records = runRecords.create(workflow.steps, { restores: true });
  const secrets = new RunSecrets(workflow);
  const { input, entered } = openInput(task);
  // Passwords entered in the form must be known to `secrets` before `redact` is used on logs,
  // messages and saved state.
  secrets.add(entered);
  // Later entries win: the slots and results of an earlier attempt replace the fresh ones, and the
  // secrets come from this run's workflow, whatever the checkpoint held.
  const bag: ExecutionBag = {
    ...initialBag({ ...task, input }, attachments),
    ...checkpointSlots(earlier?.checkpoint ?? null),
    results: earlier?.checkpoint.results ?? {},
    secretsCache: secrets.of(task.workflowId),
  };
  // If attempt 3 goes on from attempts 1 and 2, `resumed` is 1: what they left of loops is kept,
  // and the state is saved with `resumeAttempt` 3 and `firstAttempt` 1. Undefined clears
  // everything stored for the task.
  const checkpoint = new RunCheckpoint(task.id, attempt, bag, {
    resumed: earlier?.firstAttempt,
    redact: secrets.redact,
  });
  const abandoned = new Set<Promise<unknown>>();

  const passed: PassedFailure[] = [];

  const context: StepContext = {
    task,
    workflow,
    workspaceDir,
    bag,
    providers,
    settings: RUN_SETTINGS,
    log: createStepLogger(task.id, secrets.redact),
    redact: secrets.redact,
    signal: live.signal,
    isCancelled: () => live.isCancelled,
    // Once the checkpoint is closed, the run counts as over, and rounds still at work stop saving
    // their progress.
    isOver: () => checkpoint.isClosed,
    waitIfPaused: () => live.waitIfPaused(),
    abort: () => live.abort(),
    trackAbandoned(work) {
      abandoned.add(work);
      const forget = () => void abandoned.delete(work);
      // Passing `forget` for both outcomes also handles a rejection, which would otherwise surface
      // as unhandled.
      work.then(forget, forget);
    },
    passFailure: (stepName, error) => void passed.push({ stepName, error }),
    observeAgent: (event) => trace.event(event),
    hintStatus(status) {
      // A late hint from a step must not overwrite the status of a run that is paused, cancelled
      // or aborted.
      if (live.isPaused || live.isCancelled || live.signal.aborted) return;
      if (task.status !== status) run.transition(status);
    },
    // An empty or missing message is passed on as it is, since there is nothing to redact.
    setTaskMessage: (message) => run.setMessage(message && secrets.redact(message)),
    workflowCallStack: [workflow.id],
    persistExecutionState: () => checkpoint.save(),
  };
  // These warnings wait until now because the step logger is created with the context.
  for (const name of attachments.lost) {
    context.log.warn(`"${name}" could not be saved in the workspace, so no step can open it.`);
  }
  // The outermost place has an empty scope. Round 0 of a loop `s1` extends it to
  // `["loop","s1","0"]`, the key under which that round is saved.
  const place = { records, scope: [] };
  return {
    context: withNestedRuns(context, { task, runRecords, checkpoint, secrets }, place),
    records,
    checkpoint,
    attempt,
    abandoned,
    passed,
  };
}

export const RUN_SETTINGS: StepContext['settings'] = {
  maxRepairAttempts: ENGINE_DEFAULTS.maxRepairAttempts,
  maxContextTokens: ENGINE_DEFAULTS.maxContextTokens,
};

/**
 * The data of a run from the beginning. In `params` the two attachment entries come after the
 * task's input, so they replace input of the same name.
 */
function initialBag(
  task: Task,
  { attachments, summary, files, image, records }: RunAttachments,
): ExecutionBag {
  // The first text that is not empty becomes the request, so a task with just a name still has a
  // prompt.
  const request = task.prompt || task.description || task.name || '';
  const message = withProjectGuardrails(request, task.projectId);
  return {
    input: {
      message,
      files,
      image,
      attachments: records,
      attachmentSummary: summary,
      params: { ...task.input, _attachments: records, _attachmentSummary: summary },
    },
    prompt: message,
    attachments,
    attachmentSummary: summary,
    results: {},
    ...(task.repositoryUrl && { repositoryUrl: withoutLogin(task.repositoryUrl) }),
  };
}
