import { DEFAULT_MODELS } from '#shared/ai/provider-defaults';
import type { ProviderName } from '#shared/providers';
import type { StoredProvider } from '#shared/records/provider';

/** What the names of models that accept images hold. */
const VISION_NAMES: Readonly<Partial<Record<ProviderName, RegExp>>> = {
  OPENAI: /gpt-4o|gpt-4\.1|vision|o3|o4/i,
  ANTHROPIC: /claude/i,
  GEMINI: /gemini/i,
  GROQ: /vision|llama-?3\.2.*(?:11b|90b)|scout|maverick/i,
  OLLAMA: /llava|moondream|minicpm-v|vision|gemma3/i,
};
const OTHER_VISION_NAMES = /vision|multimodal|vl/i;

export function isVisionModel(provider: ProviderName, model: string | null | undefined): boolean {
  return (VISION_NAMES[provider] ?? OTHER_VISION_NAMES).test(model ?? '');
}

/** Whether images can be sent to the model, or else to the provider's default model. */
export function providerSupportsVision(
  provider: Pick<StoredProvider, 'providerName' | 'model' | 'modelClassifications'>,
  model?: string | null,
): boolean {
  const judged = model || provider.model || DEFAULT_MODELS[provider.providerName];
  const approved = provider.modelClassifications[judged] ?? [];
  return approved.length > 0
    ? approved.includes('vision')
    : isVisionModel(provider.providerName, judged);
}
