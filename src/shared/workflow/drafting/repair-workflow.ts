/*
 * Mends a workflow that a model wrote and reports each change as a sentence. The repairs are
 * generators that change the copied workflow in place while their sentences are collected, so one
 * that nobody reads to its end does not finish its work. They build on each other: numbering gives
 * missing ids, dependencies are checked against these ids, and references are mended with aliases
 * found by comparing the steps with the previous workflow.
 */
import { EXECUTION_MODES, WORKFLOW_SCHEMA_VERSION } from '#shared/engine-defaults';
import type { WorkflowStep } from '#shared/workflow/definition';
import { settleNewSteps } from '#shared/workflow/drafting/settle-new-steps';
import type { WorkflowDraft } from '#shared/workflow/drafting/workflow-draft';
import { isRecord } from '#shared/workflow/json-value';
import {
  answeringKeys,
  LOOP_KEY_PREFIX,
  publishedResults,
} from '#shared/workflow/published-results';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { runsByDependencies } from '#shared/workflow/structure-rules';

type Steps = Pick<WorkflowDraft, 'steps'>;

export interface WorkflowRepair {
  readonly repaired: WorkflowDraft;
  /** What was changed, a sentence for each change. */
  readonly repairsApplied: readonly string[];
}

/**
 * Mends what models often get wrong and what has only one right answer, in a copy. `previous` is the
 * workflow that the model changed: its results tell what a reference to a lost one was meant for.
 */
export function repairWorkflowDeterministically(
  candidate: WorkflowDraft,
  previous?: Steps,
): WorkflowRepair {
  // The copy keeps the candidate of the caller unchanged. Passing through JSON also drops fields
  // that are undefined, so an undefined id arrives as a missing one.
  const repaired: WorkflowDraft = JSON.parse(JSON.stringify(candidate));
  // The spreads run from top to bottom, each to its end before the next begins. buildOutputAliases
  // therefore sees the final ids, and dependencies are not compared with steps that still lack
  // one.
  const repairsApplied = [
    ...repairSettings(repaired),
    ...repairNumbering(repaired),
    ...repairDependencies(repaired, previous),
    ...repairReferences(repaired, buildOutputAliases(repaired, previous)),
    ...settleNewSteps(repaired.steps, previous?.steps ?? []),
  ];
  return { repaired, repairsApplied };
}

function* repairSettings(workflow: WorkflowDraft): Generator<string> {
  const version: string = workflow.schemaVersion;
  if (version !== WORKFLOW_SCHEMA_VERSION) {
    workflow.schemaVersion = WORKFLOW_SCHEMA_VERSION;
    yield `Normalized schemaVersion to "${WORKFLOW_SCHEMA_VERSION}"`;
  }
  const written: unknown = workflow.executionMode;
  // 'Parallel' is found as PARALLEL. A mode that matches none even in capitals is left as it is,
  // without a sentence.
  const mode =
    typeof written === 'string' && EXECUTION_MODES.find((known) => known === written.toUpperCase());
  if (mode && mode !== written) {
    workflow.executionMode = mode;
    yield `Normalized executionMode to "${mode}"`;
  }
}

