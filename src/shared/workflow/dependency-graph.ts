import type { WorkflowStep } from '#shared/workflow/definition';

/** Steps that all wait for each other have millions of cycles. Nobody needs more than these. */
const MAX_CYCLES = 100;

/** How the top-level steps of a workflow wait for each other. */
export interface DependencyGraph {
  /** The ways in which steps wait for themselves, each from a step back to the same step. */
  readonly cycles: readonly (readonly WorkflowStep[])[];
  /** Whether a step starts only after another one, directly or through steps in between. */
  waitsFor(step: WorkflowStep, other: WorkflowStep): boolean;
}

export function dependencyGraph(steps: readonly WorkflowStep[]): DependencyGraph {
  // Of two steps with the same id, the first counts.
  const byId = new Map(steps.toReversed().map((step) => [step.id, step]));
  const dependenciesOf = ({ dependsOn = [] }: WorkflowStep) =>
    dependsOn.flatMap((id) => byId.get(id) ?? []);

  const cycles: WorkflowStep[][] = [];
  /** Steps with their place in an order in which dependencies come first. */
  const places = new Map<WorkflowStep, number>();
  for (const start of steps) {
    if (places.has(start)) continue;
    // Walked without recursion: a chain may be as long as the workflow.
    const trail = [start];
    const remaining = new Map([[start, dependenciesOf(start).values()]]);
    for (let step = trail.at(-1); step; step = trail.at(-1)) {
      const next = remaining.get(step)?.next().value;
      if (!next) {
        places.set(step, places.size);
        remaining.delete(step);
        trail.pop();
      } else if (remaining.has(next)) {
        if (cycles.length < MAX_CYCLES) cycles.push([...trail.slice(trail.indexOf(next)), next]);
      } else if (!places.has(next)) {
        remaining.set(next, dependenciesOf(next).values());
        trail.push(next);
      }
    }
  }

  const placeOf = (step: WorkflowStep) => BigInt(places.get(step) ?? 0);
  /** For each step, one bit for the place of every step that it waits for. */
  const chains = new Map<WorkflowStep, bigint>();
  let changed: boolean;
  do {
    changed = false;
    for (const step of places.keys()) {
      const chain = dependenciesOf(step).reduce(
        (bits, dependency) => bits | (1n << placeOf(dependency)) | (chains.get(dependency) ?? 0n),
        0n,
      );
      changed ||= chain !== chains.get(step);
      chains.set(step, chain);
    }
    // Only steps that wait for themselves need more than one round.
  } while (changed && cycles.length > 0);

  return {
    cycles,
    waitsFor: (step, other) => (((chains.get(step) ?? 0n) >> placeOf(other)) & 1n) === 1n,
  };
}
