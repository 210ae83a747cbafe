import type { ApiParameter } from '#shared/records/api-endpoint';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';

const PLACEHOLDER = '[configure in target environment]';
const SECRET_NAME = /authorization|api[-_ ]?key|token|secret|cookie|password/i;
const SECRET_REFERENCE = /\{\{\s*secrets\./;

/** An imported API as a release holds it: without any credential. */
export interface PortableIntegration extends StoredApiIntegration {
  readonly authValue: null;
  /** Whether it works only after somebody has set its credentials in the new place. */
  readonly credentialRequired: boolean;
}

export function toPortableIntegration(integration: StoredApiIntegration): PortableIntegration {
  let credentialRequired = integration.authType !== 'none';

  const withoutSecrets = (
    pairs: readonly ApiParameter[],
    isSecret = ({ key }: ApiParameter) => SECRET_NAME.test(key),
  ): ApiParameter[] =>
    pairs.map((pair) => {
      if (!isSecret(pair) || SECRET_REFERENCE.test(pair.value)) return pair;
      credentialRequired = true;
      return { ...pair, value: PLACEHOLDER };
    });

  const headers = withoutSecrets(integration.headers);
  const endpoints = integration.endpoints.map((endpoint) => {
    const { headers, params, pathParameters, cookies } = endpoint;
    return {
      ...endpoint,
      ...(headers && { headers: withoutSecrets(headers) }),
      ...(params && { params: withoutSecrets(params) }),
      ...(pathParameters && { pathParameters: withoutSecrets(pathParameters) }),
      // Any cookie can be that of a session.
      ...(cookies && { cookies: withoutSecrets(cookies, ({ value }) => value !== '') }),
    };
  });
  return { ...integration, authValue: null, headers, endpoints, credentialRequired };
}
