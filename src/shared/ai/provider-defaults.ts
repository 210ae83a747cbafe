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

interface ProtocolPaths {
  readonly chat: string | null;
  readonly models: string | null;
}

/** Null where a protocol makes its own paths or has no list of models. */
const DEFAULT_PATHS: Readonly<Record<ProviderApiProtocol, ProtocolPaths>> = {
  OLLAMA_NATIVE: { chat: '/api/chat', models: '/api/tags' },
  OPENAI_COMPATIBLE: { chat: '/chat/completions', models: '/models' },
  ANTHROPIC: { chat: '/messages', models: null },
  GEMINI: { chat: null, models: '/models' },
  CUSTOM_JSON: { chat: null, models: null },
};

export function defaultChatPath(protocol: ProviderApiProtocol): string | null {
  return DEFAULT_PATHS[protocol].chat;
}

export function defaultModelsPath(protocol: ProviderApiProtocol): string | null {
  return DEFAULT_PATHS[protocol].models;
}
