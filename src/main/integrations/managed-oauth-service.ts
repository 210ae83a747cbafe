import type { OAuthConnectionStatus } from '#shared/records/integration';

import { standIn } from '../standin';

export const managedOAuthService = standIn('Sign-in to connected services', (missing) => ({
  status: (_integrationId: string): OAuthConnectionStatus => missing(),
  shutdown(): void {},
}));
