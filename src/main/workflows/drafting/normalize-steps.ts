/*
 * Builds complete workflow steps out of loosely shaped model output, descending into the lanes of
 * conditions and error handlers and into loop bodies. One set of used ids is shared by the whole
 * recursion, so nested steps cannot repeat an id from elsewhere in the tree. Wrong or absent
 * values are replaced by defaults instead of raising errors. Whether dependencies exist and result
 * keys are unique is settled afterwards, by the caller that receives the tree.
 */
import type { StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';
import {
  CONDITION_OPERATORS,
  type ConditionGroup,
  type ConditionOperator,
  type ConditionRule,
  type WorkflowBranch,
  type WorkflowStep,
} from '#shared/workflow/definition';
import { isOneOf, textOf, wholeNumberOf } from '#shared/workflow/drafting/loose-values';
import { normalizeStepType } from '#shared/workflow/drafting/step-type-names';
import { type JsonRecord, recordOf } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import { normaliseStepInputs } from '#shared/workflow/step-input-defaults';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { Id } from '../../core/ids';

/**
 * Anything but an array counts as empty, so a list that the model left out or wrote as text yields
 * no steps, lanes or rules.
 */
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/**
 * Makes complete steps of what a model wrote, in its order. All ids of the tree are different, and
 * those that are known stay as they are.
 */
export function normalizeSteps(
  raw: unknown,
  knownIds: ReadonlySet<string> = new Set(),
): WorkflowStep[] {
  const usedIds = new Set<string>();
  // A known id skips the cleaning, since cleaning could change it and other steps refer to it by
  // its exact spelling.
  const cleanId = (id: unknown): string =>
    typeof id === 'string' && knownIds.has(id) ? id : cleanStepId(id);

  // The order counts from 1 within each list, so the first step of a lane or loop body is 1 again.
  const normalizeList = (steps: unknown): WorkflowStep[] =>
    listOf(steps).map((step, index) => normalizeStep(recordOf(step), index + 1));

  function normalizeStep(given: JsonRecord, order: number): WorkflowStep {
    const writtenType = normalizeStepType(given.type);
    // Read for loops only, because "steps" or "branches" on another type do not mean a body to
    // repeat.
    const loopBody = LOOPS.has(writtenType) ? repeatedSteps(given) : [];
    // This type writes a text for each item. What has steps to repeat is the other loop.
    const type = writtenType === 'FOREACH' && loopBody.length > 0 ? 'LOOP_STEPS' : writtenType;
    // Out of range values are pulled to the nearest limit: 25 becomes 20. An unusable one such as
    // null leaves the field off the step, whereas timeoutSeconds falls back to 300.
    const retryCount = wholeNumberOf(given.retryCount, 0, 20);
    const isCondition = type === 'CONDITION' || type === 'SWITCH';
    // The id is claimed before any nested list is normalized, so a parent gets the id it asked for
    // ahead of its children, and an earlier step ahead of a later one.
    const step: WorkflowStep = {
      id: claimId(cleanId(given.id), usedIds),
      name: textOf(given.name).trim() || (STEPS[type].draftName ?? 'Step'),
      description: textOf(given.description),
      order,
      enabled: given.enabled !== false,
      type,
      ...(retryCount !== undefined && { retryCount }),
      timeoutSeconds: wholeNumberOf(given.timeoutSeconds, 1, 86_400) ?? 300,
      continueOnFailure: given.continueOnFailure === true,
      inputs: isCondition ? {} : normaliseStepInputs(type, recordOf(given.inputs)),
      outputs: { ...recordOf(given.outputs) },
      metadata: recordOf(given.metadata),
    };
    // Writes into step.outputs, which is why the outputs above are a copy of what the model gave.
    seedResultKey(step);
    // Dependencies go through the same cleaning as ids, or they would no longer match:
    // "fetch.data" turns into "fetch-data" on both sides. Where two steps wanted the same id, the
    // reference means the one that claimed it first.
    const dependsOn = new Set(listOf(given.dependsOn).map(cleanId).filter(Boolean));
    if (dependsOn.size > 0) step.dependsOn = [...dependsOn];
    // Lanes and loop bodies are copied for these types only; on a DELAY, for example, written
    // branches disappear.
    if (isCondition) {
      step.branches = withBothKinds(type, listOf(given.branches).map(normalizeBranch(type)));
    } else if (type === 'ERROR_HANDLER') {
      step.branches = listOf(given.branches).map(normalizeBranch(type));
    } else if (type === 'LOOP_STEPS') {
      step.loopBody = normalizeList(loopBody);
    }
    return step;
  }

  // Curried so that the type is fixed before map supplies lane and index. Any kind other than
  // "else" counts as "when", and an else lane loses whatever condition was written for it. An
  // empty label is kept; only one that is not text is replaced.
  const normalizeBranch =
    (type: StepType) =>
    (raw: unknown, index: number): WorkflowBranch => {
      const given = recordOf(raw);
      const isElse = given.kind === 'else';
      return {
        id: Id.workflowBranch(),
        label: typeof given.label === 'string' ? given.label : laneLabel(type, index),
        kind: isElse ? 'else' : 'when',
        ...(!isElse && { condition: normalizeCondition(recordOf(given.condition)) }),
        steps: normalizeList(given.steps),
      };
    };

  return normalizeList(raw);
}

const LOOPS: ReadonlySet<StepType> = new Set(['FOREACH', 'LOOP_STEPS']);

/** What a loop does with each item, wherever the model wrote it. An approval may be among it. */
const repeatedSteps = ({ loopBody, steps, branches }: JsonRecord): readonly unknown[] =>
  [loopBody, steps, listOf(branches).flatMap((lane) => listOf(recordOf(lane).steps))]
    .map(listOf)
    .find((list) => list.length > 0) ?? [];

/** Ids are made of what a result key may hold, but for its dots. */
const cleanStepId = (raw: unknown): string => cleanResultKey(textOf(raw)).replaceAll('.', '-');

/**
 * Returns the wanted id if it is free and records it as used. Empty text gets a generated id.
 */
function claimId(wanted: string, used: Set<string>): string {
  let id = wanted || Id.workflowStep();
  // The suffix is padded to four digits, so 42 gives "fetch-0042". If that is taken too, another
  // suffix is added behind it until the id is free.
  while (used.has(id)) id += `-${String(Math.floor(Math.random() * 10_000)).padStart(4, '0')}`;
  used.add(id);
  return id;
}

const laneLabel = (type: StepType, index: number) =>
  type === 'SWITCH' ? `Case ${index + 1}` : 'True';

/** A condition runs one lane or another, so it needs both, if only to show them empty. */
function withBothKinds(type: StepType, lanes: readonly WorkflowBranch[]): WorkflowBranch[] {
  // The missing "when" goes to the front and the missing "else" to the end, so a CONDITION without
  // branches becomes True, Else, and a SWITCH with two cases gets Default as its third lane.
  const complete = [...lanes];
  if (!lanes.some((lane) => lane.kind === 'when')) {
    complete.unshift({
      id: Id.workflowBranch(),
      label: laneLabel(type, 0),
      kind: 'when',
      condition: { match: 'all', rules: [] },
      steps: [],
    });
  }
  if (!lanes.some((lane) => lane.kind === 'else')) {
    const label = type === 'SWITCH' ? 'Default' : 'Else';
    complete.push({ id: Id.workflowBranch(), label, kind: 'else', steps: [] });
  }
  return complete;
}

/**
 * Absent rules become an empty list and are not invented here. Such a "when" lane would always
 * run, which checkDraft can report during healing if the lane holds steps.
 */
function normalizeCondition({ match, rules }: JsonRecord): ConditionGroup {
  return { match: match === 'any' ? 'any' : 'all', rules: listOf(rules).map(normalizeRule) };
}

/** Models write these too. Taken for another one, they would send a run into the wrong lane. */
const OPERATOR_SIGNS: Readonly<Record<string, ConditionOperator>> = {
  '!=': 'notEquals',
  '>': 'greaterThan',
  '>=': 'greaterThanOrEqual',
  '<': 'lessThan',
  '<=': 'lessThanOrEqual',
};

/**
 * Accepts a variable in template braces and a sign for an operator: "{{ results.score }}", ">="
 * and 80 become results.score, greaterThanOrEqual and "80". An operator that is neither known nor
 * a listed sign, such as "==", ends as equals.
 */
function normalizeRule(raw: unknown): ConditionRule {
  const { variable, operator: written, value } = recordOf(raw);
  const operator = textOf(written).trim();
  return {
    variable: textOf(variable).replace(/^\{\{/, '').replace(/\}\}$/, '').trim(),
    operator: isOneOf(CONDITION_OPERATORS, operator)
      ? operator
      : (OPERATOR_SIGNS[operator] ?? 'equals'),
    value: typeof value === 'number' || typeof value === 'boolean' ? String(value) : textOf(value),
  };
}

/**
 * Fills in a result key where the type names its result and the model gave none that survives
 * cleaning; "!" is cleaned to nothing and is replaced as well.
 */
function seedResultKey(step: WorkflowStep): void {
  if (!STEPS[step.type].namesItsResult || cleanResultKey(step.outputs.resultKey)) return;
  // Inputs and outputs are blanked so that the key comes from the type and not from what this step
  // happens to contain.
  const [usualKey] = stepResultKeys({ ...step, inputs: {}, outputs: {} });
  if (usualKey) step.outputs.resultKey = usualKey;
}
