import { withoutLogin } from '#shared/git/remote-address';
import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { StepContext } from '#shared/workflow/step-context';

import { redactUrlForLog } from '../../http/redact-url';
import {
  compactConfig,
  previewRenderedInput,
  truncateInline,
} from '../../step-kit/configuration-preview';
import { isYes } from '../../step-kit/input-values';
import { REDACTED, SENSITIVE_INPUT_PATTERN } from '../../step-kit/secret-redaction';
import { resolveRepositories } from './resolve-repositories';

/** One line that says what a step was told to do. A type without a line here shows its inputs. */
export function describeStepConfiguration(step: WorkflowStep, context: StepContext): string {
  const describe = SUMMARIES[step.type];
  if (!describe) return genericInputSummary(step.inputs, context);
  const summary = describe(new Settings(step, context));
  return typeof summary === 'string' ? summary : compactConfig(summary);
}

/** The settings of a step, as its summary words them. */
class Settings {
  readonly step: WorkflowStep;
  readonly context: StepContext;

  constructor(step: WorkflowStep, context: StepContext) {
    this.step = step;
    this.context = context;
  }

  get inputs(): JsonRecord {
    return this.step.inputs;
  }

  /** As it is stored. The fallback stands for a missing value only. */
  stored(name: string, fallback?: unknown): unknown {
    return this.inputs[name] ?? fallback;
  }

  /** The same, but the fallback also stands for an empty value. */
  filled(name: string, fallback: unknown): unknown {
    return this.inputs[name] || fallback;
  }

  /** Rendered and shortened, from the first of the inputs that is there. */
  shown(names: string | readonly [string, string], fallback = ''): string {
    const value = [names]
      .flat()
      .map((name) => this.inputs[name])
      .find((input) => input != null);
    return previewRenderedInput(value, this.context) || fallback;
  }

  isSet(name: string): boolean {
    return Boolean(this.inputs[name]);
  }

  lines(name: string): string[] {
    return plainText(this.inputs[name]).split(/\r?\n/);
  }

  /** The result key that an input names. */
  key(name: string, fallback: string): string {
    return cleanResultKey(this.inputs[name]) || fallback;
  }

  outputKey(fallback: string): string {
    return cleanResultKey(this.step.outputs.resultKey) || fallback;
  }
}

type Summary = (settings: Settings) => string | JsonRecord;

const model = (settings: Settings) => settings.filled('model', 'default');

const buildCommands = (settings: Settings) => ({
  buildCommand: settings.shown('buildCommand', 'auto-detect'),
  testCommand: settings.shown('testCommand', 'none'),
  sandbox: settings.shown('sandboxMode', 'automatic'),
});

const database: Summary = (settings) => {
  const { type } = settings.step;
  return {
    dataSource: settings.filled('connectionId', '(not selected)'),
    operation: type.replace('DATABASE_', '').toLowerCase(),
    table: settings.shown('table', type === 'DATABASE_SQL' ? 'custom statement' : '(not selected)'),
    conditions: settings.isSet('filters') ? 'configured' : 'none',
    outputKey: settings.key('outputKey', 'databaseResult'),
  };
};

