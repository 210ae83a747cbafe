/*
 * Carries out the generated tasks one after another: the AI proposes edits, and they are written
 * into the run's repository. execute keeps the progress in the bag's results and asks for it to be
 * persisted after each task. implement turns one task into a count of changed files or a reason
 * for skipping it, and askForChanges puts the time limit around the AI call. A skipped task does
 * not end the step, which fails when no task was carried out or when implement throws.
 */
import { withinTime } from '#node/within-time';
import { messageOf } from '#shared/errors';
import { startOf } from '#shared/text/start-of';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { RateLimitError } from '../../providers/gateway/rate-limit';
import { markSkippedOutputs, stepResultKey } from '../../step-kit/result-keys';
import { failIfStopped, pauseWithRun } from '../../step-kit/run-turn';
import { runGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { applyEdits } from '../../workspaces/files/file-applier';
import { resolveWorkflowRepoDir } from '../support/run-repository';
import { contextString } from './ai-context';
import { askForEdits } from './ask-for-edits';
import { type GeneratedTask, readGeneratedTasks } from './generated-tasks';

const DEFAULT_LIMIT_MS = 300_000;
const SHORTEST_LIMIT_MS = 30_000;

export const handler: StepHandler = {
  type: 'TASK_EXECUTION',
  async execute(step, run) {
    const context = { ...run, workspaceDir: resolveWorkflowRepoDir(run) };
    const { bag, log } = context;
    const { results } = bag;
    const tasks = readGeneratedTasks(bag.generatedTasks ?? []);
    if (tasks.length === 0) {
      log.warn('No generated tasks to execute.');
      markSkippedOutputs(step, context);
      return;
    }
    const inputs = new StepInputs(step.inputs, context);
    // Zero or no number gives 300 seconds, and a setting of 5000 ms is raised to 30 seconds.
    const limitMs = Math.max(
      inputs.number('subTaskTimeoutMs') || DEFAULT_LIMIT_MS,
      SHORTEST_LIMIT_MS,
    );
    const totalKey = stepResultKey(step, 'totalEdits');
    // Edits of an earlier attempt are carried over, since the tasks behind them are not run again
    // to be counted.
    const earlierEdits = Number(results[totalKey]) || 0;
    // What is done stays done when the step is tried again, or when the run resumes.
    const doneKey = `__taskExecDone_${step.id}`;
    const done = new Set(Array.isArray(results[doneKey]) ? results[doneKey] : []);
    let executed = 0;
    const failures: { readonly title: string; readonly reason: string }[] = [];
    let changes = 0;

    try {
      for (const task of tasks) {
        if (done.has(task.id)) {
          executed++;
          continue;
        }
        const place = executed + failures.length;
        await pauseWithRun(context).catch((error: unknown) => {
          log.warn(`Task execution cancelled after ${place}/${tasks.length} sub-task(s).`);
          throw error;
        });
        const message = `Executing sub-task ${place + 1}/${tasks.length}: ${task.title.slice(0, 80)}`;
        context.setTaskMessage?.(message);
        log.info(message);

        const { applied = 0, failure } = await implement(task, context, limitMs);
        if (failure === undefined) executed++;
        else failures.push({ title: task.title, reason: failure });
        changes += applied;
        // Marks failed tasks as well, so another attempt does not ask for them again. The mark
        // comes after the files are written, so a throw before it leaves the task open.
        done.add(task.id);
        results[doneKey] = [...done];
        results[totalKey] = earlierEdits + changes;
        context.persistExecutionState?.();
      }
    } finally {
      context.setTaskMessage?.(null);
    }

    // Reached only when the loop has run through. It comes before the check below, so that a new
    // attempt after a total failure starts with all tasks.
    delete results[doneKey];
    if (executed === 0) {
      throw new Error(
        `None of the ${tasks.length} sub-task(s) could be carried out. The last one failed: ${failures.at(-1)?.reason}`,
      );
    }
    const skippedNote = failures.length > 0 ? `, ${failures.length} skipped` : '';
    log.info(
      `Task execution complete — ${executed}/${tasks.length} sub-task(s) executed${skippedNote} (${changes} total file change(s)).`,
    );
    if (failures.length === 0) return;
    for (const { title, reason } of failures) context.passFailure?.(title, new Error(reason));
    // The step shows its last line.
    const named = failures.map(
      ({ title, reason }) => `"${startOf(title, 80)}" (${startOf(reason, 200)})`,
    );
    log.warn(`Not carried out: ${named.join(', ')}`);
  },
  // Rounds to whole minutes: 90,000 ms shows as 2min, and an unset limit as 5min.
  summary: (settings) => ({
    subTaskTimeout: `${Math.round((Number(settings.stored('subTaskTimeoutMs')) || 300_000) / 60_000)}min`,
    source: 'generatedTasks bag',
  }),
};

/** How many files changed, or why the task had to be skipped. */
async function implement(
  task: GeneratedTask,
  context: StepContext,
  limitMs: number,
): Promise<{ readonly applied?: number; readonly failure?: string }> {
  const { log, workspaceDir } = context;
  const { title } = task;
  let change;
  try {
    change = await askForChanges(task, context, limitMs);
  } catch (error) {
    // A stopped run must end here and not be noted as a reason to skip the task.
    failIfStopped(context);
    // The engine waits and comes back. The task must not count as done by then.
    if (error instanceof RateLimitError) throw error;
    const failure = messageOf(error);
    log.warn(`Sub-task "${title}" skipped: ${failure}`);
    return { failure };
  }
  // The run may have been cancelled while the AI was answering; this keeps its edits from being
  // written afterwards.
  if (context.isCancelled()) {
    log.warn(`Task execution cancelled after AI call for "${title}" — skipping file writes.`);
    throw new WorkflowCancelledError();
  }
  const { summary, edits } = change;
  // A task without edits still counts as executed, with 0 changes.
  if (edits.length === 0) {
    log.info(`No edits produced for "${title}".`);
    return { applied: 0 };
  }
  // Stands outside the try above, so a write that throws ends the step and leaves the task
  // unmarked.
  const applied = await applyEdits(context.task.id, workspaceDir, edits, log.warn);
  log.info(`Applied ${applied.length} file change(s): ${summary}`);
  return { applied: applied.length };
}

/** Asks for the changes of one task, for no longer than the limit. */
async function askForChanges(
  { title, description }: GeneratedTask,
  context: StepContext,
  limitMs: number,
) {
  const timeoutMessage = `Sub-task "${title.slice(0, 60)}" timed out after ${limitMs / 1000}s`;
  // The gateway gets the signal that withinTime hands in, not the run's own, so that a timeout can
  // reach the AI call.
  return withinTime({ ms: limitMs, timeoutMessage, signal: context.signal }, async (signal) => {
    const gateway = runGateway({ ...context, signal }, context.providers);
    const about = `${title}\n${description}`;
    return askForEdits(context, {
      prompt: await contextString(context),
      about,
      ask: (prompt) => gateway.executeTask(about, prompt),
    });
  });
}
