import type { ProviderConfig } from '#shared/records/provider';

import { standIn } from '../standin';

interface OrganizationContext {
  readonly inOrganization: boolean;
  readonly organizationName: string | null;
  readonly stale: boolean;
  readonly agents: readonly ProviderConfig[];
}

export const organizationContextService = standIn('The organization context', () => ({
  /** Whether an organization sets up the AI agents of this computer. */
  isManaged: (): boolean => false,
  current: (): OrganizationContext => ({
    inOrganization: false,
    organizationName: null,
    stale: false,
    agents: [],
  }),
  start(): void {},
  stop(): void {},
}));
