import type { ProviderApiProtocol } from '#shared/providers';

import { anthropicProtocol } from './anthropic';
import type { ChatProtocol } from './chat-protocol';
import { geminiProtocol } from './gemini';
import { ollamaProtocol } from './ollama';
import { openAiCompatibleProtocol } from './openai-compatible';

/** Every protocol but the one that the user describes, which has no fixed answers. */
export type KnownProtocol = Exclude<ProviderApiProtocol, 'CUSTOM_JSON'>;

export const chatProtocols: Readonly<Record<KnownProtocol, ChatProtocol>> = {
  OLLAMA_NATIVE: ollamaProtocol,
  OPENAI_COMPATIBLE: openAiCompatibleProtocol,
  ANTHROPIC: anthropicProtocol,
  GEMINI: geminiProtocol,
};
