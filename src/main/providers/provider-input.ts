import type { AgentPolicy } from '#shared/agent/policy';
import type { StoredProvider } from '#shared/records/provider';

/** What is left out keeps its stored value, the key above all. Without an id it is a new provider. */
export interface ProviderInput
  extends
    Pick<StoredProvider, 'providerName' | 'baseUrl'>,
    Partial<Omit<StoredProvider, 'providerName' | 'baseUrl' | 'hasApiKey'>> {
  readonly apiKey?: string;
  readonly agenticPolicy?: AgentPolicy;
}
