/**
 * Lists the known providers and API protocols as constants that also yield their union types, and
 * checks and tidies model names.
 */
export const PROVIDER_NAMES = [
  'OLLAMA',
  'GROQ',
  'OPENAI',
  'ANTHROPIC',
  'GEMINI',
  'MISTRAL',
  'COHERE',
  'DEEPSEEK',
  'OPENROUTER',
  'TOGETHER',
  'CUSTOM',
] as const;
export type ProviderName = (typeof PROVIDER_NAMES)[number];

export const PROVIDER_API_PROTOCOLS = [
  'OLLAMA_NATIVE',
  'OPENAI_COMPATIBLE',
  'ANTHROPIC',
  'GEMINI',
  'CUSTOM_JSON',
] as const;
export type ProviderApiProtocol = (typeof PROVIDER_API_PROTOCOLS)[number];

/** Surrounding blanks do not count. */
export function isValidModelName(name: string): boolean {
  // The length of 2 to 120 is measured after trimming.
  return /^[A-Za-z0-9_./:@-]{2,120}$/.test(name.trim());
}

/** The valid names, trimmed, each once, in the given order. */
export function sanitizeModelNames(names: readonly string[]): string[] {
  // Trimming must precede the Set, or "llama3" and " llama3 " would both stay.
  return [...new Set(names.filter(isValidModelName).map((name) => name.trim()))];
}
