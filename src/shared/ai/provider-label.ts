import type { ProviderConfig } from '#shared/records/provider';

import { presetOf } from '#shared/ai/provider-presets';

/** The service that the agent uses. A server of the user's own goes by its address. */
export function providerLabel({
  providerName,
  baseUrl = '',
}: Pick<ProviderConfig, 'providerName'> & Partial<Pick<ProviderConfig, 'baseUrl'>>): string {
  if (providerName === 'OLLAMA') return 'Ollama';
  const preset = presetOf({ providerName, baseUrl });
  if (preset && preset.id !== 'openai-compatible') return preset.label;
  return URL.parse(baseUrl)?.host || 'Custom agent';
}
