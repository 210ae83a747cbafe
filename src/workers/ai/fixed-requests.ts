/*
 * Answers the worker calls that wrap their input in a prepared prompt, such as planning, coding or
 * drafting a workflow. Each handler builds its prompt and hands it to one of three layers: ask
 * returns the text, askForJson extracts JSON from it, and askForFields spreads the fields of that
 * JSON into the reply. While the model works, progress messages report that it is alive, that a
 * longer answer is being asked for, or what was used. Each reply carries the usage as __usage.
 */
import type { TokenUsage, UsageProgress } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { WORKFLOW_DEFINITION_JSON_SCHEMA } from '#shared/ai/workflow-json-schema';
import { extractJson } from '#shared/text/extract-json';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';

import type { CallContext, WorkerHandler } from '../runtime/run-worker';
import { chat, type ChatOptions } from './chat';
import {
  ANALYSIS_PROMPT,
  CODING_PROMPT,
  DEPENDENCY_FIX_PROMPT,
  FIX_PROMPT,
  PLANNING_PROMPT,
  SUMMARY_PROMPT,
  TASK_PROMPT,
} from './prompts/engineering';
import { messages } from './prompts/messages';
import { CLARIFY_PROMPT, WORKFLOW_PROMPT } from './prompts/workflow';

// What has a fixed request to the model around it.

export const analyzePrompt: WorkerHandler<'ai:analyzePrompt'> = async (payload, call) => {
  const { provider, prompt, context, attachments } = payload;
  const content = ANALYSIS_PROMPT(prompt, context);
  const { text, __usage } = await ask(provider, content, call, { attachments });
  return { analysis: text, __usage };
};

export const generatePlan: WorkerHandler<'ai:generatePlan'> = async (
  { provider, context },
  call,
) => {
  const { text, __usage } = await ask(provider, PLANNING_PROMPT(context), call);
  return { plan: text, __usage };
};

export const generateTasks: WorkerHandler<'ai:generateTasks'> = async (
  { provider, context },
  call,
) => {
  const { value, __usage } = await askForJson(provider, TASK_PROMPT(context), call);
  // Anything but an array becomes an empty list, so callers can loop over the tasks without a
  // check. The tasks themselves are not checked.
  return { tasks: Array.isArray(value) ? value : [], __usage };
};

/**
 * The fields of the reply are those that the model chose to write, so the caller cannot count on
 * any but __usage.
 */
export const executeTask: WorkerHandler<'ai:executeTask'> = (payload, call) => {
  const { provider, taskDescription, context, attachments } = payload;
  return askForFields(provider, CODING_PROMPT(taskDescription, context), call, { attachments });
};

export const fixBuildErrors: WorkerHandler<'ai:fixBuildErrors'> = (
  { provider, errors, context },
  call,
) => askForFields(provider, FIX_PROMPT(errors, context), call);

export const fixDependencyConflict: WorkerHandler<'ai:fixDependencyConflict'> = (
  { provider, errors, context, manifest },
  call,
) => askForFields(provider, DEPENDENCY_FIX_PROMPT(errors, context, manifest), call);

export const summarize: WorkerHandler<'ai:summarize'> = async ({ provider, context }, call) => {
  const { text, __usage } = await ask(provider, SUMMARY_PROMPT(context), call);
  return { summary: text, __usage };
};

export const clarifyWorkflow: WorkerHandler<'ai:clarifyWorkflow'> = async (
  { provider, prompt, surroundings },
  call,
) => {
  const { value, __usage } = await askForJson(provider, CLARIFY_PROMPT(prompt, surroundings), call);
  // The value is passed on in whatever shape the model gave it.
  return { clarification: value, __usage };
};

export const generateWorkflow: WorkerHandler<'ai:generateWorkflow'> = async (
  { provider, prompt, details, surroundings },
  call,
) => {
  const content = WORKFLOW_PROMPT(prompt, details, surroundings);
  // This is the one request here that also hands a schema to the chat, because a workflow has a
  // fixed structure.
  const { value, __usage } = await askForJson(provider, content, call, {
    jsonMode: true,
    jsonSchema: WORKFLOW_DEFINITION_JSON_SCHEMA,
  });
  return { workflow: value, __usage };
};

/** Also gives the call its whole time again. */
export const ASKING_AGAIN = 'The answer did not fit. Asking for a longer one.';

/** Tells that the model is at work: what is asked for here may take it minutes. */
const STILL_ANSWERING = 'The answer is on its way.';

/** Whoever pays for the answers hears of each, also of those that are then of no use. */
export const usageTeller =
  (progress: CallContext['progress']) =>
  (usage: TokenUsage): void => {
    // The kind lets a listener tell this JSON from the plain sentences that travel through the
    // same progress channel.
    const tell: UsageProgress = { kind: 'ai:usage', ...usage };
    progress(JSON.stringify(tell));
  };

async function ask(
  provider: ResolvedProvider,
  content: string,
  { signal, progress }: CallContext,
  options: ChatOptions = {},
) {
  const onRestart = () => progress(ASKING_AGAIN);
  // The options are spread first, so that a caller cannot replace the signal or the callbacks, on
  // which cancelling and the reports of usage depend.
  const { text, usage } = await chat(provider, messages(content), {
    ...options,
    signal,
    // The text of the chunk is not passed on. Each one only repeats the same sentence as a sign of
    // life.
    onChunk: () => progress(STILL_ANSWERING),
    onRestart,
    onUsage: usageTeller(progress),
  });
  return { text, __usage: usage };
}

/**
 * Takes the same arguments as ask, so a new parameter there needs no change here.
 */
async function askForJson(...request: Parameters<typeof ask>) {
  const { text, __usage } = await ask(...request);
  return { value: extractJson(text), __usage };
}

async function askForFields(
  ...request: Parameters<typeof ask>
): Promise<JsonRecord & { __usage: TokenUsage }> {
  const { value, __usage } = await askForJson(...request);
  // Spreading false adds nothing, so an answer that is no object, such as a list, leaves just {
  // __usage }. The usage comes last, or a field of that name in the model's answer would overwrite
  // the real one.
  return { ...(isRecord(value) && value), __usage };
}
