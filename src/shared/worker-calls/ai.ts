import type { AiChatMessage, TokenUsage } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { Attachment } from '#shared/records/attachment';
import type { ProviderTestResult } from '#shared/records/provider';

/** What the AI worker reads of an attachment. Only images with data count. */
export type AiAttachment = Pick<Attachment, 'kind' | 'mimeType' | 'dataBase64'>;

interface AiCall<Payload, Result> {
  readonly payload: Payload & { readonly provider: ResolvedProvider };
  readonly result: Result & { readonly __usage: TokenUsage };
}

/** The JSON object that a model answered with: by its instructions a summary and the edits. */
type CodeChange = Readonly<Record<string, unknown>>;

/** The operations of the AI worker. */
export const AI_OPS = {
  analyzePrompt: 'ai:analyzePrompt',
  generatePlan: 'ai:generatePlan',
  generateTasks: 'ai:generateTasks',
  executeTask: 'ai:executeTask',
  fixBuildErrors: 'ai:fixBuildErrors',
  fixDependencyConflict: 'ai:fixDependencyConflict',
  summarize: 'ai:summarize',
  clarifyWorkflow: 'ai:clarifyWorkflow',
  generateWorkflow: 'ai:generateWorkflow',
  chat: 'ai:chat',
  embed: 'ai:embed',
  testConnection: 'ai:testConnection',
} as const;

/** What each operation of the AI worker takes and gives. */
export interface AiCalls {
  'ai:analyzePrompt': AiCall<
    { prompt: string; context: string; attachments?: readonly AiAttachment[] },
    { analysis: string }
  >;
  'ai:generatePlan': AiCall<{ context: string }, { plan: string }>;
  'ai:generateTasks': AiCall<{ context: string }, { tasks: readonly unknown[] }>;
  'ai:executeTask': AiCall<
    { taskDescription: string; context: string; attachments?: readonly AiAttachment[] },
    CodeChange
  >;
  'ai:fixBuildErrors': AiCall<{ errors: string; context: string }, CodeChange>;
  'ai:fixDependencyConflict': AiCall<
    { errors: string; context: string; manifest?: string },
    CodeChange
  >;
  'ai:summarize': AiCall<{ context: string }, { summary: string }>;
  'ai:clarifyWorkflow': AiCall<{ prompt: string }, { clarification: unknown }>;
  'ai:generateWorkflow': AiCall<{ prompt: string; details?: string }, { workflow: unknown }>;
  /** Tells of each piece of the answer in a progress message, see `readChunkProgress`. */
  'ai:chat': AiCall<
    {
      messages: readonly AiChatMessage[];
      attachments?: readonly AiAttachment[];
      jsonMode?: boolean;
      jsonSchema?: object;
    },
    { text: string }
  >;
  /** The model is named here: the provider's own is the one to chat with. */
  'ai:embed': AiCall<
    { model: string; input: readonly string[] },
    { embeddings: readonly (readonly number[])[] }
  >;
  'ai:testConnection': {
    payload: { provider: ResolvedProvider };
    result: ProviderTestResult;
  };
}
