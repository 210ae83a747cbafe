import type { AiChatMessage, TokenUsage } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProviderTestResult } from '#shared/records/provider';

import type { Diagnostic } from '../connection-test/diagnostics';

/** One way in which providers talk. All that sets it apart from the others is in its object. */
export interface AiProtocol {
  chat(call: ChatCall): Promise<ChatReply>;
  /** Finds out whether a provider answers, and which of its models do. */
  test(trial: Trial): Promise<ProviderTestResult>;
  /** Turns texts into vectors, in one request. Without it, its providers cannot embed. */
  embed?(provider: ResolvedProvider, request: EmbeddingRequest): Promise<EmbeddingReply>;
  /** The program on the user's own machine that speaks it, if it is one. */
  readonly localRuntime?: string;
  /** Its requests take the schema of the answer. To all others the system says it. */
  readonly holdsToSchema?: true;
}

export interface ChatCall {
  readonly provider: ResolvedProvider;
  readonly model: string;
  readonly messages: readonly AiChatMessage[];
  readonly signal?: AbortSignal;
  /** Gets each piece of the answer's text as it arrives, never an empty one. */
  readonly onChunk?: (text: string) => void;
  /** Hears that the answer did not fit, and that a longer one now begins anew. */
  readonly onRestart?: () => void;
  /** Hears what each answer took, before anybody judges the answer. */
  readonly onUsage?: (usage: TokenUsage) => void;
  /** Holds the model to JSON, where the protocol can. */
  readonly jsonMode?: boolean;
  readonly jsonSchema?: object;
}

export interface ChatReply {
  readonly text: string;
  readonly usage: TokenUsage;
}

/** One test under way. What it tries goes into the diagnostics. */
export interface Trial {
  readonly provider: ResolvedProvider;
  /** The model that the user chose, if any. */
  readonly chosen: string | null;
  readonly diagnostics: Diagnostic[];
  readonly signal?: AbortSignal;
  latencyMs(): number;
}

export interface EmbeddingRequest {
  /** The provider's own model is the one to chat with. */
  readonly model: string;
  readonly input: readonly string[];
  readonly signal?: AbortSignal;
}

export interface EmbeddingReply {
  /** One for each text, in their order. */
  readonly embeddings: readonly (readonly number[])[];
  readonly usage: TokenUsage;
}
