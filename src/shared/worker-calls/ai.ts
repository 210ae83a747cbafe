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

export type AnalyzePrompt = AiCall<
  { prompt: string; context: string; attachments?: readonly AiAttachment[] },
  { analysis: string }
>;
export type GeneratePlan = AiCall<{ context: string }, { plan: string }>;
export type GenerateTasks = AiCall<{ context: string }, { tasks: readonly unknown[] }>;
export type ExecuteTask = AiCall<
  { taskDescription: string; context: string; attachments?: readonly AiAttachment[] },
  CodeChange
>;
export type FixBuildErrors = AiCall<{ errors: string; context: string }, CodeChange>;
export type FixDependencyConflict = AiCall<
  { errors: string; context: string; manifest?: string },
  CodeChange
>;
export type Summarize = AiCall<{ context: string }, { summary: string }>;
export type ClarifyWorkflow = AiCall<
  { prompt: string; surroundings?: string },
  { clarification: unknown }
>;
export type GenerateWorkflow = AiCall<
  { prompt: string; details?: string; surroundings?: string },
  { workflow: unknown }
>;

/** Tells of each piece of the answer in a progress message, see `readChunkProgress`. */
export type Chat = AiCall<
  {
    messages: readonly AiChatMessage[];
    attachments?: readonly AiAttachment[];
    jsonMode?: boolean;
    jsonSchema?: object;
  },
  { text: string }
>;

/** The model is named here: the provider's own is the one to chat with. */
export type Embed = AiCall<
  { model: string; input: readonly string[] },
  { embeddings: readonly (readonly number[])[] }
>;

export interface TestConnection {
  payload: { provider: ResolvedProvider };
  result: ProviderTestResult;
}
