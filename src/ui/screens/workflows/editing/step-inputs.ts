import type { StepType } from '#shared/step-types';
import { resolveRetrievalMode } from '#shared/steps/knowledge/rag-step-config';
import type { StepPreset } from '#shared/steps/step-editor';
import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';

import { stepMeta } from '../step-catalog/step-catalog';

/** What the inputs of a step hold before anybody has filled them in. */

export function blankStep(type: StepType): WorkflowStep {
  const { label, retryCount = 3 } = stepMeta(type);
  return {
    id: crypto.randomUUID(),
    name: label,
    description: '',
    order: 1,
    enabled: true,
    type,
    ...(retryCount !== null && { retryCount }),
    timeoutSeconds: 300,
    continueOnFailure: false,
    inputs: {},
    outputs: {},
    metadata: {},
  };
}

const ONE_TEMPLATE = {
  id: 'template-1',
  templateId: '',
  template: '',
  format: 'markdown',
  outputKey: '',
  outputPath: '',
};

/** The inputs of a new step. Its results are still to be named. */
export function initialInputsForType(type: StepType, preset?: StepPreset): JsonRecord {
  const own = structuredClone(preset?.inputs ?? stepMeta(type).startInputs ?? {});
  return { ...firstOptions(type), ...(type === 'TEMPLATE_RENDER' ? inTabs(own) : own) };
}

/** Templates stand in tabs. A preset may describe a single one without. */
function inTabs(inputs: JsonRecord): JsonRecord {
  if (Array.isArray(inputs['templates'])) return inputs;
  const given = Object.keys(ONE_TEMPLATE).filter((key) => inputs[key] != null && key !== 'id');
  const tab = Object.fromEntries(given.map((key) => [key, plainText(inputs[key])]));
  return { templates: [{ ...ONE_TEMPLATE, ...tab }] };
}

function firstOptions(type: StepType): Record<string, string> {
  const options: Record<string, string> = {};
  for (const { key, kind, options: [first] = [] } of stepMeta(type).inputs ?? []) {
    if (kind === 'select' && first !== undefined) options[key] = first;
  }
  return options;
}

/** Gives a step the inputs that it lacks. Those that it has stay, but for choices left blank. */
export function completeInputs(step: WorkflowStep): void {
  if (step.type === 'REPOSITORY_CLONE') upgradeRepositories(step);
  if (step.type === 'RAG_GENERATE') {
    // A context alone says where the answer comes from, until somebody chooses.
    step.inputs['retrievalMode'] ||= resolveRetrievalMode(step.inputs);
  }
  for (const [key, first] of Object.entries(firstOptions(step.type))) {
    if (step.inputs[key] === undefined || (first && !plainText(step.inputs[key]).trim())) {
      step.inputs[key] = first;
    }
  }
  const { completesInputs, startInputs = {} } = stepMeta(step.type);
  if (!completesInputs) return;
  for (const [key, value] of Object.entries(startInputs)) {
    if (step.inputs[key] === undefined) step.inputs[key] = structuredClone(value);
  }
}

/** Older steps hold a single address. */
function upgradeRepositories(step: WorkflowStep): void {
  if (step.name === 'Clone Repository') step.name = 'Prepare Repositories';
  const listed = STEPS.REPOSITORY_CLONE.correctInputs?.(step.inputs) ?? {};
  const upgraded: JsonRecord = {
    ...(listed['repositories'] !== undefined && { sourceMode: 'configured', ...listed }),
    repositoryListPath: 'input.params.repositories',
  };
  for (const [key, value] of Object.entries(upgraded)) step.inputs[key] ??= value;
}
