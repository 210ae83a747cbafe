/*
 * Turns the settings of a provider into labelled rows for the result of a connection test. It
 * sends nothing: the values come from the settings, or from the protocol's defaults where a path
 * is empty.
 */
import { defaultChatPath, defaultModelsPath } from '#shared/ai/provider-defaults';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProviderTestResult } from '#shared/records/provider';

export type Diagnostic = NonNullable<ProviderTestResult['diagnostics']>[number];

/** How the provider is set up, without its key. */
export function describeSetUp(provider: ResolvedProvider): Diagnostic[] {
  const { apiProtocol, chatPath, modelsPath, apiKeyHeader, apiKeyPrefix } = provider;
  // A header "Authorization" with the prefix "Bearer" gives "Authorization / Bearer"; without a
  // prefix, the header stands alone.
  const auth = [apiKeyHeader, apiKeyPrefix].filter(Boolean).join(' / ');
  // A row with a blank name is no header and is not counted. Only the number is shown, not the
  // values.
  const headers = provider.extraHeaders.filter(({ key }) => key.trim());
  return [
    { label: 'Protocol', value: apiProtocol, status: 'ok' },
    { label: 'Base URL', value: provider.baseUrl },
    {
      label: 'Chat path',
      value: chatPath || defaultChatPath(apiProtocol) || 'protocol-specific',
    },
    {
      label: 'Models path',
      value: modelsPath || defaultModelsPath(apiProtocol) || 'not available',
    },
    { label: 'Model', value: provider.model || 'not configured' },
    { label: 'Auth', value: apiKeyHeader ? auth : 'none or URL key' },
    { label: 'Extra headers', value: String(headers.length) },
    provider.allowInsecureTls
      ? { label: 'TLS', value: 'self-signed allowed', status: 'warn' }
      : { label: 'TLS', value: 'standard verification', status: 'ok' },
  ];
}
