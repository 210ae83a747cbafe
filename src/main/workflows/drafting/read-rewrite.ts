import { extractJson } from '#shared/text/extract-json';
import { type WorkflowDefinition, workflowFieldsSchema } from '#shared/workflow/definition';
import { assertWorkableSize, readableAnswer } from '#shared/workflow/drafting/answer-size';
import type { WorkflowDraft } from '#shared/workflow/drafting/workflow-draft';
import { isRecord, type JsonRecord, recordOf } from '#shared/workflow/json-value';

import { Id } from '../../core/ids';
import { keepDependencies, withKnownIds } from './kept-steps';
import { normalizeGeneratedWorkflow, unwrapWorkflow } from './normalize-workflow';

/** The definition in an answer, as the model wrote it. Fails when there is none. */
export function readAnswer(text: string): JsonRecord {
  const answer = extractJson(readableAnswer(text));
  assertWorkableSize(answer);
  return recordOf(unwrapWorkflow(answer));
}

/** At least one. */
export type Readings = readonly [WorkflowDraft, ...WorkflowDraft[]];

/**
 * What a model made of a workflow: as it is written, if it can be read so, and with every step
 * completed. The workflow keeps its identity, and all settings that the model did not write down. The
 * steps of the `previous` one, which the model was to change, keep their ids and what they wait for.
 */
export function readingsOf(
  base: WorkflowDraft,
  answer: JsonRecord,
  prompt: string,
  previous?: WorkflowDefinition,
): Readings {
  const rewritten = previous
    ? { ...answer, steps: withKnownIds(answer.steps, previous.steps) }
    : answer;
  const { id, name, category, schemaVersion, workflowVersion, createdAt, updatedAt } = base;
  const identity = { id, name, schemaVersion, workflowVersion, createdAt, updatedAt };
  const whole = { ...base, ...rewritten, ...identity };
  const completed = {
    ...normalizeGeneratedWorkflow(
      { workflow: { ...whole, steps: rewritten.steps } },
      prompt,
      previous?.steps,
    ),
    ...identity,
    category,
  };
  const steps = withIds(rewritten.steps);
  const asWritten = workflowFieldsSchema.safeParse({ ...whole, steps }).data;
  if (previous) {
    // What the last draft waits for, and in place of steps that are gone what those waited for.
    const before = [
      ...previous.steps.filter(({ id }) => !base.steps.some((step) => step.id === id)),
      ...base.steps,
    ];
    for (const draft of [asWritten, completed]) {
      if (draft) keepDependencies(draft.steps, before, rewritten.steps);
    }
  }
  return asWritten ? [asWritten, completed] : [completed];
}

/** Models leave out the ids of new steps, and count the steps behind them wrong. */
function withIds(steps: unknown): unknown {
  if (!Array.isArray(steps)) return steps;
  return steps.map((step, index) => {
    if (!isRecord(step)) return step;
    const { branches, loopBody } = step;
    return {
      id: Id.workflowStep(),
      ...step,
      order: index + 1,
      ...(Array.isArray(branches) && {
        branches: branches.map((lane) =>
          isRecord(lane) ? { id: Id.workflowBranch(), ...lane, steps: withIds(lane.steps) } : lane,
        ),
      }),
      ...(loopBody !== undefined && { loopBody: withIds(loopBody) }),
    };
  });
}
