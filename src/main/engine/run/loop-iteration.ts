import { resolve } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';

import type { WorkflowStep } from '#shared/workflow/definition';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import type { ExecutionBag, StepContext } from '#shared/workflow/step-context';

import { describeHolder } from '../../tasks/folder-holder';
import { lockOwner, workspaceLockService } from '../../tasks/workspace-lock-service';
import { executeStepList } from '../executor/step-list';
import { checkpointSlots } from './execution-checkpoint';
import { assertChosenFolder } from './chosen-folder';
import { earlierState, withSuffix } from './nested-steps';
import { attemptScope, type NestedPlace, type NestedRun, withNestedRuns } from './nested-runs';

interface Round {
  readonly step: WorkflowStep;
  readonly item: unknown;
  readonly index: number;
  readonly total: number;
}

/**
 * Runs the body of a loop once, on a copy of the run's data. Gives all results as they stand then;
 * those from outside the loop are the same values in every round.
 */
export async function runLoopIteration(
  round: Round,
  context: StepContext,
  caller: StepContext,
  run: NestedRun,
  place: NestedPlace,
): Promise<JsonRecord> {
  const { step, item, index, total } = round;
  // Thousands of rounds that an earlier run has done would keep everything else waiting.
  await nextTurn();
  const folder = iterationFolder(item, context);
  const release = await lockFolder(folder, round, context, caller.signal);
  try {
    const scope = [...place.scope, 'loop', step.id, String(index)];
    const key = JSON.stringify(scope);
    const body = (step.loopBody ?? []).map((inner) => withSuffix(inner, `::iter${index}`));
    const records = run.runRecords.create(body, {
      prefix: `${step.name} [${index + 1}/${total}] › `,
      restores: true,
    });
    const outerResults = { ...context.bag.results };
    const saved = earlierState(records, run.checkpoint, key, outerResults);
    const outer: ExecutionBag = { ...context.bag, results: outerResults };
    const bag: ExecutionBag = {
      ...outer,
      ...checkpointSlots(saved),
      results: {
        ...(saved?.results ?? outerResults),
        __each_item: item,
        __each_index: index,
        __each_total: total,
      },
    };
    const scoped: StepContext = {
      ...context,
      ...attemptScope(caller),
      workspaceDir: folder,
      bag,
      resultsBeforeRound: outerResults,
      persistExecutionState() {
        if (!scoped.isOver?.()) run.checkpoint.saveRound(key, bag, outer);
      },
    };
    const iteration = withNestedRuns(scoped, run, { records, scope });
    caller.log.info(`Loop "${step.name}": iteration ${index + 1}/${total} starting.`);
    await executeStepList(body, iteration, records);
    return bag.results;
  } finally {
    release?.();
  }
}

/** An item can bring a folder of its own, in which its round works. */
function iterationFolder(item: unknown, { workspaceDir }: StepContext): string {
  const chosen = isRecord(item) ? item.workspaceRoot : undefined;
  if (typeof chosen !== 'string' || !chosen.trim()) return workspaceDir;
  const folder = resolve(workspaceDir, chosen.trim());
  assertChosenFolder(folder, workspaceDir);
  return folder;
}

/** Waits for other work in the folder. What the run itself holds is free for its rounds. */
async function lockFolder(
  folder: string,
  { step, index }: Round,
  { task, workspaceDir, log }: StepContext,
  signal: AbortSignal,
): Promise<(() => void) | undefined> {
  const own = lockOwner.workflow(task.id);
  const holder = workspaceLockService.holder(folder);
  if (folder === workspaceDir || holder === own || holder?.startsWith(`${own}:`)) return undefined;
  const owner = lockOwner.loopIteration(task.id, step.id, index);
  return workspaceLockService.acquireWhenFree(folder, owner, signal, (other) =>
    log.info(`Waiting for the folder "${folder}": ${describeHolder(other)} is using it.`),
  );
}
