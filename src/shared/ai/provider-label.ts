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

/**
 * What messages and logs call a service: by its kind, as "OPENAI". Of a server of the user's own the
 * kind says nothing, so it goes by its label.
 */
export function serviceName(provider: Parameters<typeof providerLabel>[0]): string {
  return provider.providerName === 'CUSTOM' ? providerLabel(provider) : provider.providerName;
}
