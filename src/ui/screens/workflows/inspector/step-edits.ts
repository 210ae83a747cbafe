import { produce } from 'immer';

import type { WorkflowStep } from '#shared/workflow/definition';
import type { WorkflowSummary } from '#shared/records/workflow';
import { plainText } from '#shared/workflow/json-value';
import { parseKnowledgeIds } from '#shared/steps/knowledge/rag-step-config';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { allSteps } from '#shared/workflow/step-tree';

import { ensureUniqueOutputContracts, nameResults } from '../editing/result-keys';
import { type WorkflowEditing, findStep } from '../editing/workflow-editing';
import { isDatabaseType } from './step-kinds';

/** What the fields of the inspector do. All of these write into the draft of a step. */

/**
 * Writes one input, and clears the others that only fitted what was there before. A tool that may
 * write gets one attempt: its answer can get lost after the work is done.
 */
export function setInput(
  step: WorkflowStep,
  key: string,
  value: unknown,
  { example = '{}', writes = false } = {},
): void {
  const { inputs, type } = step;
  if (inputs[key] === value) return;
  inputs[key] = value;
  if (isDatabaseType(type) && key === 'connectionId') inputs['table'] = '';
  if (type !== 'MCP_TOOL') return;
  const isOtherConnector = key === 'connectorId' || key === 'serverId';
  if (!isOtherConnector && key !== 'toolName') return;
  if (isOtherConnector) inputs['toolName'] = '';
  inputs['arguments'] = isOtherConnector ? '{}' : example;
  inputs['confirmDestructive'] = 'false';
  delete inputs['pathParameters'];
  delete inputs['queryParameters'];
  if (writes) step.retryCount = 0;
  if (!isOtherConnector) return;
  delete inputs['headers'];
  delete inputs['authentication'];
}

/** An input as the text that its field shows. Models write objects where people write JSON. */
export function inputText({ inputs }: WorkflowStep, key: string): string {
  const value = inputs[key];
  const isStructured =
    typeof value === 'object' && value !== null && Object.values(value).some(isObject);
  return isStructured || (isObject(value) && !Array.isArray(value))
    ? JSON.stringify(value, null, 2)
    : plainText(value);
}

const isObject = (value: unknown) => typeof value === 'object' && value !== null;

export function toggleKnowledgeId({ inputs }: WorkflowStep, key: string, id: string): void {
  inputs[key] = toggled(parseKnowledgeIds(inputs[key]), id);
}

/** What is new comes last. */
export const toggled = (list: readonly string[], item: string): string[] =>
  list.includes(item) ? list.filter((other) => other !== item) : [...list, item];

/** The step keeps to the version that was chosen, whatever becomes of the other workflow. */
export function setSubWorkflowTarget(step: WorkflowStep, { id, version }: WorkflowSummary): void {
  step.inputs['workflowId'] = id;
  step.inputs['workflowVersion'] = version;
}

/**
 * Once the user has named a result: no two steps get in each other's way. The new name gives way to
 * those that other steps have, since later steps read them by it.
 */
export function settleResults(editing: WorkflowEditing, stepId: string): void {
  const before = editing.workflow();
  if (!before) return;
  const after = produce(before, ensureUniqueOutputContracts);
  if (after === before) return;
  const former = new Map(allSteps(before.steps).map((step) => [step.id, step]));
  const isInTheWay = allSteps(after.steps).some((step) => {
    const old = former.get(step.id);
    return step.id !== stepId && old !== step && old && resultsOf(old) !== resultsOf(step);
  });
  editing.edit((workflow) => {
    const step = isInTheWay && findStep(workflow.steps, stepId);
    if (step) nameResults(workflow, step);
    ensureUniqueOutputContracts(workflow);
  });
}

const resultsOf = (step: WorkflowStep) => stepResultKeys(step).join();
