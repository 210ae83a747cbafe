/*
 * Makes one integration and the state of its OAuth sign-in, as a pair. The two are answered on
 * different channels and belong together through the id, which the sign-in takes from the
 * integration.
 */
import type { ApiIntegration, OAuthConnectionStatus } from '#shared/records/integration';

/** An API whose sign-in ends soon, so that the inbox has something to say. */
export function simulatedIntegration(ago: (hours: number) => string) {
  const integration: ApiIntegration = {
    id: 'integration-1',
    name: 'Customer records',
    category: 'Sales',
    description: 'Looks up customers and their orders.',
    baseUrl: 'https://customers.example/api',
    enabled: true,
    authType: 'oauth2',
    authHeader: null,
    authQueryParam: null,
    authValue: null,
    hasCredential: true,
    headers: [],
    sourceType: 'manual',
    sourceUri: null,
    allowInsecureTls: false,
    endpoints: [],
    createdAt: ago(48),
    updatedAt: ago(48),
  };
  // The negative sixth of an hour puts the end ten minutes after the moment from which `ago`
  // counts. That agrees with 'expiring', a fixed value that does not change as time passes.
  const signIn: OAuthConnectionStatus = {
    integrationId: integration.id,
    state: 'expiring',
    configured: true,
    config: {
      authorizationUrl: 'https://customers.example/authorize',
      tokenUrl: 'https://customers.example/token',
      revocationUrl: null,
      clientId: 'orvane',
      hasClientSecret: false,
      scopes: ['read'],
      extraAuthorizationParams: {},
    },
    expiresAt: ago(-1 / 6),
    grantedScopes: ['read'],
    missingScopes: [],
    hasRefreshToken: false,
    lastRefreshAt: null,
    reconnectRequired: false,
    error: null,
  };
  return { integration, signIn };
}
