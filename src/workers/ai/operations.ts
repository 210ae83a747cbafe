import type { ChunkProgress, TokenUsage } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { WORKFLOW_DEFINITION_JSON_SCHEMA } from '#shared/ai/workflow-json-schema';
import { extractJson } from '#shared/text/extract-json';
import { WORKER_OPS } from '#shared/worker-protocol';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';

import type { WorkerHandlers } from '../runtime/run-worker';
import { chat, type ChatOptions } from './chat';
import { testConnection } from './connection-test/test-connection';
import { embed } from './embed';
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

/** Everything that the main process asks of models. Whoever asks decides about failures. */
export const aiOperations = {
  [WORKER_OPS.ai.analyzePrompt]: async (call, { signal }) => {
    const { provider, prompt, context, attachments } = call;
    const content = ANALYSIS_PROMPT(prompt, context);
    const { text, __usage } = await ask(provider, content, { signal, attachments });
    return { analysis: text, __usage };
  },
  [WORKER_OPS.ai.generatePlan]: async ({ provider, context }, { signal }) => {
    const { text, __usage } = await ask(provider, PLANNING_PROMPT(context), { signal });
    return { plan: text, __usage };
  },
  [WORKER_OPS.ai.generateTasks]: async ({ provider, context }, { signal }) => {
    const { value, __usage } = await askForJson(provider, TASK_PROMPT(context), { signal });
    return { tasks: Array.isArray(value) ? value : [], __usage };
  },
  [WORKER_OPS.ai.executeTask]: (call, { signal }) => {
    const { provider, taskDescription, context, attachments } = call;
    const content = CODING_PROMPT(taskDescription, context);
    return askForFields(provider, content, { signal, attachments });
  },
  [WORKER_OPS.ai.fixBuildErrors]: ({ provider, errors, context }, { signal }) =>
    askForFields(provider, FIX_PROMPT(errors, context), { signal }),
  [WORKER_OPS.ai.fixDependencyConflict]: (call, { signal }) => {
    const { provider, errors, context, manifest } = call;
    return askForFields(provider, DEPENDENCY_FIX_PROMPT(errors, context, manifest), { signal });
  },
  [WORKER_OPS.ai.summarize]: async ({ provider, context }, { signal }) => {
    const { text, __usage } = await ask(provider, SUMMARY_PROMPT(context), { signal });
    return { summary: text, __usage };
  },
  [WORKER_OPS.ai.clarifyWorkflow]: async ({ provider, prompt }, { signal }) => {
    const { value, __usage } = await askForJson(provider, CLARIFY_PROMPT(prompt), { signal });
    return { clarification: value, __usage };
  },
  [WORKER_OPS.ai.generateWorkflow]: async ({ provider, prompt, details }, { signal }) => {
    const { value, __usage } = await askForJson(provider, WORKFLOW_PROMPT(prompt, details), {
      signal,
      jsonMode: true,
      jsonSchema: WORKFLOW_DEFINITION_JSON_SCHEMA,
    });
    return { workflow: value, __usage };
  },
  [WORKER_OPS.ai.chat]: async ({ provider, messages: given, ...options }, { signal, progress }) => {
    let chars = 0;
    const onChunk = (chunk: string) => {
      chars += chunk.length;
      const tell: ChunkProgress = { kind: 'ai:chunk', chars, chunk };
      progress(JSON.stringify(tell));
    };
    const { text, usage } = await chat(provider, given, { ...options, signal, onChunk });
    return { text, __usage: usage };
  },
  [WORKER_OPS.ai.embed]: async ({ provider, model, input }, { signal }) => {
    const { embeddings, usage } = await embed(provider, { model, input, signal });
    return { embeddings, __usage: usage };
  },
  [WORKER_OPS.ai.testConnection]: ({ provider }, { signal }) => testConnection(provider, signal),
} satisfies Required<WorkerHandlers<'ai'>>;

async function ask(provider: ResolvedProvider, content: string, options: ChatOptions) {
  const { text, usage } = await chat(provider, messages(content), options);
  return { text, __usage: usage };
}

async function askForJson(provider: ResolvedProvider, content: string, options: ChatOptions) {
  const { text, __usage } = await ask(provider, content, options);
  return { value: extractJson(text), __usage };
}

async function askForFields(
  provider: ResolvedProvider,
  content: string,
  options: ChatOptions,
): Promise<JsonRecord & { __usage: TokenUsage }> {
  const { value, __usage } = await askForJson(provider, content, options);
  return { ...(isRecord(value) && value), __usage };
}
