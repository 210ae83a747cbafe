/*
 * Checks which addresses count as staying on this computer, then the two descriptions that rest on
 * that answer: the data routes and the provider rows. The functions under test take plain values,
 * so no setup is needed.
 */
import type { ProviderConfig } from '#shared/records/provider';

import { buildDataPosture } from './data-posture';
import { isLocalEndpoint } from './local-endpoint';
import { trustProviderRows } from './trust-provider-row';

it.each([
  [undefined, true],
  ['HTTP://LocalHost:11434/v1', true],
  ['localhost:11434', true],
  ['http://127.0.0.1', true],
  ['http://[::1]:8080/', true],
  ['FILE:///models/one', true],
  ['http://192.168.1.5:11434', false],
  ['https://localhost.example.com', false],
  ['https://api.example.com/v1?next=http://localhost', false],
  ['https://localhost@api.example.com', false],
  ['http://[2001:db8::10]/', false],
  ['http://', false],
])('%s stays on this computer: %s', (address, isLocal) => {
  expect(isLocalEndpoint(address)).toBe(isLocal);
});

it('tells all destinations of the data, and which of them leave this computer', () => {
  // An empty baseUrl stands for the provider's default address, so PV1 is local while PV2, of the
  // same kind, is not.
  const posture = buildDataPosture(
    [
      { id: 'PV1', providerName: 'OLLAMA', baseUrl: '' },
      { id: 'PV2', providerName: 'OLLAMA', baseUrl: 'http://192.168.1.5:11434' },
      { id: 'PV3', providerName: 'OPENAI', baseUrl: '' },
    ],
    3,
    true,
  );
  expect(posture.routes.map(({ id, type }) => [id, type])).toEqual([
    ['prov-PV1', 'local_offline'],
    ['prov-PV2', 'cloud_hosted'],
    ['prov-PV3', 'cloud_hosted'],
    ['mcp-connectors', 'external_mcp'],
    ['webhook-relay', 'webhook_relay'],
  ]);
  // Local are PV1 and the MCP route; PV2, PV3 and the relay go out.
  expect(posture).toMatchObject({ localOnlyCount: 2, cloudOutboundCount: 3, allLocal: false });
  expect(buildDataPosture()).toMatchObject({ totalRoutes: 0, allLocal: true });
});

it('promises encryption and privacy only where they hold', () => {
  // The cast lets a test give only the fields it cares about. These providers have no id, so the
  // rows are compared by classification and isConfigured.
  const provider = (change: Partial<ProviderConfig>) =>
    ({ providerName: 'CUSTOM', hasApiKey: false, ...change }) as ProviderConfig;
  const rows = trustProviderRows([
    provider({ providerName: 'OLLAMA', baseUrl: 'http://localhost:11434' }),
    provider({ baseUrl: 'http://192.168.1.5:8080' }),
    provider({ providerName: 'OPENAI', baseUrl: 'https://api.openai.com/v1' }),
  ]);
  expect(rows.map((row) => [row.classification, row.isConfigured])).toEqual([
    ['local', true],
    ['exposed', true],
    ['cloud', false],
  ]);
  expect(trustProviderRows([]).map(({ id }) => id)).toEqual(['ollama', 'openai']);
});
