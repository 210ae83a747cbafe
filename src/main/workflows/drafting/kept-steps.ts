import type { WorkflowStep } from '#shared/workflow/definition';
import { nameKey } from '#shared/workflow/drafting/repair-workflow';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import { allSteps } from '#shared/workflow/step-tree';

/** What steps wait for must outlive a change by a model: it may be the approval of a person. */

type Steps = readonly WorkflowStep[];

const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);

/** Gives the steps that a model wrote their old ids, by which others wait for them. */
export function withKnownIds(written: unknown, previous: Steps): unknown {
  const old = allSteps(previous);
  const oldIds = new Set(old.map(({ id }) => id));
  const inTree = (steps: unknown): JsonRecord[] =>
    recordsIn(steps).flatMap((step) => [
      step,
      ...recordsIn(step.branches).flatMap((lane) => inTree(lane.steps)),
      ...inTree(step.loopBody),
    ]);
  const all = inTree(written);
  const taken = new Set(all.map(({ id }) => id));
  const restored = new Map<unknown, string>();
  const newIds = new Map<JsonRecord, string>();
  for (const step of all) {
    if (typeof step.name !== 'string' || (typeof step.id === 'string' && oldIds.has(step.id))) {
      continue;
    }
    const key = nameKey({ name: step.name });
    const before = old.find((candidate) => nameKey(candidate) === key && !taken.has(candidate.id));
    if (!before) continue;
    taken.add(before.id);
    newIds.set(step, before.id);
    if (step.id) restored.set(step.id, before.id);
  }

  const rewrite = (steps: unknown): unknown => {
    if (!Array.isArray(steps)) return steps;
    return steps.map((step: unknown) => {
      if (!isRecord(step)) return step;
      const { dependsOn, branches, loopBody } = step;
      const id = newIds.get(step);
      return {
        ...step,
        ...(id && { id }),
        ...(Array.isArray(dependsOn) && {
          dependsOn: dependsOn.map((other: unknown) => restored.get(other) ?? other),
        }),
        ...(Array.isArray(branches) && {
          branches: branches.map((lane: unknown) =>
            isRecord(lane) ? { ...lane, steps: rewrite(lane.steps) } : lane,
          ),
        }),
        ...(loopBody !== undefined && { loopBody: rewrite(loopBody) }),
      };
    });
  };
  return rewrite(written);
}

/**
 * Lets the steps of a candidate wait for what they waited for `before`, unless the model wrote down
 * something else. In the place of a step that is gone stands what that one waited for.
 */
export function keepDependencies(candidate: Steps, before: Steps, written: unknown): void {
  const ids = new Set(candidate.map(({ id }) => id));
  const old = new Map(before.map((step) => [step.id, step]));
  const mentioned = new Set(
    recordsIn(written)
      .filter((step) => Object.hasOwn(step, 'dependsOn'))
      .map(({ id }) => id),
  );
  const awaited = (step: WorkflowStep, seen: Set<string>): string[] =>
    (step.dependsOn ?? []).flatMap((id) => {
      if (seen.has(id)) return [];
      seen.add(id);
      const gone = ids.has(id) ? undefined : old.get(id);
      return gone ? awaited(gone, seen) : [id];
    });
  for (const step of candidate) {
    const previous = old.get(step.id);
    if (!previous?.dependsOn || mentioned.has(step.id)) continue;
    step.dependsOn = awaited(previous, new Set([step.id]));
  }
}
