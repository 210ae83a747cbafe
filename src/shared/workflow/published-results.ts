import type { WorkflowStep } from '#shared/workflow/definition';
import { dependencyGraph } from '#shared/workflow/dependency-graph';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

/** Who publishes which result, and who can read it. */

export interface PublishedResults {
  /** The step's own result keys. */
  readonly own: readonly string[];
  /** The keys that every lane of the step publishes, so that later steps can count on them. */
  readonly common: readonly string[];
}

/** What each step publishes, nested steps included. */
export function publishedResults(
  steps: readonly WorkflowStep[],
): (step: WorkflowStep) => PublishedResults {
  const results = new Map<WorkflowStep, PublishedResults>();

  function collect(step: WorkflowStep): readonly string[] {
    step.loopBody?.forEach(collect);
    const lanes = (step.branches ?? []).map((lane) => new Set(lane.steps.flatMap(collect)));
    const [first = [], ...others] = lanes;
    const common = [...first].filter((key) => others.every((lane) => lane.has(key)));
    const own = stepResultKeys(step);
    results.set(step, { own, common });
    return [...own, ...common];
  }

  steps.forEach(collect);
  return (step) => results.get(step) ?? { own: [], common: [] };
}

/** No key is longer: at most 80 characters and a suffix. */
const LONGEST_KEY = 100;

/** The keys that can answer a reference: the reference itself, or a result whose fields it reads. */
export function answeringKeys(reference: string): string[] {
  const keys = [reference];
  for (let end = reference.indexOf('.'); end > 0; end = reference.indexOf('.', end + 1)) {
    if (end > LONGEST_KEY) break;
    keys.push(reference.slice(0, end));
  }
  return keys;
}

/** Loops publish their current item under keys that begin so. */
export const LOOP_KEY_PREFIX = '__each_';

/** The results that a step can read. What a lane adds is forgotten when the lane ends. */
export class AvailableResults {
  readonly #producers = new Map<string, string>();
  readonly #added: string[] = [];

  /** `elsewhere` answers for results that were not added here. */
  constructor(readonly elsewhere: (reference: string) => boolean = () => false) {}

  /** The name of the step that published a key first. */
  producerOf(key: string): string | undefined {
    return this.#producers.get(key);
  }

  add(key: string, producer: string): void {
    if (this.#producers.has(key)) return;
    this.#producers.set(key, producer);
    this.#added.push(key);
  }

  resolves(reference: string): boolean {
    return (
      reference.startsWith(LOOP_KEY_PREFIX) ||
      answeringKeys(reference).some((key) => this.#producers.has(key)) ||
      this.elsewhere(reference)
    );
  }

  *within(walk: Iterable<string>): Generator<string> {
    const before = this.#added.length;
    yield* walk;
    for (const key of this.#added.splice(before)) this.#producers.delete(key);
  }
}

/** Who produces the results of a workflow whose steps run as their dependencies allow. */
export function topLevelProducers(
  steps: readonly WorkflowStep[],
  published: (step: WorkflowStep) => PublishedResults,
) {
  const { waitsForAnyOf } = dependencyGraph(steps);
  const publications = steps
    .flatMap((step) => {
      const { own, common } = published(step);
      return [...own, ...common].map((key) => ({ key, step }));
    })
    .map((publication, rank) => ({ ...publication, rank }));
  const byKey = Map.groupBy(publications, (publication) => publication.key);
  const waitsForKey = new Map(
    Array.from(byKey, ([key, all]) => [key, waitsForAnyOf(all.map(({ step }) => step))]),
  );

  return {
    /** The first step that publishes the very key, or else a result whose fields are read. */
    producerOf(reference: string): WorkflowStep | undefined {
      const [exact, ...results] = answeringKeys(reference).map((key) => byKey.get(key)?.[0]);
      const [first] = results
        .filter((publication) => publication !== undefined)
        .sort((a, b) => a.rank - b.rank);
      return (exact ?? first)?.step;
    },

    /** Whether any step that this one waits for publishes what the reference reads. */
    isPublishedBefore(step: WorkflowStep, reference: string): boolean {
      return answeringKeys(reference).some((key) => waitsForKey.get(key)?.(step));
    },
  };
}
