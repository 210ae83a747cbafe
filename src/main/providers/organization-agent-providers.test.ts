/*
 * Checks how the agents of an organization replace the user's own providers, and how they are
 * called. Each test starts from a mocked organization with two agents, A1 switched on and A2
 * switched off, on top of a temporary database. No account is signed in at the start, so a test
 * that needs a callable agent sets one itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { OrganizationAgent } from '#shared/records/organization';

import { accountIdentity } from '../core/account';
import { useTemporaryDatabase } from '../database/database.fixture';
import { providerRepo } from '../database/repos/provider-repo';
import { organizationContextService } from '../organization/organization-context-service';
import { assertAgentConfigured } from './agent-configured';
import { organizationAgentProviders } from './organization-agent-providers';
import { providerService } from './provider-service';

useTemporaryDatabase();

/**
 * A plain agent that is switched on and has no models; a test states only what differs.
 */
const agent = (changes: Partial<OrganizationAgent>): OrganizationAgent => ({
  id: 'A1',
  providerName: 'OPENAI',
  apiProtocol: null,
  model: null,
  modelsJson: null,
  modelClassificationsJson: null,
  extraHeadersJson: null,
  purposesJson: null,
  modelsPath: null,
  hasApiKey: true,
  enabled: true,
  requestsPerMinute: null,
  tokensPerMinute: null,
  ...changes,
});

beforeEach(() => {
  // Read before the spies are set, so that the mock keeps the real values of the fields it does
  // not override.
  const context = organizationContextService.current();
  vi.spyOn(organizationContextService, 'isManaged').mockReturnValue(true);
  // The first agent carries entries that must be dropped: a classification for m3, which is not in
  // its list, a reserved header in odd case and with spaces, and an unknown purpose. The second
  // has an unknown provider name and an unreadable model list.
  vi.spyOn(organizationContextService, 'current').mockReturnValue({
    ...context,
    inOrganization: true,
    organizationName: 'Team',
    agents: [
      agent({
        modelsJson: '["m1","m2"]',
        modelClassificationsJson: '{"m2":["coding"],"m3":["general"]}',
        extraHeadersJson:
          '[{"key":" x-ORVANE-machine ","value":"other"},{"key":"X-Team","value":"1"}]',
        purposesJson: '["assistant","none"]',
        modelsPath: '/v1/models',
      }),
      agent({ id: 'A2', providerName: 'NEW', model: 'm4', modelsJson: 'no JSON', enabled: false }),
    ],
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  // The account is shared state that restoring the mocks does not reset. Left set, it would break
  // the last test, which begins signed out.
  accountIdentity.set(undefined);
});

test('the agents of an organization take the place of the own ones', () => {
  providerRepo.upsert({ id: 'OWN', providerName: 'OPENAI', baseUrl: 'https://ai.test' });
  const [first, second] = providerService.list();
  // `model` is null in the organization's data, so the first of the list, m1, becomes the default.
  // The models path is the fixed one of the cloud service, not the `/v1/models` that the agent
  // names.
  expect(first).toMatchObject({
    baseUrl: expect.stringMatching(/\/api\/v1\/desktop\/organization\/agents\/A1$/),
    apiProtocol: 'OPENAI_COMPATIBLE',
    chatPath: '/chat',
    modelsPath: '/models',
    extraHeaders: [{ key: 'X-Team', value: '1' }],
    hasApiKey: true,
    active: true,
    model: 'm1',
    models: ['m1', 'm2'],
    modelClassifications: { m2: ['coding'] },
    purposes: ['assistant'],
    managedByOrganization: true,
    organizationName: 'Team',
  });
  // With no readable list the agent's single model, m4, makes up the whole list.
  expect(second).toMatchObject({ providerName: 'CUSTOM', active: false, models: ['m4'] });
  // The own provider is still stored, yet it cannot be reached while the organization manages the
  // agents.
  expect(providerService.resolve('OWN')).toBeNull();
});

test('an agent that the organization has switched off is never asked', () => {
  // Without a credential no agent of an organization resolves, A1 included.
  accountIdentity.set({
    email: 'ada@example.org',
    displayName: 'Ada',
    credential: { code: 'C1', machineId: 'M1' },
  });
  // The chain is asked for A2 itself, but starts with the agent that is switched on.
  expect(providerService.resolveFailoverChain('A2').map(({ id }) => id)).toEqual(['A1']);
  const context = organizationContextService.current();
  // Replaces the value of the spy from `beforeEach`, now with every agent switched off.
  vi.mocked(organizationContextService.current).mockReturnValue({
    ...context,
    agents: context.agents.map((each) => ({ ...each, enabled: false })),
  });
  expect(() => assertAgentConfigured()).toThrow('An administrator can change that');
});

test('calls go out in the name of the account, and not without it', () => {
  expect(organizationAgentProviders.resolve('A1')).toBeNull();
  const credential = { code: 'C1', machineId: 'M1' };
  accountIdentity.set({ email: 'ada@example.org', displayName: 'Ada', credential });
  // The credential code stands in for the key, and the machine header replaces the organization's
  // own headers: X-Team is gone.
  expect(providerService.resolve('A1')).toMatchObject({
    apiKey: 'C1',
    apiKeyHeader: 'X-Orvane-Credential',
    extraHeaders: [{ key: 'X-Orvane-Machine', value: 'M1' }],
    model: 'm1',
  });
});
