import { messageOf } from '#shared/errors';
import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { REDACTED, SENSITIVE_NAME } from '#shared/redaction/known-secrets';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { startOf } from '#shared/text/start-of';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import type { ExecutionBag, Redact, StepContext } from '#shared/workflow/step-context';

import { vibeMemoryService } from '../../tasks/vibe-memory-service';
import { readGeneratedTasks } from './generated-tasks';
import { knowledgeContext } from '../../knowledge/knowledge-context';
import { fileTree } from '../../workspaces/files/folder-scans';
import { resolveWorkflowRepoDir } from '../support/run-repository';

/** What a model learns about the run that it works for, as text for each heading. */
export type AiContext = Record<keyof typeof HEADINGS, string>;

/** In the order in which the model reads them. */
const HEADINGS = {
  userPrompt: 'User Requirement',
  knowledgeBase: 'Knowledge Base (reference)',
  workflowState: 'Workflow State',
  repositorySummary: 'Repository Summary',
  taskSummary: 'Task Summary',
  previousResults: 'Previous Results',
  workspaceMemory: 'Workspace Memory',
  buildErrors: 'Build Errors',
  attachments: 'Attachments',
  executionLogs: 'Recent Execution Logs',
} as const;

/** What can be shortened, the least missed first. The wish and the state of the run never are. */
const TRIM_ORDER = [
  'executionLogs',
  'taskSummary',
  'workspaceMemory',
  'knowledgeBase',
  'attachments',
  'buildErrors',
  'repositorySummary',
  'previousResults',
] as const satisfies readonly (keyof AiContext)[];

const TRIMMED_LENGTH = 2000;
const TRIM_MARKER = '\n…[summarised: older context trimmed to fit token budget]';
const CHARACTERS_PER_TOKEN = 4;
const MAX_RESULT_ENTRIES = 50;
/** The latest results are shown at this length, until all together are long. */
const MAX_RESULT_LENGTH = 20_000;
const MAX_RESULTS_LENGTH = 60_000;
const SHORT_RESULT_LENGTH = 500;
const MAX_MEMORY_LENGTH = 8000;

/** The context of a run as Markdown, within the tokens that its settings allow. */
export async function contextString(context: StepContext): Promise<string> {
  return renderContextForPrompt(await buildAiContext(context));
}

/** The same for planning: without an index of the repository, its files are listed. */
export async function planningContext(context: StepContext): Promise<string> {
  const known = await contextString(context);
  if (context.bag.repositorySummary) return known;
  const tree = await fileTree(resolveWorkflowRepoDir(context)).catch(() => '');
  return tree ? `${known}\n\n# Files\n${context.redact(tree)}` : known;
}

export async function buildAiContext(context: StepContext, executionLogs = ''): Promise<AiContext> {
  const { task, workflow, bag, settings, log, redact } = context;
  const userPrompt = promptOf(context);
  const all: AiContext = {
    userPrompt,
    knowledgeBase: await knowledgeContext(userPrompt),
    workflowState: `Workflow "${workflow.name}" (${workflow.workflowVersion}), task status ${task.status}`,
    repositorySummary: bag.repositorySummary
      ? JSON.stringify(bag.repositorySummary, null, 2)
      : 'No repository indexed.',
    taskSummary: summariseTasks(bag),
    previousResults: summariseResults(bag.results, redact),
    workspaceMemory: workspaceMemory(context),
    buildErrors: buildErrors(bag),
    attachments: bag.attachmentSummary || 'No attachments.',
    executionLogs,
  };
  // What a model reads leaves this machine.
  for (const field of TRIM_ORDER) all[field] = redact(all[field]);
  return enforceBudget(all, settings.maxContextTokens || ENGINE_DEFAULTS.maxContextTokens, log);
}

