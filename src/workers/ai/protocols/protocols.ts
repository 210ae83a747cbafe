/*
 * Maps each kind of provider API to the object that speaks it. The `Record` type makes a kind
 * without an entry a type error.
 */
import type { ProviderApiProtocol } from '#shared/providers';

import { anthropic } from './anthropic';
import { customJson } from './custom-json';
import { gemini } from './gemini';
import { ollama } from './ollama';
import { openAiCompatible } from './openai-compatible';
import type { AiProtocol } from './protocol';

export const protocols: Readonly<Record<ProviderApiProtocol, AiProtocol>> = {
  OLLAMA_NATIVE: ollama,
  OPENAI_COMPATIBLE: openAiCompatible,
  ANTHROPIC: anthropic,
  GEMINI: gemini,
  CUSTOM_JSON: customJson,
};
