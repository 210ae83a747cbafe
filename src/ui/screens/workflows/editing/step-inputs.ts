import { STEPS } from '#shared/steps/steps';
import type { StepType } from '#shared/step-types';
import { resolveRetrievalMode } from '#shared/steps/knowledge/rag-step-config';
import type { WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';

import { stepMeta } from '../step-catalog/step-catalog';
import type { StepPreset } from '../step-catalog/step-entry';

/** What the inputs of a step hold before anybody has filled them in. */

export function blankStep(type: StepType): WorkflowStep {
  return {
    id: crypto.randomUUID(),
    name: stepMeta(type).label,
    description: '',
    order: 1,
    enabled: true,
    type,
    // Without a number, a request that only reads is sent again, and any other is not.
    ...(type !== 'HTTP_REQUEST' && { retryCount: type === 'SWARM_ORCHESTRATION' ? 0 : 3 }),
    timeoutSeconds: 300,
    continueOnFailure: false,
    inputs: {},
    outputs: {},
    metadata: {},
  };
}

/** What a new step of a type holds besides the first option of each choice. */
const OWN_INPUTS: Readonly<Partial<Record<StepType, JsonRecord>>> = {
  NOTIFICATION: { channels: ['desktop'] },
  HTTP_REQUEST: {
    sourceMode: 'manual',
    method: 'GET',
    url: '',
    pathParams: [],
    params: [],
    headers: [],
    body: '',
  },
  MCP_TOOL: { serverId: '', toolName: '', arguments: '{}' },
  REPOSITORY_CLONE: {
    sourceMode: 'trigger',
    repositories: [],
    indexAll: false,
    cloneIntoWorkspaceRoot: 'false',
  },
  DATABASE_FETCH: { filters: '[]', limit: '500' },
  DATABASE_INSERT: { values: '{}' },
  DATABASE_UPDATE: { values: '{}', filters: '[]' },
  DATABASE_DELETE: { filters: '[]' },
  DATABASE_SQL: { schemaAction: 'sql', sql: '', parameters: '{}', schemaColumns: '[]' },
  AGENT_ROUTER: { routes: '', source: '{{ input.message }}', fallbackRoute: '' },
  VARIABLE_SET: { value: '' },
  AGENTIC_CODING: defaultsOf('AGENTIC_CODING'),
  GITHUB_PAGES_DEPLOY: defaultsOf('GITHUB_PAGES_DEPLOY'),
  DELAY: { duration: '5' },
};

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
  const own = structuredClone(preset?.inputs ?? OWN_INPUTS[type] ?? {});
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
  if (!COMPLETED.has(step.type)) return;
  for (const [key, value] of Object.entries(OWN_INPUTS[step.type] ?? {})) {
    if (step.inputs[key] === undefined) step.inputs[key] = structuredClone(value);
  }
}

/** Their editors and handlers expect every input to be there. */
const COMPLETED: ReadonlySet<StepType> = new Set([
  'AGENTIC_CODING',
  'HTTP_REQUEST',
  'GITHUB_PAGES_DEPLOY',
  'REPOSITORY_CLONE',
]);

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

function defaultsOf(type: StepType): JsonRecord {
  const { defaultInputs = {} } = STEPS[type];
  return typeof defaultInputs === 'function' ? defaultInputs({}) : defaultInputs;
}
