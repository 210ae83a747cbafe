import type { StepType } from '#shared/step-types';
import { DATABASE_CONNECTOR_PREFIX } from '#shared/steps/database-connector';
import { renderTemplateOutputKeys } from '#shared/steps/template-render-config';
import type { WorkflowStep } from '#shared/workflow/definition';
import { isRecord, plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import { objectInput } from '#shared/workflow/step-inputs';

/** Under which keys a step publishes its results, known without running it. */

/** Keys that several steps of one workflow add to. */
export const ACCUMULATOR_RESULT_KEYS: ReadonlySet<string> = new Set(['totalEdits']);

/** The keys of a step, its primary key first. */
export function stepResultKeys(step: WorkflowStep): string[] {
  return RESULT_KEYS[step.type](step);
}

/** Whether a connector step runs an operation that gives rows of a database. */
export function isDatabaseConnectorStep(step: WorkflowStep): boolean {
  const tool = plainText(step.inputs.toolName);
  return (
    plainText(step.inputs.connectorId).startsWith(DATABASE_CONNECTOR_PREFIX) &&
    tool !== '' &&
    tool !== 'describe-schema'
  );
}

type KeyRule = (step: WorkflowStep) => string[];

/** The configured key, or else the default, followed by the same key with each suffix. */
function keyed(
  configured: (step: WorkflowStep) => unknown,
  fallback: string,
  ...suffixes: readonly string[]
): KeyRule {
  return (step) => {
    const key = cleanResultKey(configured(step)) || fallback;
    return ['', ...suffixes].map((suffix) => key + suffix);
  };
}

const output = (fallback: string) => keyed((step) => step.outputs.resultKey, fallback);

const input = (fallback: string, ...suffixes: readonly string[]) =>
  keyed((step) => step.inputs.outputKey, fallback, ...suffixes);

/** Keys that stay the same whatever is configured. */
const and =
  (rule: KeyRule, ...keys: readonly string[]): KeyRule =>
  (step) => [...rule(step), ...keys];

const nothing: KeyRule = () => [];

const DATABASE_SUFFIXES = ['Rows', 'First', 'Columns', 'Count', 'Affected'];

const RESULT_KEYS: Readonly<Record<StepType, KeyRule>> = {
  AI_PROMPT_ANALYSIS: output('analysis'),
  PDF_ANALYSIS: output('pdfText'),
  IMPLEMENTATION_PLAN: output('implementationPlan'),
  TASK_GENERATION: output('generatedTaskCount'),
  TASK_QUEUE_LOAD: output('queuedTasks'),
  TASK_EXECUTION: output('totalEdits'),
  AGENTIC_CODING: and(output('agenticSummary'), 'totalEdits'),
  DOCUMENT_EXPORT: output('exportedDocument'),
  EMAIL_SEND: output('emailSent'),
  CHANNEL_REPLY: output('replied'),
  BUILD_VERIFICATION: and(
    output('buildOk'),
    'buildEnvironmental',
    'buildSandboxMode',
    'buildSandboxImage',
  ),
  SECURITY_SCAN: output('securityFindings'),
  GIT_PULL: output('gitPull'),
  GIT_BRANCH: output('gitBranch'),
  GIT_PUSH: output('gitPush'),
  GIT_PULL_REQUEST: output('pullRequest'),
  GITHUB_PAGES_DEPLOY: output('githubPages'),
  HUMAN_APPROVAL: keyed(
    ({ outputs }) => outputs.resultKey ?? outputs.outputKey,
    'approved',
    'Reason',
    'Note',
  ),
  AGENT_ROUTER: input('route'),
  SWARM_ORCHESTRATION: input('swarm', 'Summary', 'Agents'),
  AI_TRANSFORM: input('aiResult'),
  KNOWLEDGE_INGEST: input('knowledgeIngest', 'Ids', 'Success'),
  KNOWLEDGE_QUERY: input('knowledge', 'Context'),
  RAG_GENERATE: input('ragAnswer', 'Sources', 'Grounded', 'ChunkIds', 'Scopes', 'Count'),
  DOCUMENT_CLASSIFY: input('documentClass', 'Category'),
  STRUCTURED_EXTRACT: input('extractedData'),
  DATA_VALIDATE: input('validation', 'Valid'),
  TABLE_TRANSFORM: input('table', 'Count'),
  DOCUMENT_COMPARE: input('documentDiff', 'Summary'),
  KNOWLEDGE_CLEANUP: input('knowledgeCleanup', 'Matched', 'Removed'),
  QR_CODE: (step) => input('qrCode', ...(step.inputs.outputPath ? ['Path'] : []))(step),
  MCP_TOOL: (step) =>
    input('mcpResult', ...(isDatabaseConnectorStep(step) ? DATABASE_SUFFIXES : []))(step),
  DATABASE_FETCH: input('databaseFetch', ...DATABASE_SUFFIXES),
  DATABASE_INSERT: input('databaseInsert', ...DATABASE_SUFFIXES),
  DATABASE_UPDATE: input('databaseUpdate', ...DATABASE_SUFFIXES),
  DATABASE_DELETE: input('databaseDelete', ...DATABASE_SUFFIXES),
  DATABASE_SQL: input('databaseCustom', ...DATABASE_SUFFIXES),
  REPOSITORY_CLONE: and(input('repositories'), 'primaryRepository'),
  GIT_INSPECT: input('repositoryInspection'),
  FOREACH: input('foreachResults'),
  LOOP_STEPS: input('loopResults'),
  MERGE: input('merged'),
  SUB_WORKFLOW: (step) => {
    const mapped = Object.keys(objectInput(step, 'outputMapping') ?? {}).map(cleanResultKey);
    return [...new Set([...input('subWorkflow')(step), ...mapped.filter(Boolean)])];
  },
  HTTP_REQUEST: keyed((step) => step.inputs.responseKey, 'httpResponse'),
  ERROR_HANDLER: keyed((step) => step.inputs.errorKey, 'workflowError'),
  VARIABLE_SET: keyed((step) => step.inputs.key, 'variable'),
  TEMPLATE_RENDER: (step) =>
    renderTemplateOutputKeys(step.inputs).map(cleanResultKey).filter(Boolean),
  DATA_MAPPING: ({ inputs: { mappings } }) => {
    const targets = Array.isArray(mappings)
      ? mappings.filter(isRecord).map((rule) => rule.key)
      : Object.keys(isRecord(mappings) ? mappings : {});
    return targets.map(cleanResultKey).filter(Boolean);
  },
  DESKTOP_ACTION: nothing,
  LOG_OUTPUT: nothing,
  DELAY: nothing,
  BUG_FIXING: nothing,
  NOTIFICATION: nothing,
  CONDITION: nothing,
  SWITCH: nothing,
};
