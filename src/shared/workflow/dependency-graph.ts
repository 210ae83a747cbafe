import type { WorkflowStep } from '#shared/workflow/definition';

/** Steps that all wait for each other have millions of cycles. Nobody needs more than these. */
const MAX_CYCLES = 100;

/** How the top-level steps of a workflow wait for each other. */
export interface DependencyGraph {
  /** The ways in which steps wait for themselves, each from a step back to the same step. */
  readonly cycles: readonly (readonly WorkflowStep[])[];
  /** Whether a step starts only after another one, directly or through steps in between. */
  waitsFor(step: WorkflowStep, other: WorkflowStep): boolean;
  /** Tells of any step whether it waits for at least one of these. */
  waitsForAnyOf(others: readonly WorkflowStep[]): (step: WorkflowStep) => boolean;
}

export function dependencyGraph(steps: readonly WorkflowStep[]): DependencyGraph {
  // Of two steps with the same id, the first counts.
  const byId = new Map(steps.toReversed().map((step) => [step.id, step]));
  const dependenciesOf = ({ dependsOn = [] }: WorkflowStep) =>
    dependsOn.flatMap((id) => byId.get(id) ?? []);

  const cycles: WorkflowStep[][] = [];
  /** Steps that wait for each other are one group. The groups that it waits for come before it. */
  const groups: (readonly WorkflowStep[])[] = [];
  const groupOf = new Map<WorkflowStep, number>();

  // Walked without recursion: a chain may be as long as the workflow.
  const trail: WorkflowStep[] = [];
  const remaining = new Map<WorkflowStep, Iterator<WorkflowStep, undefined>>();
  /** Steps without a group yet, as they were met, with their places. */
  const open: WorkflowStep[] = [];
  const placeOf = new Map<WorkflowStep, number>();
  /** The places in `open` where groups begin, as far as is known. */
  const beginnings: number[] = [];
  const enter = (step: WorkflowStep) => {
    trail.push(step);
    remaining.set(step, dependenciesOf(step).values());
    beginnings.push(open.length);
    placeOf.set(step, open.length);
    open.push(step);
  };

  for (const start of steps) {
    if (!placeOf.has(start)) enter(start);
    for (let step = trail.at(-1); step; step = trail.at(-1)) {
      const next = remaining.get(step)?.next().value;
      if (!next) {
        remaining.delete(step);
        trail.pop();
        const place = placeOf.get(step) ?? 0;
        if (beginnings.at(-1) !== place) continue;
        beginnings.pop();
        const group = open.splice(place);
        for (const member of group) groupOf.set(member, groups.length);
        groups.push(group);
      } else if (!placeOf.has(next)) {
        enter(next);
      } else if (!groupOf.has(next)) {
        if (remaining.has(next) && cycles.length < MAX_CYCLES) {
          cycles.push([...trail.slice(trail.indexOf(next)), next]);
        }
        // It waits for this step too, and so does all that was met in between.
        const place = placeOf.get(next) ?? 0;
        while ((beginnings.at(-1) ?? 0) > place) beginnings.pop();
      }
    }
  }

  /** For each group, one bit for every group that it waits for. Many workflows never need them. */
  let chains: readonly bigint[] | undefined;
  const findChains = () => {
    const found: bigint[] = [];
    for (const [number, group] of groups.entries()) {
      const awaited = new Set(group.flatMap(dependenciesOf).map((step) => groupOf.get(step) ?? 0));
      let chain = 0n;
      for (const other of awaited) chain |= (1n << BigInt(other)) | (found[other] ?? 0n);
      found[number] = chain;
    }
    return found;
  };

  const waitsForAnyOf: DependencyGraph['waitsForAnyOf'] = (others) => {
    let wanted = 0n;
    for (const other of others) wanted |= 1n << BigInt(groupOf.get(other) ?? 0);
    return (step) => {
      chains ??= findChains();
      return ((chains[groupOf.get(step) ?? -1] ?? 0n) & wanted) !== 0n;
    };
  };

  return {
    cycles,
    waitsFor: (step, other) => waitsForAnyOf([other])(step),
    waitsForAnyOf,
  };
}
