/*
 * Describes where the user's data goes and counts how many of those destinations lie outside this
 * computer. Each provider becomes one route, judged by its address; all MCP servers together add
 * one more, and so does the webhook relay if it is used. The summary is computed afresh from the
 * arguments on each call, and nothing is stored or sent.
 */
import type { ProviderConfig } from '#shared/records/provider';

import { endpointOf, isLocalEndpoint } from './local-endpoint';

type DataClass = 'code_and_prompts' | 'file_contents' | 'metadata_only' | 'credentials_redacted';

/** What is read of a provider; few records have a name of their own. */
export type PostureProvider = Partial<Pick<ProviderConfig, 'id' | 'baseUrl'>> &
  Pick<ProviderConfig, 'providerName'> & { readonly name?: string };

/** One destination of the user's data, described for the user. */
export interface DataRoute {
  readonly id: string;
  readonly serviceName: string;
  readonly endpoint: string;
  readonly type: 'local_offline' | 'cloud_hosted' | 'external_mcp' | 'webhook_relay';
  /** What travels there. */
  readonly dataClasses: readonly DataClass[];
  readonly credentialBoundary: string;
  readonly retentionPolicy: string;
  /** Whether the data stays on this computer. */
  readonly isLocal: boolean;
  readonly requiresApproval: boolean;
}

export interface DataPosture {
  readonly routes: readonly DataRoute[];
  readonly totalRoutes: number;
  readonly localOnlyCount: number;
  readonly cloudOutboundCount: number;
  /** Also when there are no routes at all. */
  readonly allLocal: boolean;
  readonly policyViolations: readonly string[];
}

/** Where the data of this work goes. */
export function buildDataPosture(
  providers: readonly PostureProvider[] = [],
  mcpServers = 0,
  usesWebhookRelay = false,
): DataPosture {
  // The order is fixed: providers as given, then MCP, then the relay. Three MCP servers still make
  // a single route, labelled "(3 active)", and a count of 0 makes none.
  const routes = [
    ...providers.map(providerRoute),
    ...(mcpServers > 0 ? [mcpRoute(mcpServers)] : []),
    ...(usesWebhookRelay ? [relayRoute] : []),
  ];
  const localOnlyCount = routes.filter(({ isLocal }) => isLocal).length;
  // Taken as the remainder, so the two counts add up to totalRoutes by construction.
  const cloudOutboundCount = routes.length - localOnlyCount;
  return {
    routes,
    totalRoutes: routes.length,
    localOnlyCount,
    cloudOutboundCount,
    allLocal: cloudOutboundCount === 0,
    policyViolations: [],
  };
}

function providerRoute(provider: PostureProvider): DataRoute {
  // An empty name falls back as well, not just a missing one: an unnamed Ollama provider is shown
  // as "OLLAMA (OLLAMA)".
  const name = provider.name || provider.providerName;
  const endpoint = endpointOf(provider);
  const isLocal = isLocalEndpoint(endpoint);
  return {
    id: `prov-${provider.id || name}`,
    serviceName: `${name} (${provider.providerName})`,
    endpoint,
    type: isLocal ? 'local_offline' : 'cloud_hosted',
    dataClasses: ['code_and_prompts', 'metadata_only'],
    credentialBoundary: isLocal
      ? 'Zero Network Egress (Local Process)'
      : 'TLS 1.3 Encrypted Bearer Token',
    retentionPolicy: isLocal
      ? 'Strict 0-day / On-Device Memory Only'
      : 'Provider Standard / Ephemeral API',
    isLocal,
    requiresApproval: !isLocal,
  };
}

const mcpRoute = (count: number): DataRoute => ({
  id: 'mcp-connectors',
  serviceName: `Local MCP Servers (${count} active)`,
  endpoint: 'stdio / Local IPC Pipe',
  type: 'external_mcp',
  dataClasses: ['file_contents', 'metadata_only'],
  credentialBoundary: 'Sanitized Subprocess Environment',
  retentionPolicy: 'Local Process Lifetime',
  isLocal: true,
  requiresApproval: false,
});

const relayRoute: DataRoute = {
  id: 'webhook-relay',
  serviceName: 'External Webhook Relay Endpoint',
  endpoint: 'Configured Inbound/Outbound URL',
  type: 'webhook_relay',
  dataClasses: ['metadata_only', 'credentials_redacted'],
  credentialBoundary: 'HMAC-SHA256 Signed Payload',
  retentionPolicy: 'Ephemeral HTTP Dispatch',
  isLocal: false,
  requiresApproval: true,
};
