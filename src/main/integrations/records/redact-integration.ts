import type { ApiIntegration } from '#shared/records/integration';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';

/** The only form in which a connector leaves this process: without its credential. */
export function redactIntegration(integration: StoredApiIntegration): ApiIntegration {
  const hasCredential = Boolean(integration.authValue?.trim());
  return { ...integration, authValue: null, hasCredential };
}
