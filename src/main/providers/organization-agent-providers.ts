import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { oneOf } from '#shared/one-of';
import { PROVIDER_API_PROTOCOLS, PROVIDER_NAMES } from '#shared/providers';
import type { OrganizationAgent } from '#shared/records/organization';
import type { ProviderConfig } from '#shared/records/provider';

import { getAgenticPolicyForProvider } from '../policy/stored-policies';
import { accountIdentity, CREDENTIAL_HEADER, MACHINE_HEADER } from '../core/account';
import { parseModels, toStoredProvider } from '../database/repos/provider-repo';
import { CLOUD_ADDRESS } from '../network/cloud-address';
import { organizationContextService } from '../organization/organization-context-service';

/** They say who this computer is. An organization cannot set them. */
const RESERVED_HEADERS = [CREDENTIAL_HEADER, MACHINE_HEADER].map((name) => name.toLowerCase());

/**
 * The agents of the user's organization. While there is one, they take the place of the user's own.
 * The cloud service passes their calls on, with the keys of the organization, which stay there.
 */
export const organizationAgentProviders = {
  isManaged: (): boolean => organizationContextService.isManaged(),

  list(): ProviderConfig[] {
    const { agents, organizationName } = organizationContextService.current();
    return agents.map((agent) => ({
      ...toProvider(agent),
      rateLimitedUntil: null,
      agenticPolicy: getAgenticPolicyForProvider(agent.id),
      managedByOrganization: true,
      organizationName,
    }));
  },

  /** The agent ready to be called in the name of the signed-in account. */
  resolve(id: string): ResolvedProvider | null {
    const agent = organizationContextService.current().agents.find((one) => one.id === id);
    const credential = accountIdentity.current()?.credential;
    if (!agent || !credential) return null;
    const { hasApiKey: _, active: __, ...provider } = toProvider(agent);
    return {
      ...provider,
      apiKey: credential.code,
      extraHeaders: [{ key: MACHINE_HEADER, value: credential.machineId }],
    };
  },
};

function toProvider(agent: OrganizationAgent) {
  const { id, modelsJson, model } = agent;
  const provider = toStoredProvider({
    id,
    providerName: oneOf(agent.providerName, PROVIDER_NAMES, 'CUSTOM'),
    apiProtocol: null,
    baseUrl: `${CLOUD_ADDRESS}/api/v1/desktop/organization/agents/${encodeURIComponent(id)}`,
    chatPath: '/chat',
    modelsPath: agent.modelsPath ? '/models' : null,
    extraHeaders: agent.extraHeadersJson,
    allowInsecureTls: false,
    encryptedApiKey: null,
    apiKeyHeader: CREDENTIAL_HEADER,
    apiKeyPrefix: null,
    model,
    // Without a readable list there is the model alone.
    models: parseModels(modelsJson, null).length > 0 ? modelsJson : null,
    requestsPerMinute: agent.requestsPerMinute,
    tokensPerMinute: agent.tokensPerMinute,
    rateLimitMaxWaitMinutes: null,
    customRequestTemplate: null,
    customResponseTextPath: null,
    customPromptTokensPath: null,
    customCompletionTokensPath: null,
    active: agent.enabled,
    purposes: agent.purposesJson,
    declaredEmbeddingModel: false,
    modelClassifications: agent.modelClassificationsJson,
  });
  return {
    ...provider,
    apiProtocol: oneOf(agent.apiProtocol, PROVIDER_API_PROTOCOLS, 'OPENAI_COMPATIBLE'),
    allowInsecureTls: false,
    hasApiKey: agent.hasApiKey,
    extraHeaders: provider.extraHeaders.filter(
      ({ key }) => !RESERVED_HEADERS.includes(key.toLowerCase()),
    ),
  };
}
