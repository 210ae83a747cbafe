import type { ProviderConfig } from '#shared/records/provider';

import { standIn } from '../standin';

interface Provider {
  readonly id: string;
}

export const providerService = standIn('Setting up AI agents', (missing) => {
  const later = (..._request: unknown[]): never => missing();
  return {
    /** The usable agents, the preferred first. */
    resolveFailoverChain: (): Provider[] => [],
    list: (): ProviderConfig[] => [],
    upsert: later,
    testAndRefresh: later,
    activate: later,
    remove: later,
    setModelClassifications: later,
  };
});
