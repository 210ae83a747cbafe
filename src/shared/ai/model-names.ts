import { sanitizeModelNames, type ProviderName } from '#shared/providers';

/** Gemini lists its models with this in front of their names, and takes them without. */
const GEMINI_PREFIX = /^models\//i;

const NOT_FOR_TEXT = /embedding|image|veo|lyria|tts|audio|live|robotics|computer-use|omni|aqa/;

/** The name as the provider's calls want it. */
export function normalizeProviderModel(provider: ProviderName, model: string): string {
  const name = model.trim();
  return provider === 'GEMINI' ? name.replace(GEMINI_PREFIX, '') : name;
}

/** The valid names, each once; for Gemini only the models that answer with text. */
export function normalizeProviderModels(
  provider: ProviderName,
  models: readonly string[],
): string[] {
  const names = sanitizeModelNames(models.map((model) => normalizeProviderModel(provider, model)));
  return provider === 'GEMINI' ? names.filter(isLikelyGeminiGenerationModel) : names;
}

export function isLikelyGeminiGenerationModel(model: string): boolean {
  const name = model.toLowerCase();
  return /^(?:gemini|gemma)-/.test(name) && !NOT_FOR_TEXT.test(name);
}

/** A tag of a local model with its version: "phi4" and "phi4:latest" name the same one. */
export function canonicalOllamaTag(tag: string): string {
  const name = tag.trim();
  // A colon further left belongs to the port of a registry.
  return name.slice(name.lastIndexOf('/') + 1).includes(':') ? name : `${name}:latest`;
}
