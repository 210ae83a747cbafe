/*
 * Walks the steps of a workflow and yields one message for each result that is published twice or
 * read where it isn't available. Both checks first collect what each step publishes, then carry an
 * AvailableResults along the walk, asking it before they add to it. Lanes run inside `within`,
 * which takes their keys out again, so only what all lanes share reaches the later steps. At the
 * top level of a dependency graph the waiting relation decides instead of the order, but lanes and
 * loop bodies are still walked in sequence.
 */
import type { WorkflowBranch, WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import {
  AvailableResults,
  LOOP_KEY_PREFIX,
  type PublishedResults,
  publishedResults,
  topLevelProducers,
} from '#shared/workflow/published-results';
import { collectStepInputResultRefs, templateReferences } from '#shared/workflow/result-references';
import { SHARED_RESULT_KEYS } from '#shared/workflow/step-result-keys';
import { runsByDependencies } from '#shared/workflow/structure-rules';

/** No two steps publish the same result, and a step reads only what was published before it. */

type Published = (step: WorkflowStep) => PublishedResults;

export function uniqueResultKeys({ steps }: WorkflowDefinition): Generator<string> {
  return duplicateKeys(steps, new AvailableResults(), publishedResults(steps));
}

/** Lanes may publish the same results as each other, and a loop body the same as the steps outside. */
function* duplicateKeys(
  steps: readonly WorkflowStep[],
  taken: AvailableResults,
  published: Published,
): Generator<string> {
  for (const step of steps) {
    const { own, common } = published(step);
    yield* takenKeys(taken, own, step.name, `"${step.name}"`);
    for (const lane of step.branches ?? []) {
      // Each lane starts from the same keys, because those of the lane before it have been removed
      // by then.
      yield* taken.within(duplicateKeys(lane.steps, taken, published));
    }
    // The fresh collection keeps the body's keys from clashing with those outside, while two steps
    // in the same body still clash.
    yield* duplicateKeys(step.loopBody ?? [], new AvailableResults(), published);
    yield* takenKeys(taken, common, step.name, `branch output from "${step.name}"`);
  }
}

function* takenKeys(
  taken: AvailableResults,
  keys: readonly string[],
  producer: string,
  claimant: string,
): Generator<string> {
  for (const key of keys) {
    const first = taken.producerOf(key);
    // Keys in SHARED_RESULT_KEYS may be published by several steps.
    if (first !== undefined && !SHARED_RESULT_KEYS.has(key)) {
      yield `Duplicate workflow output results.${key}: "${first}" and ${claimant}`;
    }
    // Adding a key that is already held changes nothing, so a third publisher is also reported
    // against the first.
    taken.add(key, producer);
  }
}

export function resultReferences(workflow: WorkflowDefinition): Generator<string> {
  const published = publishedResults(workflow.steps);
  return runsByDependencies(workflow)
    ? validateDependencyTemplateRefs(workflow.steps, published)
    : validateTemplateRefs(workflow.steps, new AvailableResults(), published);
}

/** Steps that run one after another read what the steps before them published. */
function* validateTemplateRefs(
  steps: readonly WorkflowStep[],
  available: AvailableResults,
  published: Published,
): Generator<string> {
  const explain = (reference: string) =>
    available.resolves(reference) ? undefined : ' which is not produced by any preceding step.';

  // Sorting a copy leaves the definition untouched, and steps with equal order keep their place in
  // the list.
  for (const step of steps.toSorted((a, b) => a.order - b.order)) {
    const { name, branches = [], loopBody = [] } = step;
    const { own, common } = published(step);
    for (const { input, reference } of collectStepInputResultRefs(step)) {
      if (!available.resolves(reference)) {
        yield `Step "${name}" references {{ results.${reference} }} in input "${input}", but no preceding step produces this output.`;
      }
    }
    // Added only after the step's own inputs were checked, so that it can't read its own result,
    // but before its conditions, lanes and loop body, which can.
    own.forEach((key) => available.add(key, name));
    for (const lane of branches) yield* conditionFaults(step, lane, explain);
    for (const lane of branches) {
      yield* available.within(validateTemplateRefs(lane.steps, available, published));
    }
    common.forEach((key) => available.add(key, name));
    yield* available.within(validateTemplateRefs(loopBody, available, published));
  }
}

/** Steps that run as their dependencies allow read what those dependencies published. */
function* validateDependencyTemplateRefs(
  steps: readonly WorkflowStep[],
  published: Published,
): Generator<string> {
  const { producerOf, isPublishedBefore } = topLevelProducers(steps, published);

  for (const step of steps) {
    const { name, branches = [], loopBody = [] } = step;
    const { own, common } = published(step);
    // Nothing is added yet, so the inputs and conditions below are answered by the dependencies
    // alone.
    const available = new AvailableResults((reference) => isPublishedBefore(step, reference));

    for (const { input, reference } of collectStepInputResultRefs(step)) {
      // For any other step the key goes on to producerOf, since `resolves` would accept it by its
      // prefix alone.
      if (step.type === 'FOREACH' && reference.startsWith(LOOP_KEY_PREFIX)) continue;
      const place = `{{ results.${reference} }} in input "${input}"`;
      const producer = producerOf(reference);
      if (!producer) {
        yield `Step "${name}" references ${place}, but no workflow step produces this output.`;
      } else if (producer === step) {
        yield `Step "${name}" references its own output ${place}.`;
      } else if (!available.resolves(reference)) {
        yield `Step "${name}" references ${place}, but producing step "${producer.name}" is not in its dependsOn chain.`;
      }
    }

    const explain = (reference: string) => {
      const producer = producerOf(reference);
      if (!producer) return ' which is not produced by any step.';
      // A condition is decided before its step has published anything, so the step's own results
      // count as unreadable too.
      return producer === step || !available.resolves(reference)
        ? `, but producing step "${producer.name}" is not in its dependsOn chain.`
        : undefined;
    };
    for (const lane of branches) yield* conditionFaults(step, lane, explain);
    // The lane for errors reads the one that its own step has caught.
    own.forEach((key) => available.add(key, name));
    for (const lane of branches) {
      yield* available.within(validateTemplateRefs(lane.steps, available, published));
    }
    common.forEach((key) => available.add(key, name));
    // No `within` is needed, since this collection is dropped with the step.
    yield* validateTemplateRefs(loopBody, available, published);
  }
}

/** `explain` says why a reference cannot be read, and nothing when it can. */
function* conditionFaults(
  { name }: WorkflowStep,
  { label, kind, condition }: WorkflowBranch,
  explain: (reference: string) => string | undefined,
): Generator<string> {
  const place = `Condition "${name}" (branch "${label || kind}")`;
  for (const { variable, value } of condition?.rules ?? []) {
    for (const reference of templateReferences(value)) {
      const reason = explain(reference);
      if (reason) yield `${place} rule value references {{ results.${reference} }}${reason}`;
    }
    // An element of a list is looked up by the list: "results.rows[0].id" becomes "rows". A
    // variable without the prefix is not checked.
    const [tested = ''] = variable.replace(/^results\./, '').split('[', 1);
    const reason = variable.startsWith('results.') && tested ? explain(tested) : undefined;
    if (reason) yield `${place} tests "${variable}"${reason}`;
  }
}