export function renderContextForPrompt(context: AiContext): string {
  const headings = Object.entries(HEADINGS) as [keyof AiContext, string][];
  return headings
    .filter(([field]) => field !== 'knowledgeBase' || context[field])
    .map(([field, heading]) => {
      const text = field === 'executionLogs' ? context[field] || 'None' : context[field];
      return `# ${heading}\n${text}`;
    })
    .join('\n\n');
}

/** What the user wants from the run. */
export function promptOf({ bag, task }: Pick<StepContext, 'bag' | 'task'>): string {
  return bag.prompt || task.prompt || task.description || task.name;
}

function summariseTasks({ generatedTasks, implementationPlan }: ExecutionBag): string {
  if (generatedTasks) {
    return readGeneratedTasks(generatedTasks)
      .map(({ priority, title, description }) => `- [${priority}] ${title}: ${description}`)
      .join('\n');
  }
  return plainText(implementationPlan) || 'No tasks generated yet.';
}

function summariseResults(results: JsonRecord, redact: Redact): string {
  // A secret that begins before the cut is still found as a whole.
  const show = (value: unknown) =>
    redactSensitiveData(redact((JSON.stringify(value) ?? '').slice(0, MAX_RESULT_LENGTH + 1)));
  // The engine and the steps keep their own notes under such keys.
  const entries = Object.entries(results).filter(([key]) => !key.startsWith('__'));
  if (entries.length === 0) return 'None';
  const omitted = entries.length - MAX_RESULT_ENTRIES;
  const latest = entries.slice(-MAX_RESULT_ENTRIES).toReversed();
  const texts = latest.map(([key, value]) => {
    const whole = SENSITIVE_NAME.test(key) ? REDACTED : truncate(show(value), MAX_RESULT_LENGTH);
    return { key, whole, short: truncate(whole, SHORT_RESULT_LENGTH) };
  });
  let room = MAX_RESULTS_LENGTH - texts.reduce((sum, { short }) => sum + short.length, 0);
  const lines = texts.map(({ key, whole, short }) => {
    const more = whole.length - short.length;
    if (more > room) return `${key}: ${short}`;
    room -= more;
    return `${key}: ${whole}`;
  });
  lines.reverse();
  if (omitted > 0) {
    lines.unshift(
      `… ${omitted} earlier result(s) omitted (showing the ${MAX_RESULT_ENTRIES} most recent)`,
    );
  }
  return lines.join('\n');
}

function buildErrors({ buildResult }: ExecutionBag): string {
  const errors = buildResult?.errors;
  return Array.isArray(errors) ? errors.map(plainText).join('\n') : 'None';
}

function workspaceMemory({ task, log }: Pick<StepContext, 'task' | 'log'>): string {
  try {
    return vibeMemoryService.formatForPrompt(task, MAX_MEMORY_LENGTH);
  } catch (error) {
    log.warn(`Workspace memory unavailable: ${messageOf(error)}`);
    return 'No durable workspace memory available.';
  }
}

/** Shortens one text after the other until the rest fits. It may still be too long in the end. */
export function enforceBudget(
  context: AiContext,
  maxTokens: number,
  log: Pick<StepContext['log'], 'warn'>,
): AiContext {
  const fitted = { ...context };
  const tokens = () => Object.values(fitted).reduce((sum, text) => sum + estimateTokens(text), 0);
  for (const field of TRIM_ORDER) {
    if (tokens() <= maxTokens) break;
    const text = fitted[field];
    const short = truncate(text, TRIMMED_LENGTH);
    if (short.length >= text.length) continue;
    fitted[field] = short + TRIM_MARKER;
    if (field !== 'previousResults') continue;
    log.warn(
      `Context budget trimmed previousResults (${text.length} → ${short.length} chars) — downstream steps may receive incomplete data`,
    );
  }
  return fitted;
}

const estimateTokens = (text: string) => Math.ceil(text.length / CHARACTERS_PER_TOKEN);

const truncate = (text: string, max: number) =>
  text.length > max ? `${startOf(text, max)}…` : text;