function* repairNumbering({ steps }: Steps): Generator<string> {
  // The place in the list decides, not the written order: orders 1 and 3 become 1 and 2.
  for (const [index, step] of steps.entries()) {
    const order = index + 1;
    if (step.order !== order) {
      // The sentence comes first because it needs the old order.
      yield `Reordered step "${step.name}" from ${step.order} to ${order}`;
      step.order = order;
    }
    if (typeof step.id !== 'string' || !step.id) {
      // Six characters in base 36; short random fractions are filled up with zeros.
      step.id = `step_${order}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;
      yield `Assigned stable ID "${step.id}" to step "${step.name}"`;
    }
  }
}

/** In a workflow that was changed, a lost dependency may be the wait for a person: that is a fault. */
function* repairDependencies({ steps }: Steps, previous?: Steps): Generator<string> {
  const ids = new Set(steps.map((step) => step.id));
  for (const step of steps) {
    if (!Array.isArray(step.dependsOn)) continue;
    // A step never waits for itself. Unknown ids go only without a previous workflow: for step
    // "b", ['b', 'gone'] becomes [] without one and ['gone'] with one.
    const valid = step.dependsOn.filter((id) => id !== step.id && (previous || ids.has(id)));
    if (valid.length === step.dependsOn.length) continue;
    step.dependsOn = valid;
    yield `Removed invalid dependsOn references from step "${step.name}"`;
  }
}

/** From the result keys that no step publishes any more to those that took their place. */
export function buildOutputAliases(
  { steps }: Steps,
  previous?: Steps,
): ReadonlyMap<string, string> {
  const aliases = new Map<string, string>();
  const byId = new Map(steps.map((step) => [step.id, step]));
  const byName = new Map(steps.map((step) => [nameKey(step), step]));
  // A key that any step still publishes needs no alias, even if another step publishes it now.
  const current = new Set(steps.flatMap(stepResultKeys));
  for (const before of previous?.steps ?? []) {
    // The id counts before the name, so a step that was only renamed is still found.
    const step = byId.get(before.id) ?? byName.get(nameKey(before));
    const keys = step ? stepResultKeys(step) : [];
    for (const [position, key] of stepResultKeys(before).entries()) {
      // Keys are paired by position. If the step publishes fewer than before, the surplus ones
      // lead to its first key.
      const successor = keys[position] ?? keys[0];
      if (successor && !current.has(key)) aliases.set(key, successor);
    }
  }
  return aliases;
}

/** By which a step is known again when its id has changed. */
export const nameKey = ({ name }: Pick<WorkflowStep, 'name'>): string => name.trim().toLowerCase();

function* repairReferences(
  workflow: WorkflowDraft,
  aliases: ReadonlyMap<string, string>,
): Generator<string> {
  const { steps } = workflow;
  // The results are looked up before any inputs change, and `available` then grows step by step,
  // so that in a run by order a reference is measured only against what came earlier.
  const published = publishedResults(steps);
  const resultsOf = (step: WorkflowStep) => [...published(step).own, ...published(step).common];
  /** Steps that run by their dependencies may read those behind them in the list. */
  const readable = new Set(runsByDependencies(workflow) ? steps.flatMap(resultsOf) : []);
  const available = new Set<string>();
  const canRead = (key: string) => available.has(key) || readable.has(key);

  for (const step of steps) {
    // `mend` is an ordinary callback and cannot yield, so it collects its sentences here until the
    // inputs are done.
    const repairs: string[] = [];
    const mend = (reference: string): string => {
      const keys = answeringKeys(reference);
      if (reference.startsWith(LOOP_KEY_PREFIX)) return reference;
      if (keys.some(canRead)) return reference;
      for (const key of keys) {
        const successor = aliases.get(key);
        if (!successor || !canRead(successor)) continue;
        // With the alias from summary to digest, `summary.text` loses the seven characters of its
        // key and becomes `digest.text`.
        const mended = successor + reference.slice(key.length);
        repairs.push(
          `Rewrote orphaned reference results.${reference} -> results.${mended} in step "${step.name}"`,
        );
        return mended;
      }
      // With exactly one result there is nothing else to mean. The path is dropped too, since it
      // belonged to another result: `summary.text` becomes `aiResult`. With none or several the
      // reference stays for validation to judge.
      const [only] = available;
      if (!only || available.size > 1) return reference;
      repairs.push(
        `Adapted orphaned reference results.${reference} -> results.${only} in step "${step.name}"`,
      );
      return only;
    };
    if (isRecord(step.inputs)) step.inputs = mendFields(step.inputs, mend);
    yield* repairs;
    // Added only after mending, so in a run by order a step is not pointed to its own result.
    resultsOf(step).forEach((key) => available.add(key));
  }
}

type Mend = (reference: string) => string;

/** Quoted texts in a tag are no references. */
const IN_TAG = /"[^"]*"|'[^']*'|(?<![\w.])results\.([A-Za-z_][\w.-]*)/g;

function mendReferences(value: unknown, mend: Mend): unknown {
  if (typeof value === 'string') {
    // Most texts read none.
    if (!value.includes('results.')) return value;
    // The outer pattern finds each tag, also across lines, and text outside of tags stays
    // untouched. In the inner one the quoted alternatives come first and swallow quoted texts
    // whole; they capture no reference and are put back as found.
    return value.replace(/\{\{(?:(?!\}\}|\{\{)[^])*\}\}/g, (tag) =>
      tag.replace(IN_TAG, (found, reference?: string) =>
        reference ? `results.${mend(reference)}` : found,
      ),
    );
  }
  if (Array.isArray(value)) return value.map((item) => mendReferences(item, mend));
  return isRecord(value) ? mendFields(value, mend) : value;
}

/**
 * Returns a new record with the same keys. Together with mendReferences it reaches texts at any
 * depth of lists and objects.
 */
function mendFields(fields: Readonly<Record<string, unknown>>, mend: Mend) {
  return Object.fromEntries(
    Object.entries(fields).map(([key, value]) => [key, mendReferences(value, mend)]),
  );
}
