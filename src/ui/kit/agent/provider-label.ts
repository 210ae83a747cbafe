/*
 * Turns a provider's name into its display spelling; the record type makes a name without an entry
 * here a compile error.
 */
import type { ProviderName } from '#shared/providers';

/** How the services spell themselves. */
const LABELS: Record<ProviderName, string> = {
  OLLAMA: 'Ollama',
  GROQ: 'Groq',
  OPENAI: 'OpenAI',
  ANTHROPIC: 'Anthropic',
  GEMINI: 'Gemini',
  MISTRAL: 'Mistral',
  COHERE: 'Cohere',
  DEEPSEEK: 'DeepSeek',
  OPENROUTER: 'OpenRouter',
  TOGETHER: 'Together AI',
  CUSTOM: 'Custom',
};

export const providerLabel = ({ providerName }: { providerName: ProviderName }): string =>
  LABELS[providerName];
