import { defaultProtocol } from '#shared/ai/provider-defaults';
import type { ProviderConfig, ProviderStats } from '#shared/records/provider';

/** Screens call a provider that is set up an agent. */
export type Agent = ProviderConfig;

export function protocolOf({ apiProtocol, providerName }: Agent): string {
  return apiProtocol ?? defaultProtocol(providerName);
}

/** How the agent's key travels, in a few words. */
export function authText(agent: Agent): string {
  if (protocolOf(agent) === 'GEMINI' && !agent.apiKeyHeader) return 'key in the address';
  return [agent.apiKeyHeader, agent.apiKeyPrefix].filter(Boolean).join(' ') || 'none';
}

const compact = new Intl.NumberFormat(undefined, {
  notation: 'compact',
  maximumFractionDigits: 1,
});

/** 1234567 is "1.2M". */
export const formatTokens = (tokens: number): string => compact.format(tokens);

/** The share of calls that failed. Runs are those that did not. */
export function errorRate({ runs, errors }: Pick<ProviderStats, 'runs' | 'errors'>): string {
  const share = errors === 0 ? 0 : errors / (runs + errors);
  return share.toLocaleString(undefined, { style: 'percent', maximumFractionDigits: 1 });
}
