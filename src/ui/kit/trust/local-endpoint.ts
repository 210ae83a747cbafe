import { DEFAULT_BASE_URLS } from '#shared/ai/provider-defaults';
import { isLoopbackHost } from '#shared/network/hosts';
import type { ProviderConfig } from '#shared/records/provider';

/** Whether what is sent to the address stays on this computer. No address means no network. */
export function isLocalEndpoint(address?: string | null): boolean {
  const text = address?.trim().toLowerCase();
  if (!text || /^(file|local):\/\//.test(text)) return true;
  const url = URL.parse(text.includes('://') ? text : `http://${text}`);
  return url !== null && isLoopbackHost(url.hostname);
}

/** Where a provider's requests go. */
export function endpointOf(
  provider: Pick<ProviderConfig, 'providerName'> & { readonly baseUrl?: string | null },
): string {
  return provider.baseUrl || DEFAULT_BASE_URLS[provider.providerName];
}
