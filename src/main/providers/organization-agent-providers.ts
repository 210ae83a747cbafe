import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProviderConfig } from '#shared/records/provider';

import { organizationContextService } from '../organization/organization-context-service';
import { standIn } from '../standin';

/** The agents of the user's organization. While there is one, they take the place of the user's own. */
export const organizationAgentProviders = standIn('Agents of an organization', () => ({
  isManaged: () => organizationContextService.isManaged(),
  list: (): readonly ProviderConfig[] => [],
  resolve: (_id: string): ResolvedProvider | null => null,
}));
