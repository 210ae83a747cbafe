import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { stableJson } from '#shared/workflow/stable-json';

/** What a definition changes compared with another one. */
export interface WorkflowChangeSummary {
  /** The labels of changed settings. */
  readonly metadata: readonly string[];
  readonly addedSteps: readonly string[];
  readonly removedSteps: readonly string[];
  readonly changedSteps: readonly string[];
  readonly movedSteps: readonly string[];
  readonly totalChanges: number;
}

const SETTINGS = [
  ['name', 'Name'],
  ['description', 'Description'],
  ['workflowVersion', 'Version'],
  ['enabled', 'Enabled'],
  ['executionMode', 'Execution mode'],
  ['timeoutMinutes', 'Timeout'],
  ['maxRetries', 'Retry limit'],
  ['continueOnFailure', 'Continue on failure'],
  ['notifications', 'Notifications'],
  ['contract', 'Reusable contract'],
  ['variables', 'Workflow variables'],
] as const satisfies readonly (readonly [keyof WorkflowDefinition, string])[];

/** Steps are the same when they have the same id. `other` gives the names of those it has. */
export function compareWorkflows(
  base: WorkflowDefinition,
  other: WorkflowDefinition,
): WorkflowChangeSummary {
  const before = placedSteps(base);
  const after = placedSteps(other);
  const kept = [...after].flatMap(([id, now]) => {
    const old = before.get(id);
    return old ? [{ old, now }] : [];
  });
  const places = { before: pathsAmong(before, after), after: pathsAmong(after, before) };
  const names = (steps: readonly PlacedStep[]) => steps.map(({ step }) => step.name);

  const lists = {
    metadata: SETTINGS.filter(([field]) => !isSame(base[field], other[field])).map(
      ([, label]) => label,
    ),
    addedSteps: names([...after.values()].filter(({ step }) => !before.has(step.id))),
    removedSteps: names([...before.values()].filter(({ step }) => !after.has(step.id))),
    changedSteps: names(
      kept
        .filter(({ old, now }) => !isSame(ownContent(old.step), ownContent(now.step)))
        .map(({ now }) => now),
    ),
    movedSteps: names(
      kept
        .map(({ now }) => now)
        .filter(({ step }) => places.before.get(step.id) !== places.after.get(step.id)),
    ),
  };
  const totalChanges = Object.values(lists).reduce((total, list) => total + list.length, 0);
  return { ...lists, totalChanges };
}

/** One line for each kind of change. There is always one. */
export function describeWorkflowChanges(changes: WorkflowChangeSummary): readonly string[] {
  const lines = (
    [
      ['Settings changed', changes.metadata],
      ['Steps added', changes.addedSteps],
      ['Steps removed', changes.removedSteps],
      ['Steps changed', changes.changedSteps],
      ['Steps moved', changes.movedSteps],
    ] as const
  )
    .filter(([, names]) => names.length > 0)
    .map(([label, names]) => `${label}: ${names.join(', ')}`);
  return lines.length > 0 ? lines : ['No functional changes from the current editor state.'];
}

interface PlacedStep {
  readonly step: WorkflowStep;
  /** Names the list that holds it: that of the workflow, of a lane or of a loop. */
  readonly list: string;
}

function placedSteps({ steps }: WorkflowDefinition): ReadonlyMap<string, PlacedStep> {
  const placed = new Map<string, PlacedStep>();
  const collect = (list: string, inList: readonly WorkflowStep[]) => {
    for (const step of inList) {
      placed.set(step.id, { step, list });
      for (const lane of step.branches ?? []) collect(`${step.id}/${lane.id}`, lane.steps);
      collect(`${step.id}/loop`, step.loopBody ?? []);
    }
  };
  collect('', steps);
  return placed;
}

/**
 * A step's list, and the step before it there. Only steps that stayed in their list count as such:
 * what comes, goes or leaves for another list moves nothing else.
 */
function pathsAmong(
  steps: ReadonlyMap<string, PlacedStep>,
  others: ReadonlyMap<string, PlacedStep>,
): ReadonlyMap<string, string> {
  const last = new Map<string, string>();
  const paths = new Map<string, string>();
  for (const [id, { list }] of steps) {
    paths.set(id, `${list} after ${last.get(list) ?? ''}`);
    if (others.get(id)?.list === list) last.set(list, id);
  }
  return paths;
}

/** The step without its place, and without the steps in it. */
function ownContent({ order: _order, branches, loopBody: _loopBody, ...own }: WorkflowStep) {
  return { ...own, lanes: branches?.map(({ steps: _steps, ...lane }) => lane) };
}

const isSame = (one: unknown, other: unknown) => stableJson([one]) === stableJson([other]);
