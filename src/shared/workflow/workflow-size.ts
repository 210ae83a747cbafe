import { isRecord } from '#shared/workflow/json-value';

/** A check takes longer with each step, and far longer with each level of them. */
export const MAX_WORKFLOW_STEPS = 5000;
const MAX_WORKFLOW_LEVELS = 30;

/** Why a document is too large to be checked. Nothing else is known of it yet. */
export function sizeFault(document: unknown): string | undefined {
  let count = 0;
  let level = listOf(document, 'steps');
  for (let depth = 1; level.length > 0; depth++) {
    count += level.length;
    if (count > MAX_WORKFLOW_STEPS) {
      return `A workflow can have at most ${MAX_WORKFLOW_STEPS} steps and lanes. Move some of its steps to workflows of their own, and call those.`;
    }
    if (depth > MAX_WORKFLOW_LEVELS) {
      return `The workflow is nested too deeply. Use at most ${MAX_WORKFLOW_LEVELS} levels of steps.`;
    }
    const lanes = level.flatMap((step) => listOf(step, 'branches'));
    count += lanes.length;
    level = [
      ...lanes.flatMap((lane) => listOf(lane, 'steps')),
      ...level.flatMap((step) => listOf(step, 'loopBody')),
    ];
  }
  return undefined;
}

function listOf(value: unknown, field: string): readonly unknown[] {
  const list = isRecord(value) ? value[field] : undefined;
  return Array.isArray(list) ? list : [];
}
