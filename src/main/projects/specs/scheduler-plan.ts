/*
 * Decides which specs may be built now and, by the same rules, in which order they would be built
 * one at a time. indexGraph turns the edges into lookups; the batch planner keeps the items that
 * are ready, sorts them by urgency and takes them while limits and file claims allow. The ordering
 * calls that planner again and again with limits of one, treating each chosen spec as done for the
 * next round. Nothing is stored here, and the clock is only read when `now` is left out.
 */
import type { SpecEdge, SpecNode } from '#shared/projects/dependency-graph';
import type { ProjectSpec } from '#shared/records/project';

import type { SchedulerItemStatus } from '../../database/schema/project-assurance';

/** How many specs may be built at once: in all, and of each provider, model, folder and repository. */
export interface ProjectSchedulerLimits {
  readonly global: number;
  readonly provider: number;
  readonly model: number;
  readonly workspace: number;
  readonly repository: number;
}

/** What the plan knows of a spec that waits, runs or has ended. */
export interface PlanItem {
  readonly specId: string;
  readonly status: SchedulerItemStatus;
  readonly sequence: number;
  readonly waitCycles: number;
  readonly providerId: string | null;
  readonly model: string | null;
  readonly availableAt: string | null;
}

/** Facts of a graph that every step of a plan asks for. */
interface GraphIndex {
  /**
   * A spec that needs nothing has no entry, so readers fall back to an empty list.
   */
  readonly prerequisites: ReadonlyMap<string, readonly string[]>;
  /** How many specs wait behind each one, in the longest row. */
  readonly distances: ReadonlyMap<string, number>;
  /**
   * Holds only paths without `*`. A spec that names nothing but patterns gets an empty set, which
   * mayShareFiles takes as "may write anything".
   */
  readonly ownPaths: ReadonlyMap<string, ReadonlySet<string>>;
}

interface Graph {
  readonly nodes: readonly Pick<SpecNode, 'specId' | 'expectedPaths'>[];
  readonly edges: readonly Pick<SpecEdge, 'fromSpecId' | 'toSpecId'>[];
}

type PlanSpec = Pick<ProjectSpec, 'id' | 'kind' | 'status' | 'assuranceStatus' | 'specOrder'>;

/** Whether what was built of a spec can be relied on. */
export const isAcceptedProjectCompletion = (status: ProjectSpec['assuranceStatus']): boolean =>
  status === 'verified' || status === 'grandfathered';

/**
 * Both halves count: a spec that is done but not accepted keeps its dependents waiting.
 */
export const countsAsDone = (spec: Pick<PlanSpec, 'status' | 'assuranceStatus'>): boolean =>
  spec.status === 'done' && isAcceptedProjectCompletion(spec.assuranceStatus);

export function indexGraph({ nodes, edges }: Graph): GraphIndex {
  const prerequisites = new Map<string, string[]>();
  const dependents = new Map<string, string[]>();
  const add = (to: Map<string, string[]>, key: string, id: string) => {
    const known = to.get(key);
    if (known) known.push(id);
    else to.set(key, [id]);
  };
  for (const { fromSpecId, toSpecId } of edges) {
    add(prerequisites, toSpecId, fromSpecId);
    add(dependents, fromSpecId, toSpecId);
  }
  const distances = new Map<string, number>();
  const onWay = new Set<string>();
  // Goes depth first along the dependents and remembers each result. With edges a to b and b to c,
  // c gets 0, b gets 1 and a gets 2.
  const distance = (id: string): number => {
    const known = distances.get(id);
    if (known !== undefined) return known;
    // A circle goes nowhere.
    if (onWay.has(id)) return 0;
    onWay.add(id);
    // The leading 0 is the answer for a spec that nothing waits for; Math.max of no values would
    // be -Infinity.
    const longest = Math.max(0, ...(dependents.get(id) ?? []).map((next) => distance(next) + 1));
    onWay.delete(id);
    distances.set(id, longest);
    return longest;
  };
  for (const { specId } of nodes) distance(specId);
  return {
    prerequisites,
    distances,
    ownPaths: new Map(
      nodes.map(({ specId, expectedPaths }) => [
        specId,
        new Set(expectedPaths.filter((path) => !path.includes('*'))),
      ]),
    ),
  };
}

