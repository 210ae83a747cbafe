import type { OAuthConnectionStatus } from '#shared/records/integration';

import { standIn } from '../standin';

export const managedOAuthService = standIn('Sign-in to connected services', (missing) => ({
  status: (_integrationId: string): OAuthConnectionStatus => missing(),
  /** A token that is still good, after a refresh when it needs one. */
  getAccessToken: async (_integrationId: string): Promise<string> => missing(),
  shutdown(): void {},
}));