const SUMMARIES: Readonly<Partial<Record<StepType, Summary>>> = {
  SUB_WORKFLOW: (settings) => ({
    workflowId: settings.stored('workflowId'),
    pinnedVersion: settings.stored('workflowVersion'),
    inputMapping: settings.isSet('inputMapping') ? 'configured' : 'none',
    outputMapping: settings.isSet('outputMapping') ? 'configured' : 'aggregate only',
    outputKey: settings.key('outputKey', 'subWorkflow'),
  }),
  MERGE: (settings) => ({
    sources: settings.shown('sources'),
    strategy: settings.stored('strategy', 'object'),
    requireAll: settings.stored('requireAll', 'true'),
    outputKey: settings.key('outputKey', 'merged'),
  }),
  AI_PROMPT_ANALYSIS: (settings) => ({
    model: model(settings),
    source: 'task prompt + attachments',
    outputKey: settings.outputKey('analysis'),
  }),
  IMPLEMENTATION_PLAN: (settings) => ({
    model: model(settings),
    outputKey: settings.outputKey('implementationPlan'),
  }),
  TASK_GENERATION: (settings) => ({
    model: model(settings),
    outputKey: settings.outputKey('generatedTaskCount'),
  }),
  TASK_QUEUE_LOAD: () => 'Loads AI-generated tasks into the execution queue.',
  TASK_EXECUTION: (settings) => ({
    subTaskTimeout: `${Math.round((Number(settings.stored('subTaskTimeoutMs')) || 300_000) / 60_000)}min`,
    source: 'generatedTasks bag',
  }),
  PDF_ANALYSIS: (settings) => ({
    pdfPath: settings.shown('pdfPath', 'attached PDF'),
    maxChars: settings.stored('maxChars', 2000),
    outputKey: settings.outputKey('pdfText'),
  }),
  SECURITY_SCAN: (settings) => ({
    failOnFindings: settings.isSet('failOnFindings') ? 'yes' : 'no (warn only)',
    scope: 'workspace files (depth ≤ 6)',
  }),
  BUG_FIXING: buildCommands,
  BUILD_VERIFICATION: (settings) => ({
    ...buildCommands(settings),
    image: settings.shown('sandboxImage', 'auto'),
    env: settings.isSet('env') ? '(custom env vars)' : 'inherit',
  }),
  AGENT_ROUTER: (settings) => ({
    routes: routeList(settings.lines('routes')),
    outputKey: settings.key('outputKey', 'route'),
    model: model(settings),
  }),
  SWARM_ORCHESTRATION: (settings) => ({
    agents: `${settings.lines('agents').filter((line) => line.trim()).length} configured`,
    mode: settings.shown('mode', 'parallel'),
    approval: settings.shown('approvalMode', 'none'),
    concurrency: settings.shown('maxConcurrency', '3'),
    outputKey: settings.key('outputKey', 'swarm'),
  }),
  REPOSITORY_CLONE: ({ inputs, context }) =>
    resolveRepositories(inputs, context)
      .map(({ name, branch, url, primary }) => {
        const isRoot = primary && isYes(inputs.cloneIntoWorkspaceRoot);
        return `${primary ? 'primary' : 'supporting'} ${name} (branch=${branch || 'remote default'}, target=${isRoot ? 'task root' : 'repo folder'}, url=${withoutLogin(url)})`;
      })
      .join('; ') || 'No repository source resolved.',
  GIT_PUSH: (settings) => ({
    remote: settings.shown('remote', 'origin'),
    branch: settings.shown('branch', 'current/default'),
    commitMessage: settings.shown(
      'commitMessage',
      `chore: apply Orvane task ${settings.context.task.id}`,
    ),
  }),
  GIT_INSPECT: (settings) => ({
    operation: settings.shown('operation', 'status'),
    revision: settings.shown('revision', 'working tree / HEAD'),
    compareTo: settings.shown('compareTo', 'none'),
    path: settings.shown('path', 'entire repository'),
    outputKey: settings.key('outputKey', 'repositoryInspection'),
  }),
  GITHUB_PAGES_DEPLOY: (settings) => ({
    remote: settings.shown('remote', 'origin'),
    targetBranch: settings.shown('targetBranch', 'gh-pages'),
    buildCommand: settings.shown('buildCommand', 'auto'),
    publishDir: settings.shown('publishDir', 'auto-detect'),
    customDomain: settings.shown('customDomain', 'none'),
  }),
  AI_TRANSFORM: (settings) => ({
    prompt: settings.shown('prompt'),
    model: model(settings),
    includeContext: settings.stored('includeContext', 'no'),
    attachments: settings.stored('attachments', 'none'),
    outputKey: settings.key('outputKey', 'aiResult'),
  }),
  KNOWLEDGE_INGEST: (settings) => ({
    paths: settings.shown(['paths', 'filePaths']),
    tags: settings.shown('tags', 'rag'),
    maxFiles: settings.stored('maxFiles', 30),
    outputKey: settings.key('outputKey', 'knowledgeIngest'),
  }),
  KNOWLEDGE_QUERY: (settings) => ({
    query: settings.shown('query'),
    tags: settings.shown('tags', 'any'),
    topK: settings.stored('topK', settings.stored('k', 5)),
    outputKey: settings.key('outputKey', 'knowledge'),
  }),
  RAG_GENERATE: (settings) => ({
    query: settings.shown(['query', 'question']),
    context: settings.shown('context', 'auto query'),
    topK: settings.stored('topK', settings.stored('k', 5)),
    outputKey: settings.key('outputKey', 'ragAnswer'),
  }),
  DOCUMENT_CLASSIFY: (settings) => ({
    source: settings.shown('source', 'input message + attachments'),
    categories: `${settings.lines('categories').filter(Boolean).length} configured`,
    outputKey: settings.key('outputKey', 'documentClass'),
  }),
  STRUCTURED_EXTRACT: (settings) => ({
    source: settings.shown('source', 'input message + attachments'),
    schema: settings.shown('schema') ? 'configured' : 'missing',
    outputKey: settings.key('outputKey', 'extractedData'),
  }),
  DATA_VALIDATE: (settings) => ({
    source: settings.shown(['source', 'data'], 'results.extractedData'),
    requiredFields: settings.shown('requiredFields', 'none'),
    failOnInvalid: settings.stored('failOnInvalid', 'true'),
    outputKey: settings.key('outputKey', 'validation'),
  }),
  TABLE_TRANSFORM: (settings) => ({
    source: settings.shown(['source', 'data'], 'results.extractedData'),
    columns: settings.shown('columns', 'all'),
    sortBy: settings.shown('sortBy', 'none'),
    limit: settings.stored('limit', 'all'),
    outputKey: settings.key('outputKey', 'table'),
  }),
  DOCUMENT_COMPARE: (settings) => ({
    before: settings.shown('before') ? 'configured' : 'empty',
    after: settings.shown('after') ? 'configured' : 'empty',
    outputKey: settings.key('outputKey', 'documentDiff'),
  }),
  KNOWLEDGE_CLEANUP: (settings) => ({
    tags: settings.shown('tags', 'any'),
    source: settings.shown('source', 'any'),
    olderThanDays: settings.stored('olderThanDays', 'none'),
    dryRun: settings.stored('dryRun', 'true'),
    outputKey: settings.key('outputKey', 'knowledgeCleanup'),
  }),
  HTTP_REQUEST: (settings) =>
    settings.inputs.sourceMode === 'integration'
      ? {
          source: 'integration',
          integrationId: settings.stored(
            'integrationId',
            settings.isSet('connectorId')
              ? `via connector ${plainText(settings.inputs.connectorId)}`
              : '(not selected)',
          ),
          endpointId: settings.stored('endpointId', '(not selected)'),
          pathParams: settings.isSet('pathParams') ? '(configured)' : 'auto/input params',
          responseKey: settings.stored('responseKey', 'httpResponse'),
        }
      : {
          source: 'manual',
          method: plainText(settings.stored('method', 'GET')).toUpperCase(),
          url: redactUrlForLog(settings.shown('url')),
          responseKey: settings.stored('responseKey', 'httpResponse'),
        },
  MCP_TOOL: (settings) => ({
    connector: settings.shown(['connectorId', 'serverId'], '(not selected)'),
    tool: settings.shown('toolName', '(not selected)'),
    arguments: settings.isSet('arguments') ? 'configured' : 'none',
    outputKey: settings.key('outputKey', 'mcpResult'),
  }),
  DATABASE_FETCH: database,
  DATABASE_INSERT: database,
  DATABASE_UPDATE: database,
  DATABASE_DELETE: database,
  DATABASE_SQL: database,
  DESKTOP_ACTION: () => ({ status: 'retired — delete this step' }),
  EMAIL_SEND: (settings) => ({
    to: settings.shown('to', '{{ input.params.email.from }}'),
    subject: settings.shown('subject', 'auto'),
    attachments: settings.shown('attachments', 'none'),
  }),
  CHANNEL_REPLY: (settings) => ({
    provider: settings.shown('provider', 'trigger channel'),
    chatId: settings.shown('chatId', 'trigger chat'),
    attachments: settings.shown('attachments', 'none'),
  }),
  NOTIFICATION: (settings) => ({
    channels: settings.stored('channels', 'toast'),
    level: settings.filled('level', 'info'),
    title: settings.filled('title', settings.context.workflow.name),
    message: settings.shown('message'),
  }),
  TEMPLATE_RENDER: (settings) => ({
    template: settings.shown('template'),
    outputPath: settings.shown('outputPath', 'results only'),
    outputKey: settings.stored('outputKey', 'renderedTemplate'),
  }),
  DOCUMENT_EXPORT: (settings) => ({
    title: settings.shown('title', 'Document'),
    outputPath: settings.shown('outputPath'),
    sourceFormat: settings.stored('sourceFormat', 'markdown'),
  }),
  DELAY: (settings) => ({
    duration: `${plainText(settings.stored('duration', 5))}s`,
    message: settings.filled('message', 'pause'),
  }),
  LOG_OUTPUT: (settings) => ({
    keys: settings.filled('keys', 'all results'),
    label: settings.filled('label', settings.step.name),
    level: settings.filled('level', 'info'),
  }),
  AGENTIC_CODING: (settings) => ({
    goal: truncateInline(settings.shown('goal'), 120) || 'no goal configured',
    model: model(settings),
    commandPolicy: settings.filled('commandPolicy', 'safe'),
  }),
  QR_CODE: (settings) => ({
    data: truncateInline(settings.shown('data'), 100) || 'no data configured',
    size: settings.filled('size', '300'),
    outputKey: settings.stored('outputKey', 'qrCode'),
  }),
  VARIABLE_SET: (settings) => ({
    key: plainText(settings.stored('key', '(none)')),
    value: settings.shown('value'),
  }),
  FOREACH: (settings) => ({
    source: settings.shown('source', '(no source)'),
    outputKey: settings.key('outputKey', 'foreachResults'),
    template: truncateInline(settings.shown('template'), 120),
  }),
  LOOP_STEPS: (settings) => ({
    source: settings.shown('source', '(no source)'),
    outputKey: settings.key('outputKey', 'loopResults'),
    steps: `${settings.step.loopBody?.length ?? 0} step(s) per item`,
  }),
  HUMAN_APPROVAL: (settings) => ({
    message: truncateInline(settings.shown('message'), 120) || 'Approve?',
    timeout: `${settings.shown('timeoutMinutes', '5')}min`,
    onReject: settings.shown('onReject', 'fail'),
  }),
  DATA_MAPPING: ({ inputs: { mappings } }) => ({ variables: mappingList(mappings) }),
};