/** Chooses the specs whose builds may begin now, the most urgent first. */
export function planProjectSchedulerBatch<Item extends PlanItem>({
  graph,
  specs,
  items,
  limits,
  index = indexGraph(graph),
  now = new Date(),
  running = items.filter(({ status }) => status === 'running' || status === 'admitted'),
}: {
  readonly graph: Graph;
  readonly specs: readonly PlanSpec[];
  readonly items: readonly Item[];
  readonly limits: ProjectSchedulerLimits;
  readonly index?: GraphIndex;
  readonly now?: Date;
  readonly running?: readonly Item[];
}): Item[] {
  // Every active item counts against these three limits alike, so only the smallest of them
  // matters.
  const atOnce = Math.min(limits.global, limits.workspace, limits.repository);
  const specOf = new Map(specs.map((spec) => [spec.id, spec]));
  // A prerequisite that is not among `specs` counts as not done, so what depends on it does not
  // get ready.
  const isDone = (id: string) => {
    const spec = specOf.get(id);
    return spec !== undefined && countsAsDone(spec);
  };
  const isReady = ({ specId, status, availableAt }: Item) => {
    const spec = specOf.get(specId);
    return (
      spec?.kind === 'spec' &&
      spec.status !== 'done' &&
      (status === 'queued' || status === 'backpressured') &&
      (!availableAt || new Date(availableAt) <= now) &&
      (index.prerequisites.get(specId) ?? []).every(isDone)
    );
  };
  // Distance 2, one wait cycle and sequence 3 give 2000 + 100 - 3 = 2097, which beats distance 1
  // with five cycles and sequence 0, at 1500. Ten cycles weigh as much as one step of distance.
  // When only one may run, all are equal here and the sequence decides.
  const urgency = ({ specId, waitCycles, sequence }: Item) =>
    atOnce > 1 ? (index.distances.get(specId) ?? 0) * 1000 + waitCycles * 100 - sequence : 0;
  const candidates = items
    .filter(isReady)
    .sort(
      (one, other) =>
        urgency(other) - urgency(one) ||
        one.sequence - other.sequence ||
        (one.specId < other.specId ? -1 : 1),
    );

  const chosen: Item[] = [];
  for (const item of candidates) {
    // What this batch has chosen counts as active at once, so two items of one batch cannot pass a
    // limit or claim the same file together.
    const active = [...running, ...chosen];
    if (active.length >= atOnce) break;
    const ofProvider = active.filter(({ providerId }) => providerId === item.providerId);
    // Counted within the provider: the same model name at another provider uses up nothing here.
    const ofModel = ofProvider.filter(({ model }) => model === item.model);
    const isHeld =
      ofProvider.length >= limits.provider ||
      ofModel.length >= limits.model ||
      active.some(({ specId }) => mayShareFiles(index, specId, item.specId));
    // A held item is passed over and does not end the loop, so a less urgent one may take the
    // place.
    if (!isHeld) chosen.push(item);
  }
  return chosen;
}

/** Specs that do not say what they write may write anything. */
function mayShareFiles({ ownPaths }: GraphIndex, one: string, other: string): boolean {
  const [paths, others] = [ownPaths.get(one), ownPaths.get(other)];
  return !paths?.size || !others?.size || !paths.isDisjointFrom(others);
}

const ONE_AT_A_TIME = { global: 1, provider: 1, model: 1, workspace: 1, repository: 1 } as const;

/**
 * The order in which specs are built one after the other: those that are built, then each as soon as
 * all that it needs is. What never gets ready comes last.
 */
export function orderProjectSpecsForExecution<Spec extends PlanSpec>(
  graph: Graph,
  specs: readonly Spec[],
  providerId: string | null,
  model: string | null,
): Spec[] {
  const index = indexGraph(graph);
  const states = new Map<string, PlanSpec>(specs.map((spec) => [spec.id, spec]));
  // A built spec that is not accepted stands here too, but it does not release its dependents in
  // the loop below; those end up in the last part.
  const ordered = specs.filter(({ status }) => status === 'done');
  let waiting = specs.filter(({ status }) => status !== 'done');
  while (waiting.length > 0) {
    const [next] = planProjectSchedulerBatch({
      graph,
      index,
      specs: [...states.values()],
      items: waiting.map(({ id, specOrder }) => ({
        specId: id,
        status: 'queued',
        sequence: specOrder,
        waitCycles: 0,
        providerId,
        model,
        availableAt: null,
      })),
      limits: ONE_AT_A_TIME,
    });
    const spec = waiting.find(({ id }) => id === next?.specId);
    // Nothing is ready any more, for instance because the rest form a circle. They are appended by
    // their specOrder.
    if (!spec) break;
    ordered.push(spec);
    waiting = waiting.filter((each) => each !== spec);
    // Puts a changed copy in the map, so the next round finds this prerequisite met while the
    // caller's spec stays as it was.
    states.set(spec.id, { ...spec, status: 'done', assuranceStatus: 'verified' });
  }
  return [...ordered, ...waiting.sort((one, other) => one.specOrder - other.specOrder)];
}
