import { EMPTY_GROUP, flattenConditions } from '#shared/forms/evaluation/conditions';
import type { LogicAction } from '#shared/forms/layout';
import type { AppFormField, FormLayout } from '#shared/records/app';

export interface DependencyCycle {
  readonly id: string;
  readonly severity: 'error';
  readonly category: 'calculation';
  readonly componentId: string;
  readonly message: string;
}

/** A form that is wrong all over has more circles than anybody could read or memory could hold. */
const MOST_CYCLES = 50;

/** These write a value, so their field depends on the conditions of their rule. */
const VALUE_ACTIONS = new Set<LogicAction['type']>([
  'set-value',
  'clear-value',
  'copy-value',
  'calculate',
  'set-default',
]);

/** Each circle in which fields, by calculations and rules, get their values from each other. */
export function dependencyCycles(
  fields: readonly AppFormField[],
  layout: FormLayout | null | undefined,
): DependencyCycle[] {
  const labels = new Map(fields.map(({ id, label }) => [id, label]));
  return cyclesOf(dependencyGraph(layout)).map((cycle) => ({
    id: `calculation-cycle-${cycle.join('>')}`,
    severity: 'error',
    category: 'calculation',
    componentId: cycle[0] ?? '',
    message: `Circular dependency detected: ${cycle.map((id) => labels.get(id) ?? id).join(' → ')}.`,
  }));
}

/** Fields with those that depend on them. */
type Graph = ReadonlyMap<string, ReadonlySet<string>>;

function dependencyGraph(layout: FormLayout | null | undefined): Graph {
  const graph = new Map<string, Set<string>>();
  const connect = (source: string, target: string) => {
    const targets = graph.get(source) ?? new Set();
    graph.set(source, targets.add(target));
  };
  for (const { sourceFieldIds = [], targetFieldId } of layout?.calculations ?? []) {
    for (const source of sourceFieldIds) connect(source, targetFieldId);
  }
  for (const { when, actions = [] } of layout?.rules ?? []) {
    const targets = actions.filter(
      ({ target, type }) => target === 'field' && VALUE_ACTIONS.has(type),
    );
    for (const { fieldId } of flattenConditions(when ?? EMPTY_GROUP)) {
      for (const { targetId } of targets) connect(fieldId, targetId);
    }
  }
  return graph;
}

/** Walks the graph depth first, without recursion: a path can be as long as a form is wrong. */
function cyclesOf(graph: Graph): string[][] {
  const cycles = new Map<string, string[]>();
  const finished = new Set<string>();
  for (const start of graph.keys()) {
    const path = new Set<string>();
    const open: (readonly [id: string, next: Iterator<string>])[] = [];
    const enter = (id: string) => {
      path.add(id);
      open.push([id, (graph.get(id) ?? new Set<string>()).values()]);
    };
    if (!finished.has(start)) enter(start);
    for (let last = open.at(-1); last; last = open.at(-1)) {
      if (cycles.size === MOST_CYCLES) return [...cycles.values()];
      const [id, targets] = last;
      const next = targets.next();
      if (next.done) {
        open.pop();
        path.delete(id);
        finished.add(id);
      } else if (path.has(next.value)) {
        const ids = [...path];
        const cycle = [...ids.slice(ids.indexOf(next.value)), next.value];
        cycles.set(cycle.join('>'), cycle);
      } else if (!finished.has(next.value)) enter(next.value);
    }
  }
  return [...cycles.values()];
}
