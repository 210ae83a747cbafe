/*
 * Compiles small manifests and compares the integration, the sign-in settings and the capabilities
 * that result. The first test also passes the integration to the service that stores it, which
 * shows that the two fit together.
 */
import { expect, test } from 'vitest';

import { listing, minimalManifest } from '#shared/connectors/manifest/manifest.fixture';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { apiIntegrationService } from '../api-integration-service';
import { compileConnectorManifest } from './compile-connector-manifest';

// Needed because the first test really stores the integration.
useTemporaryDatabase();

test('makes a connector of a manifest', () => {
  const query = [{ key: 'q', value: '{{ input.q }}' }];
  const { integration, oauth2Config, capabilities } = compileConnectorManifest({
    ...minimalManifest,
    description: 'Sells things.',
    baseUrl: 'https://api.example.com//#docs?',
    permissions: { hosts: ['api.example.com', 'API.example.com'], methods: ['GET', 'POST'] },
    auth: {
      type: 'oauth2',
      oauth2: {
        authorizationUrl: 'https://API.example.com/sign-in',
        tokenUrl: 'https://Id.example.com/token',
        clientId: 'shop',
        scopes: ['read'],
      },
    },
    operations: [{ ...listing, query }],
  });
  expect(apiIntegrationService.upsert(integration)).toMatchObject({
    description: 'Sells things.\n\nPublisher: Example · Connector com.example.shop v1.2.0',
    baseUrl: 'https://api.example.com',
    authType: 'oauth2',
    authHeader: 'Authorization',
    authValue: null,
    endpoints: [{ id: 'list-items', params: query, pathParameters: [], cookies: [] }],
  });
  expect(oauth2Config).toMatchObject({ clientId: 'shop', revocationUrl: null, scopes: ['read'] });
  // Permitted hosts keep their spelling, so two cases of one host both stay. Sign-in hosts arrive
  // in lower case, so just `id.example.com` is added. POST is permitted, but the one operation
  // writes nothing.
  expect(capabilities).toEqual({
    networkHosts: ['api.example.com', 'API.example.com', 'id.example.com'],
    methods: ['GET', 'POST'],
    operationCount: 1,
    writesRemoteData: false,
    usesManagedOAuth: true,
    declaresWebhookTrigger: false,
  });
});

// A bearer token gets the default header, an API key with a query parameter gets no header, and
// basic gets neither.
test.each([
  [{ type: 'bearer' }, 'Authorization', null],
  [{ type: 'api-key', queryParam: 'key' }, null, 'key'],
  [{ type: 'basic' }, null, null],
])('sends the credential of %o where it belongs', (auth, authHeader, authQueryParam) => {
  const { integration, oauth2Config } = compileConnectorManifest({ ...minimalManifest, auth });
  expect(integration).toMatchObject({
    description: 'Publisher: Example · Connector com.example.shop v1.2.0',
    authHeader,
    authQueryParam,
  });
  expect(oauth2Config).toBeNull();
});
