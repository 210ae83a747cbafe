/*
 * Compares two contracts of a called workflow from the viewpoint of one calling step. It first
 * works out which inputs the step fills and which outputs it reads, then sorts the differences
 * into harmless changes and blockers. The same difference can land on either side: removing an
 * input blocks a step that maps it and is a mere change for one that does not.
 */
import type {
  WorkflowContract,
  WorkflowContractField,
  WorkflowStep,
} from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import { objectInput } from '#shared/workflow/step-inputs';

/** Whether a step that calls another workflow can move on to its latest version. */
export interface WorkflowComponentUpgrade {
  readonly stepId: string;
  readonly stepName: string;
  readonly workflowId: string;
  /** The id when the called workflow is gone. */
  readonly workflowName: string;
  readonly pinnedVersion: string;
  /** Empty when the called workflow is gone. */
  readonly latestVersion: string;
  readonly status: 'missing' | 'current' | 'compatible' | 'breaking';
  /** Differences that the step does not mind. */
  readonly changes: readonly string[];
  /** Differences that would break the step. */
  readonly blockers: readonly string[];
}

/** What the step would notice if it called a workflow with the next contract. */
export function compareWorkflowComponentContracts(
  step: WorkflowStep,
  previous: WorkflowContract,
  next: WorkflowContract,
): Pick<WorkflowComponentUpgrade, 'changes' | 'blockers'> {
  // Sets drop repeated messages and keep the order of insertion, so the order of the loops below
  // is the order in the result.
  const changes = new Set<string>();
  const blockers = new Set<string>();
  const inputs = { before: byKey(previous.inputs), after: byKey(next.inputs) };
  const outputs = { before: byKey(previous.outputs), after: byKey(next.outputs) };
  const mapped = new Set(Object.keys(objectInput(step, 'inputMapping') ?? {}));
  // Here the values name the outputs, not the keys: `{ a: 'results.total' }` gives `total`. A bare
  // `total` stays as it is.
  const consumed = new Set(
    Object.values(objectInput(step, 'outputMapping') ?? {}).map((value) =>
      plainText(value).replace(/^results\./, ''),
    ),
  );

  for (const [key, { type, required, defaultValue }] of inputs.after) {
    const before = inputs.before.get(key);
    if (!before) {
      changes.add(`Input "${key}" was added.`);
      // Just `undefined` counts as no default. A default of `null`, `false` or an empty text is
      // enough to let a required input through.
      if (required && defaultValue === undefined && !mapped.has(key)) {
        blockers.add(`Required input "${key}" needs a mapping or default value.`);
      }
    } else if (before.type !== type && mapped.has(key)) {
      blockers.add(`Mapped input "${key}" changed type from ${before.type} to ${type}.`);
    }
  }
  for (const key of mapped) {
    if (!inputs.after.has(key)) blockers.add(`Mapped input "${key}" was removed.`);
  }
  for (const key of consumed) {
    const before = outputs.before.get(key);
    const after = outputs.after.get(key);
    // The type check needs the output on both sides. One that is new in the next contract passes
    // here and is listed as added below.
    if (!after) blockers.add(`Mapped output "${key}" was removed.`);
    else if (before && before.type !== after.type) {
      blockers.add(`Mapped output "${key}" changed type from ${before.type} to ${after.type}.`);
    }
  }
  for (const key of outputs.after.keys()) {
    if (!outputs.before.has(key)) changes.add(`Output "${key}" was added.`);
  }
  for (const key of inputs.before.keys()) {
    // Mapped inputs are left out because the loop over `mapped` has already made them blockers.
    // The outputs below follow the same rule.
    if (!inputs.after.has(key) && !mapped.has(key)) {
      changes.add(`Unused input "${key}" was removed.`);
    }
  }
  for (const key of outputs.before.keys()) {
    if (!outputs.after.has(key) && !consumed.has(key)) {
      changes.add(`Unused output "${key}" was removed.`);
    }
  }
  return { changes: [...changes], blockers: [...blockers] };
}

/**
 * If two fields share a key, the later one replaces the earlier one.
 */
const byKey = (fields: readonly WorkflowContractField[]) =>
  new Map(fields.map((field) => [field.key, field]));
