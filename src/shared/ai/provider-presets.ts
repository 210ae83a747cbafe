/*
 * Holds the ready-made connections and finds the one that a provider belongs to. `presetOf` looks
 * for a preset with the same kind and address, and falls back to the one that `PRESET_OF_PROVIDER`
 * names for the kind. `isFree` rests on that search, because the kind CUSTOM alone does not tell a
 * local model server from a proxy. The two builders fill in the fields that compatible services
 * share, so an entry spells out its values only where it departs from them.
 */
import {
  DEFAULT_BASE_URLS,
  DEFAULT_OLLAMA_BASE_URL,
  isOnThisComputer,
} from '#shared/ai/provider-defaults';
import type { ProviderApiProtocol, ProviderName } from '#shared/providers';
import type { ExtraHeader } from '#shared/records/provider';

/** How a service is reached, and what its models are called. */
export interface ServiceConnection {
  /**
   * Not unique among the presets: the gateway, the LiteLLM proxy and the local servers are all
   * CUSTOM.
   */
  readonly providerName: ProviderName;
  readonly apiProtocol: ProviderApiProtocol;
  /**
   * `presetOf` compares this as exact text with an address it has tidied. A preset has to write
   * its own with `localhost` and with no slash at the end, or it is not found by address.
   */
  readonly baseUrl: string;
  readonly chatPath: string;
  /**
   * Empty for Anthropic, whose preset names no path for a list of models.
   */
  readonly modelsPath: string;
  readonly extraHeaders: readonly ExtraHeader[];
  readonly apiKeyHeader: string;
  readonly apiKeyPrefix: string;
  /** The first one is the default. */
  readonly models: readonly string[];
}

/** A ready-made connection to a well-known service. Every field stays editable. */
export interface ProviderPreset {
  /**
   * Other code refers to presets by this text: `PRESET_OF_PROVIDER`, the 'litellm' test in
   * `isFree` and the 'openai-compatible' test in `providerLabel`. It is typed as a plain string,
   * so the compiler does not notice when a renamed id leaves one of them behind.
   */
  readonly id: string;
  readonly label: string;
  readonly description: string;
  readonly values: ServiceConnection;
}

const BEARER = { apiKeyHeader: 'Authorization', apiKeyPrefix: 'Bearer' };
/**
 * Ollama, Gemini and the local servers use this pair; it says only that the preset names no header
 * for a key.
 */
const NO_KEY = { apiKeyHeader: '', apiKeyPrefix: '' };

/** What most services have in common. */
function openAiCompatible(
  providerName: ProviderName,
  baseUrl: string,
  models: readonly string[],
  auth = BEARER,
): ServiceConnection {
  // Spreading `auth` sets the header and its prefix together, so the two come from the same pair.
  return {
    providerName,
    apiProtocol: 'OPENAI_COMPATIBLE',
    baseUrl,
    chatPath: '/chat/completions',
    modelsPath: '/models',
    extraHeaders: [],
    ...auth,
    models,
  };
}

/** A server on this machine that takes no key, and calls its model whatever one likes. */
const localServer = (port: number) =>
  openAiCompatible('CUSTOM', `http://localhost:${port}/v1`, ['local-model'], NO_KEY);

/**
 * Searches take the first match, so no two entries may share both kind and address: the later one
 * could not be found by them. The order is also what the test of `isFree` expects.
 */
