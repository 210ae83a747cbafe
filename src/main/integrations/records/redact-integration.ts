import { changeSecretValues, hideValue } from '#shared/connectors/secret-values';
import type { ApiIntegration } from '#shared/records/integration';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';

/** The only form in which a connector leaves this process: without its credential and typed keys. */
export function redactIntegration(integration: StoredApiIntegration): ApiIntegration {
  const hasCredential = Boolean(integration.authValue?.trim());
  return {
    ...integration,
    ...changeSecretValues(integration, hideValue),
    authValue: null,
    hasCredential,
  };
}
