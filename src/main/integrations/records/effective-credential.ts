import { movesElsewhere } from '#shared/connectors/moves-elsewhere';
import type { ApiAuthType } from '#shared/records/integration';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';

interface CredentialChange {
  readonly authType: ApiAuthType;
  readonly baseUrl: string;
  readonly authValue?: string | null | undefined;
  readonly clearCredential?: boolean | undefined;
}

/**
 * The credential that holds after a change: a new one, or else the stored one. That was given for one
 * way to sign in, and for one address.
 */
export function effectiveCredential(
  stored: StoredApiIntegration | null,
  { authType, baseUrl, authValue, clearCredential }: CredentialChange,
): string | null {
  if (authType === 'none' || authType === 'oauth2' || clearCredential) return null;
  if (authValue?.trim()) return authValue.trim();
  if (!stored || stored.authType !== authType || movesElsewhere(stored.baseUrl, baseUrl))
    return null;
  return stored.authValue?.trim() || null;
}
