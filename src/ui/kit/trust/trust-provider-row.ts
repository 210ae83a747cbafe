/*
 * Turns the configured AI providers into rows that tell the user how private each connection is.
 * The address of a provider decides its classification, and the classification picks the summary.
 * Without any provider, two fixed examples take their place.
 */
import { DEFAULT_BASE_URLS } from '#shared/ai/provider-defaults';
import { providerLabel } from '#shared/ai/provider-label';
import type { ProviderConfig } from '#shared/records/provider';

import { providerHasCredential } from '../agent/agent-providers';
import { endpointOf, isLocalEndpoint } from './local-endpoint';

/** What the user is told about one AI provider. */
export interface TrustProviderRow {
  readonly id: string;
  readonly name: string;
  /** "exposed" is a cloud address that is reached without encryption. */
  readonly classification: 'local' | 'cloud' | 'exposed';
  /**
   * More than the presence of a key: a local Ollama without one counts as configured, while OpenAI
   * without one does not.
   */
  readonly isConfigured: boolean;
  readonly endpointDescription: string;
  readonly privacySummary: string;
}

/**
 * One text for each classification; the Record type makes the compiler ask for another when a
 * classification is added.
 */
const summaries: Readonly<Record<TrustProviderRow['classification'], string>> = {
  local: 'Runs completely on your local CPU/GPU hardware. No data leaves your machine.',
  cloud: 'Direct encrypted HTTPS connection using your user-provided API key.',
  exposed: 'Your prompts leave this machine without encryption. Use an HTTPS address if you can.',
};

/** What stands there while no provider is set up. */
const samples: readonly TrustProviderRow[] = [
  {
    id: 'ollama',
    name: 'Ollama (Local AI)',
    classification: 'local',
    isConfigured: false,
    endpointDescription: DEFAULT_BASE_URLS.OLLAMA,
    privacySummary: '100% On-Device execution. Zero prompts or completions leave your machine.',
  },
  {
    id: 'openai',
    name: 'OpenAI (Cloud API)',
    classification: 'cloud',
    isConfigured: false,
    endpointDescription: DEFAULT_BASE_URLS.OPENAI,
    privacySummary: 'Direct HTTPS connection to OpenAI using your encrypted API key.',
  },
];

export function trustProviderRows(
  providers: readonly ProviderConfig[],
): readonly TrustProviderRow[] {
  // A single stored provider is enough to make both examples disappear.
  if (providers.length === 0) return samples;
  return providers.map((provider) => {
    const endpoint = endpointOf(provider);
    const classification = classify(endpoint);
    return {
      id: provider.id,
      name: providerLabel(provider),
      classification,
      isConfigured: providerHasCredential(provider),
      endpointDescription: endpoint,
      privacySummary: summaries[classification],
    };
  });
}

function classify(endpoint: string): TrustProviderRow['classification'] {
  if (isLocalEndpoint(endpoint)) return 'local';
  return /^http:/i.test(endpoint.trim()) ? 'exposed' : 'cloud';
}