function routeList(lines: readonly string[]): string {
  const routes = lines.map((line) => line.trim()).filter(Boolean);
  if (routes.length === 0) return '(none configured)';
  const names = routes.slice(0, 3).map((route) => route.split(':', 1)[0]?.trim());
  return `${routes.length} route(s): ${names.join(', ')}${routes.length > 3 ? ', …' : ''}`;
}

function mappingList(mappings: unknown): string {
  const rules: readonly unknown[] = Array.isArray(mappings) ? mappings : [];
  const count = `${rules.length} ${rules.length === 1 ? 'mapping' : 'mappings'}`;
  const targets = rules.slice(0, 5).map((rule) => `results.${plainText(Object(rule).key ?? '?')}`);
  if (targets.length === 0) return count;
  return `${count} → ${targets.join(', ')}${rules.length > 5 ? ', …' : ''}`;
}

function genericInputSummary(inputs: JsonRecord, context: StepContext): string {
  const shown = Object.entries(inputs).slice(0, 8);
  return (
    shown.map(([key, value]) => `${key}=${previewValue(key, value, context)}`).join(', ') ||
    'No configurable inputs.'
  );
}

function previewValue(key: string, value: unknown, context: StepContext): string {
  if (SENSITIVE_INPUT_PATTERN.test(key)) return REDACTED;
  if (Array.isArray(value)) return `[${value.length} ${value.length === 1 ? 'item' : 'items'}]`;
  if (typeof value === 'object' && value !== null) return '{...}';
  return truncateInline(previewRenderedInput(value, context), 140);
}
