import { withoutSecretValues } from '#shared/connectors/secret-values';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';

/** An imported API as a release holds it: without any credential. */
export interface PortableIntegration extends StoredApiIntegration {
  readonly authValue: null;
  /** Whether it works only after somebody has set its credentials in the new place. */
  readonly credentialRequired: boolean;
}

export function toPortableIntegration(integration: StoredApiIntegration): PortableIntegration {
  const { headers, endpoints, hadSecrets } = withoutSecretValues(integration);
  const credentialRequired = hadSecrets || integration.authType !== 'none';
  return { ...integration, authValue: null, headers, endpoints, credentialRequired };
}
