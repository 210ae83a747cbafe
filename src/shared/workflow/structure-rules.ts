/*
 * Finds faults in how steps refer to and contain each other: ids, dependencies, lanes, cycles and
 * numbering. Each rule is a generator over the whole workflow with only local state, so the rules
 * can run in any order. Some read just the top-level list, others also walk nested steps through
 * `allSteps`, so one mistake can be told twice in different words. The search for cycles, and the
 * test for top-level steps that wait for nested ones, apply only when `runsByDependencies` holds.
 */
import { STEPS } from '#shared/steps/steps';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { dependencyGraph } from '#shared/workflow/dependency-graph';
import { allSteps } from '#shared/workflow/step-tree';

/** How the steps of a workflow may hang together. Each rule gives a message for every fault. */

/** Whether the top-level steps run as their dependencies allow, instead of one after another. */
export function runsByDependencies({
  executionMode,
}: Pick<WorkflowDefinition, 'executionMode'>): boolean {
  return executionMode === 'PARALLEL' || executionMode === 'DAG';
}

export function* topLevelDependencies({
  steps,
  executionMode,
}: WorkflowDefinition): Generator<string> {
  // Of two steps with the same id, the first counts.
  const positions = new Map(steps.map(({ id }, position) => [id, position] as const).reverse());
  for (const [position, { id, name, dependsOn = [] }] of steps.entries()) {
    for (const dependency of dependsOn) {
      const target = positions.get(dependency);
      // Tested first, because a step's own id is found in the map at a position that is not later,
      // so the other branches would let it pass.
      if (dependency === id) {
        yield `Step "${name}" cannot depend on itself.`;
      } else if (target === undefined) {
        yield `Step "${name}" depends on unknown or nested step id "${dependency}". Dependencies are supported only between top-level steps.`;
      } else if (executionMode === 'SEQUENTIAL' && target > position) {
        yield `Step "${name}" depends on later step id "${dependency}". In SEQUENTIAL mode, dependencies must point to earlier steps.`;
      }
    }
  }
}

export function* uniqueStepIds({ steps }: WorkflowDefinition): Generator<string> {
  const seen = new Set<string>();
  for (const { id } of allSteps(steps)) {
    // The first use of an id is fine and each later one is a fault: three steps with the id "a"
    // give two messages.
    if (seen.has(id)) yield `Duplicate step id: ${id}`;
    seen.add(id);
  }
}

export function* controlLanes({ steps }: WorkflowDefinition): Generator<string> {
  for (const { name, type, branches = [] } of allSteps(steps)) {
    if (!STEPS[type].hasLanes) continue;
    const elseLanes = branches.filter((lane) => lane.kind === 'else').length;
    if (elseLanes > 1) {
      yield `Control step "${name}" has ${elseLanes} else branches; only one is allowed.`;
    }
    // Two lanes of which exactly one is "else" leave the other as the Try lane. Two "else" lanes
    // break this rule and the one above.
    if (type === 'ERROR_HANDLER' && (branches.length !== 2 || elseLanes !== 1)) {
      yield `Try / On Error step "${name}" requires exactly one Try lane and one On Error lane.`;
    }
  }
}

/** Tests nested steps too, so a fault at the top level is reported by two rules. */
export function* knownDependencies({ steps }: WorkflowDefinition): Generator<string> {
  const all = allSteps(steps);
  const ids = new Set(all.map((step) => step.id));
  for (const { id, name, dependsOn = [] } of all) {
    for (const dependency of dependsOn) {
      // Nested ids count as known here; `topLevelDependencies` and `nestedDependencies` report
      // those that cannot be used.
      if (!ids.has(dependency)) {
        yield `Step "${name}" depends on unknown step id: ${dependency}`;
      } else if (dependency === id) {
        yield `Step "${name}" cannot depend on itself`;
      }
    }
  }
}

export function* nestedDependencies(workflow: WorkflowDefinition): Generator<string> {
  // Steps are told apart by object, not by id, so a nested step that repeats a top-level id is
  // still seen as nested.
  const topLevel = new Set(workflow.steps);
  const all = allSteps(workflow.steps);
  const nestedIds = new Set(all.filter((step) => !topLevel.has(step)).map((step) => step.id));
  for (const step of all) {
    const { name, dependsOn = [] } = step;
    if (!topLevel.has(step)) {
      if (dependsOn.length > 0) {
        yield `Step "${name}" declares dependsOn inside a branch lane or loop body, but those steps are executed sequentially.`;
      }
    } else if (runsByDependencies(workflow)) {
      for (const dependency of dependsOn.filter((id) => nestedIds.has(id))) {
        yield `Step "${name}" depends on nested step id "${dependency}". PARALLEL/DAG dependencies are supported only between top-level steps.`;
      }
    }
  }
}

export function* dependencyCycles(workflow: WorkflowDefinition): Generator<string> {
  if (!runsByDependencies(workflow)) return;
  const { cycles } = dependencyGraph(workflow.steps);
  const texts = cycles.map((cycle) => cycle.map((step) => step.id).join(' -> '));
  // Cycles that read the same, as repeated ids can cause, are told once.
  for (const cycle of new Set(texts)) yield `Dependency cycle detected: ${cycle}`;
}

const MAX_ORDERS = 50;

/** Gives the same message for every position that is off. */
export function* topLevelNumbering({ steps }: WorkflowDefinition): Generator<string> {
  // Sorting a copy leaves the workflow as it is and makes the listed order irrelevant: orders 2, 1
  // pass.
  const orders = steps.map((step) => step.order).toSorted((a, b) => a - b);
  const shown = orders.length > MAX_ORDERS ? [...orders.slice(0, MAX_ORDERS), '…'] : orders;
  const message = `Top-level step ordering must be sequential starting at 1 (got ${shown.join(', ')})`;
  for (const [index, order] of orders.entries()) {
    // Orders 1, 3, 4 fail at the second and third position, which gives two messages.
    if (order !== index + 1) yield message;
  }
}