export const ProviderPresets: readonly ProviderPreset[] = [
  {
    id: 'ollama-native',
    label: 'Ollama native',
    description: 'Local Ollama server using /api/chat and /api/tags.',
    values: {
      providerName: 'OLLAMA',
      apiProtocol: 'OLLAMA_NATIVE',
      baseUrl: DEFAULT_OLLAMA_BASE_URL,
      chatPath: '/api/chat',
      modelsPath: '/api/tags',
      extraHeaders: [],
      ...NO_KEY,
      models: ['llama3.1'],
    },
  },
  {
    id: 'openai',
    label: 'OpenAI',
    description: 'OpenAI v1 chat completions API.',
    values: openAiCompatible('OPENAI', DEFAULT_BASE_URLS.OPENAI, ['gpt-4o-mini']),
  },
  {
    id: 'groq',
    label: 'Groq',
    description: 'Groq OpenAI-compatible API.',
    values: openAiCompatible('GROQ', DEFAULT_BASE_URLS.GROQ, ['llama-3.3-70b-versatile']),
  },
  {
    id: 'anthropic',
    label: 'Anthropic',
    description: 'Anthropic Messages API.',
    values: {
      providerName: 'ANTHROPIC',
      apiProtocol: 'ANTHROPIC',
      baseUrl: DEFAULT_BASE_URLS.ANTHROPIC,
      chatPath: '/messages',
      modelsPath: '',
      extraHeaders: [],
      apiKeyHeader: 'x-api-key',
      apiKeyPrefix: '',
      models: ['claude-3-5-sonnet-latest'],
    },
  },
  {
    id: 'gemini',
    label: 'Gemini',
    description: 'Google Gemini Generative Language API.',
    values: {
      providerName: 'GEMINI',
      apiProtocol: 'GEMINI',
      baseUrl: DEFAULT_BASE_URLS.GEMINI,
      chatPath: '',
      modelsPath: '/models',
      extraHeaders: [],
      ...NO_KEY,
      models: [],
    },
  },
  {
    id: 'mistral',
    label: 'Mistral',
    description: 'Mistral AI API.',
    values: openAiCompatible('MISTRAL', DEFAULT_BASE_URLS.MISTRAL, ['mistral-large-latest']),
  },
  {
    id: 'cohere',
    label: 'Cohere',
    description: 'Cohere API.',
    // Its own API answers in another shape; this one is made for the shared protocol.
    values: openAiCompatible('COHERE', DEFAULT_BASE_URLS.COHERE, ['command-r-plus-08-2024']),
  },
  {
    id: 'deepseek',
    label: 'DeepSeek',
    description: 'DeepSeek API.',
    values: openAiCompatible('DEEPSEEK', 'https://api.deepseek.com', ['deepseek-chat']),
  },
  {
    id: 'together',
    label: 'Together AI',
    description: 'Together AI API.',
    values: openAiCompatible('TOGETHER', DEFAULT_BASE_URLS.TOGETHER, [
      'meta-llama/Meta-Llama-3.1-70B-Instruct-Turbo',
    ]),
  },
  {
    id: 'openai-compatible',
    label: 'OpenAI-compatible gateway',
    description:
      'Generic gateway such as NIM, internal proxy, hosted Ollama, or custom chat completions.',
    values: openAiCompatible('CUSTOM', DEFAULT_BASE_URLS.CUSTOM, ['gpt-4o-mini']),
  },
  {
    id: 'lm-studio',
    label: 'LM Studio',
    description: 'Local LM Studio server on port 1234.',
    values: localServer(1234),
  },
  {
    id: 'llama-cpp',
    label: 'llama.cpp server',
    description:
      'Local llama.cpp server (llama-server) running a GGUF model, e.g. downloaded from Hugging Face.',
    values: localServer(8080),
  },
  {
    id: 'text-generation-webui',
    label: 'text-generation-webui',
    description:
      'Local text-generation-webui server (oobabooga) with its OpenAI-compatible API enabled.',
    values: localServer(5000),
  },
  {
    id: 'openrouter',
    label: 'OpenRouter',
    description: 'OpenRouter OpenAI-compatible API.',
    values: openAiCompatible('OPENROUTER', DEFAULT_BASE_URLS.OPENROUTER, ['openai/gpt-4o-mini']),
  },
  {
    id: 'litellm',
    label: 'LiteLLM proxy',
    description: 'Local or hosted LiteLLM proxy.',
    values: openAiCompatible('CUSTOM', 'http://localhost:4000/v1', ['gpt-4o-mini']),
  },
  {
    id: 'vllm',
    label: 'vLLM server',
    description: 'Local vLLM OpenAI-compatible server.',
    values: localServer(8000),
  },
];

/**
 * A new `ProviderName` does not compile until it has an entry here. The ids themselves are not
 * checked against the table.
 */
const PRESET_OF_PROVIDER: Readonly<Record<ProviderName, string>> = {
  OLLAMA: 'ollama-native',
  OPENAI: 'openai',
  GROQ: 'groq',
  ANTHROPIC: 'anthropic',
  GEMINI: 'gemini',
  MISTRAL: 'mistral',
  COHERE: 'cohere',
  DEEPSEEK: 'deepseek',
  OPENROUTER: 'openrouter',
  TOGETHER: 'together',
  CUSTOM: 'openai-compatible',
};

/**
 * For CUSTOM this gives the generic gateway, even when the address is that of LM Studio. Use
 * `presetOf` where the address is known.
 */
export function presetIdForProviderName(providerName: ProviderName): string {
  return PRESET_OF_PROVIDER[providerName];
}

/** The preset that an agent was made of. Those of kind CUSTOM are told apart by their address. */
export function presetOf({
  providerName,
  baseUrl,
}: Pick<ServiceConnection, 'providerName' | 'baseUrl'>): ProviderPreset | undefined {
  const address = baseUrl.trim().replace('//127.0.0.1', '//localhost').replace(/\/+$/, '');
  return (
    ProviderPresets.find(
      ({ values }) => values.providerName === providerName && values.baseUrl === address,
    ) ?? ProviderPresets.find(({ id }) => id === presetIdForProviderName(providerName))
  );
}

/** Models on this computer cost nothing. The LiteLLM proxy asks services elsewhere, which do. */
export const isFree = (provider: Parameters<typeof presetOf>[0]): boolean =>
  isOnThisComputer(provider) && presetOf(provider)?.id !== 'litellm';
