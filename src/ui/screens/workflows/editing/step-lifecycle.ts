import { STEP_TYPES, type StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';
import type { StepPreset } from '#shared/steps/step-editor';
import type { WorkflowBranch, WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { allSteps } from '#shared/workflow/step-tree';

import { agentIdOf, modelOf } from '../agents/agent-choice';
import { AI_AGENT_STEP_TYPES, stepMeta } from '../step-catalog/step-catalog';
import { freeName } from './free-name';
import { ensureUniqueOutputContracts, nameResults } from './result-keys';
import { blankStep, initialInputsForType } from './step-inputs';
import { findStepList, renumber, type StepListAddress } from './step-lists';
import { findList, findStep } from './workflow-editing';

/**
 * Making steps and reshaping them. Everything here writes into the draft that an edit hands out:
 * `editing.edit((workflow) => addStep(workflow, …))`. What is refused changes nothing.
 */

/** Whether the steps of a type carry lanes. */
export const isControlType = (type: StepType): boolean => STEPS[type].hasLanes === true;

/** Answers the id of the new step, or nothing when the list is gone. */
export function addStep(
  workflow: WorkflowDefinition,
  type: StepType,
  position: number,
  address: StepListAddress,
): string | undefined {
  const list = findStepList(workflow, address) ?? newLoopBody(workflow, address);
  if (!list) return undefined;
  const step = blankStep(type);
  step.name = uniqueName(workflow, step.name);
  shape(step);
  if (type === 'LOOP_STEPS') step.loopBody = [];
  applyToNew(workflow, step, stepMeta(type).presets?.[0]);
  step.description = stepMeta(type).presets?.[0]?.descriptionTemplate ?? '';
  insert(workflow, list, position, step);
  return step.id;
}

function defaultBranches(type: StepType): WorkflowBranch[] {
  const [first, second] =
    type === 'SWITCH'
      ? ['Case 1', 'Default']
      : type === 'ERROR_HANDLER'
        ? ['Try', 'On Error']
        : ['True', 'Else'];
  const when: WorkflowBranch = { id: crypto.randomUUID(), label: first, kind: 'when', steps: [] };
  if (type !== 'ERROR_HANDLER') when.condition = { match: 'all', rules: [] };
  return [when, { id: crypto.randomUUID(), label: second, kind: 'else', steps: [] }];
}

/** The step keeps its place, its run settings and, from one AI type to another, its agent. */
export function setStepType(workflow: WorkflowDefinition, stepId: string, type: StepType): void {
  const step = findStep(workflow.steps, stepId);
  if (!step || step.type === type) return;
  const before = presetOf(step);
  const preset = stepMeta(type).presets?.[0];
  const keepsAgent = AI_AGENT_STEP_TYPES.has(step.type) && AI_AGENT_STEP_TYPES.has(type);
  const [agent, model] = keepsAgent ? [agentIdOf(step), modelOf(step)] : ['', ''];
  const hasUsualRetries = step.retryCount === blankStep(step.type).retryCount;

  step.type = type;
  if (hasUsualRetries) takeUsualRetries(step);
  shape(step);
  applyToNew(workflow, step, preset);
  if (agent) step.metadata['providerId'] = agent;
  if (model) step.metadata['model'] = model;
  describe(step, before, preset);
  if (!step.name.trim() || isCatalogLabel(step.name)) {
    step.name = uniqueName(workflow, stepMeta(type).label, stepId);
  }
  ensureUniqueOutputContracts(workflow);
}

/** Starts a step over from a preset of its type. The names of its results stay: others read them. */
export function applyPreset(workflow: WorkflowDefinition, stepId: string, presetId: string): void {
  const step = findStep(workflow.steps, stepId);
  const preset = stepMeta(step?.type ?? 'LOG_OUTPUT').presets?.find(({ id }) => id === presetId);
  if (!step || !preset) return;
  const before = presetOf(step);
  const named = ['outputKey', 'responseKey', 'key'].filter((key) => step.inputs[key]);
  const kept = Object.fromEntries(named.map((key) => [key, step.inputs[key]]));
  Object.assign(step.inputs, initialInputsForType(step.type, preset), kept);
  step.metadata['presetId'] = preset.id;
  describe(step, before, preset);
  ensureUniqueOutputContracts(workflow);
}

/** Puts a copy beside the step, with everything inside it. Answers the id of the copy. */
export function duplicateStep(workflow: WorkflowDefinition, stepId: string): string | undefined {
  const list = findList(workflow.steps, stepId);
  const index = list?.findIndex((step) => step.id === stepId) ?? -1;
  const source = list?.[index];
  if (!list || !source) return undefined;
  const copy = copyForDuplicate(workflow, source, list === workflow.steps);
  insert(workflow, list, index + 1, copy);
  return copy.id;
}

export function deleteStep(workflow: WorkflowDefinition, stepId: string): void {
  const list = findList(workflow.steps, stepId);
  if (!list) return;
  list.splice(
    list.findIndex((step) => step.id === stepId),
    1,
  );
  renumber(list);
  const remaining = allSteps(workflow.steps);
  const ids = new Set(remaining.map((step) => step.id));
  for (const step of remaining) {
    if (step.dependsOn?.some((id) => !ids.has(id))) {
      keepDependencies(step, (id) => ids.has(id));
    }
  }
}

/** Whether a step may stand before the one that is now at `index` of the list that holds both. */
export function canPlaceStepAt(
  workflow: WorkflowDefinition,
  stepId: string,
  address: StepListAddress,
  index: number,
): boolean {
  const list = findStepList(workflow, address);
  const from = list?.findIndex((step) => step.id === stepId) ?? -1;
  if (!list || from < 0) return false;
  if (address.of !== 'workflow') return true;
  const order = list.map((step) => step.id);
  order.splice(from, 1);
  order.splice(landing(from, index), 0, stepId);
  const positions = new Map(order.map((id, position) => [id, position]));
  return list.every(({ id, dependsOn = [] }) =>
    dependsOn.every((needed) => (positions.get(needed) ?? -1) < (positions.get(id) ?? 0)),
  );
}

/** Answers whether it was allowed. */
export function moveStep(
  workflow: WorkflowDefinition,
  stepId: string,
  address: StepListAddress,
  index: number,
): boolean {
  const list = findStepList(workflow, address);
  if (!list || !canPlaceStepAt(workflow, stepId, address, index)) return false;
  const from = list.findIndex((step) => step.id === stepId);
  list.splice(landing(from, index), 0, ...list.splice(from, 1));
  renumber(list);
  return true;
}

/** What the user should know before changing, moving or deleting a step. */
export function stepImpactWarnings(workflow: WorkflowDefinition, step: WorkflowStep): string[] {
  const steps = allSteps(workflow.steps);
  const downstream = steps.filter((other) => other.dependsOn?.includes(step.id));
  const upstream = steps.filter((other) => step.dependsOn?.includes(other.id));
  const names = (list: readonly WorkflowStep[]) => list.map(({ name }) => name).join(', ');
  const warnings: string[] = [];
  if (downstream.length > 0) {
    const noun = downstream.length > 1 ? 'steps' : 'step';
    warnings.push(
      `Changing, disabling, moving, or deleting this step affects downstream ${noun}: ${names(downstream)}.`,
    );
  }
  if (upstream.length > 0) {
    const noun = upstream.length > 1 ? 'steps ' : '';
    warnings.push(
      `Moving this step before its dependency ${noun}${names(upstream)} will be blocked.`,
    );
  }
  return warnings;
}

function uniqueName(workflow: WorkflowDefinition, label: string, exceptStepId?: string): string {
  const others = allSteps(workflow.steps).filter((step) => step.id !== exceptStepId);
  const names = new Set(others.map((step) => step.name));
  return freeName(label, (name) => names.has(name), ' ');
}

function newLoopBody(
  workflow: WorkflowDefinition,
  address: StepListAddress,
): WorkflowStep[] | undefined {
  const loop = address.of === 'loop' ? findStep(workflow.steps, address.stepId) : undefined;
  return loop && (loop.loopBody = []);
}

function insert(
  workflow: WorkflowDefinition,
  list: WorkflowStep[],
  position: number,
  step: WorkflowStep,
): void {
  list.splice(position, 0, step);
  renumber(list);
  ensureUniqueOutputContracts(workflow);
}

/** Gives a step the lanes of its type, and takes those of another type away. */
function shape(step: WorkflowStep): void {
  if (isControlType(step.type)) step.branches = defaultBranches(step.type);
  else delete step.branches;
}

function applyToNew(
  workflow: WorkflowDefinition,
  step: WorkflowStep,
  preset: StepPreset | undefined,
): void {
  step.inputs = initialInputsForType(step.type, preset);
  step.outputs = structuredClone(preset?.outputs ?? {});
  step.metadata = preset ? { presetId: preset.id } : {};
  nameResults(workflow, step);
}

/** What can be tried again without harm differs from type to type. */
function takeUsualRetries(step: WorkflowStep): void {
  const { retryCount } = blankStep(step.type);
  if (retryCount === undefined) delete step.retryCount;
  else step.retryCount = retryCount;
}

function presetOf({ type, metadata }: WorkflowStep): StepPreset | undefined {
  return stepMeta(type).presets?.find((preset) => preset.id === metadata['presetId']);
}

/** Replaces only a description that nobody wrote. */
function describe(
  step: WorkflowStep,
  before: StepPreset | undefined,
  preset: StepPreset | undefined,
): void {
  const isUnwritten = !step.description || step.description === before?.descriptionTemplate;
  if (isUnwritten) step.description = preset?.descriptionTemplate ?? '';
}

function isCatalogLabel(name: string): boolean {
  return STEP_TYPES.some((type) => stepMeta(type).label === name);
}

/** The index that a step gets that is first taken out of the same list. */
const landing = (from: number, index: number): number => (from < index ? index - 1 : index);

function keepDependencies(step: WorkflowStep, isKept: (id: string) => boolean): void {
  const kept = (step.dependsOn ?? []).filter(isKept);
  if (kept.length > 0) step.dependsOn = kept;
  else delete step.dependsOn;
}

/** It runs beside its source: it waits for the same steps, and no step waits for it. */
function copyForDuplicate(
  workflow: WorkflowDefinition,
  source: WorkflowStep,
  isTopLevel: boolean,
): WorkflowStep {
  const copy: WorkflowStep = JSON.parse(JSON.stringify(source));
  const names = new Set(allSteps(workflow.steps).map((step) => step.name));
  for (const step of allSteps([copy])) {
    step.id = crypto.randomUUID();
    step.name = freeName(`${step.name} copy`, (name) => names.has(name), ' ');
    names.add(step.name);
    for (const lane of step.branches ?? []) lane.id = crypto.randomUUID();
    if (step !== copy || !isTopLevel) delete step.dependsOn;
  }
  const topLevel = new Set(workflow.steps.map((step) => step.id));
  if (copy.dependsOn) {
    copy.dependsOn = [...new Set(copy.dependsOn)];
    keepDependencies(copy, (id) => topLevel.has(id) && id !== source.id);
  }
  return copy;
}
