import { isLoopbackHost } from '#shared/network/hosts';
import type { ProviderApiProtocol, ProviderName } from '#shared/providers';

export const DEFAULT_OLLAMA_BASE_URL = 'http://localhost:11434';

export const DEFAULT_BASE_URLS: Readonly<Record<ProviderName, string>> = {
  OLLAMA: DEFAULT_OLLAMA_BASE_URL,
  GROQ: 'https://api.groq.com/openai/v1',
  OPENAI: 'https://api.openai.com/v1',
  ANTHROPIC: 'https://api.anthropic.com/v1',
  GEMINI: 'https://generativelanguage.googleapis.com/v1beta',
  MISTRAL: 'https://api.mistral.ai/v1',
  COHERE: 'https://api.cohere.ai/compatibility/v1',
  DEEPSEEK: 'https://api.deepseek.com/v1',
  OPENROUTER: 'https://openrouter.ai/api/v1',
  TOGETHER: 'https://api.together.xyz/v1',
  // For the user to replace.
  CUSTOM: 'https://api.example.com/v1',
};

interface AuthHeader {
  readonly header: string | null;
  /** Stands before the key, with a space between them. */
  readonly prefix: string | null;
}

const BEARER: AuthHeader = { header: 'Authorization', prefix: 'Bearer' };
const NO_HEADER: AuthHeader = { header: null, prefix: null };

/** How a provider wants its key. Gemini takes it in the address. */
export const DEFAULT_AUTH_HEADERS: Readonly<Record<ProviderName, AuthHeader>> = {
  OLLAMA: NO_HEADER,
  GROQ: BEARER,
  OPENAI: BEARER,
  ANTHROPIC: { header: 'x-api-key', prefix: null },
  GEMINI: NO_HEADER,
  MISTRAL: BEARER,
  COHERE: BEARER,
  DEEPSEEK: BEARER,
  OPENROUTER: BEARER,
  TOGETHER: BEARER,
  CUSTOM: BEARER,
};

/** What a provider without any model is judged by. None of these is ever called. */
export const DEFAULT_MODELS: Readonly<Record<ProviderName, string>> = {
  OLLAMA: 'llama3.1',
  GROQ: 'llama-3.3-70b-versatile',
  OPENAI: 'gpt-4o-mini',
  ANTHROPIC: 'claude-3-5-sonnet-latest',
  GEMINI: 'gemini-pro-latest',
  MISTRAL: 'mistral-large-latest',
  COHERE: 'command-r-plus',
  DEEPSEEK: 'deepseek-chat',
  OPENROUTER: 'openai/gpt-4o-mini',
  TOGETHER: 'meta-llama/Llama-3.3-70B-Instruct-Turbo',
  CUSTOM: 'gpt-4o-mini',
};

export function defaultProtocol(provider: ProviderName): ProviderApiProtocol {
  if (provider === 'OLLAMA') return 'OLLAMA_NATIVE';
  return provider === 'ANTHROPIC' || provider === 'GEMINI' ? provider : 'OPENAI_COMPATIBLE';
}

/** What everybody knows of a protocol; how it is spoken, only the AI worker does. */
interface ProtocolFacts {
  /** Null where a protocol makes its own path. */
  readonly chatPath: string | null;
  /** Null where it has no list of models, or none at a path of its own. */
  readonly modelsPath: string | null;
  /** What failures call its providers, where only one kind of provider speaks it. */
  readonly speaker?: string;
}

const PROTOCOLS: Readonly<Record<ProviderApiProtocol, ProtocolFacts>> = {
  OLLAMA_NATIVE: { chatPath: '/api/chat', modelsPath: '/api/tags', speaker: 'Ollama' },
  OPENAI_COMPATIBLE: { chatPath: '/chat/completions', modelsPath: '/models' },
  ANTHROPIC: { chatPath: '/messages', modelsPath: null, speaker: 'ANTHROPIC' },
  GEMINI: { chatPath: null, modelsPath: '/models', speaker: 'GEMINI' },
  CUSTOM_JSON: { chatPath: null, modelsPath: null },
};

/** Such a runtime takes its time, and reads less at once than its models could. */
export const isLocalRuntime = (provider: {
  readonly providerName: ProviderName;
  readonly apiProtocol: ProviderApiProtocol;
}): boolean => provider.providerName === 'OLLAMA' || provider.apiProtocol === 'OLLAMA_NATIVE';

/** What such an agent is told stays on this machine, whatever program answers. */
export function isOnThisComputer({ baseUrl }: { readonly baseUrl?: string | null }): boolean {
  const host = URL.parse(baseUrl ?? '')?.hostname;
  return host !== undefined && isLoopbackHost(host);
}

export function defaultChatPath(protocol: ProviderApiProtocol): string | null {
  return PROTOCOLS[protocol].chatPath;
}

export function defaultModelsPath(protocol: ProviderApiProtocol): string | null {
  return PROTOCOLS[protocol].modelsPath;
}

export function onlySpeakerOf(protocol: ProviderApiProtocol): string | undefined {
  return PROTOCOLS[protocol].speaker;
}
