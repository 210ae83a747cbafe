/*
 * Gathers what the rest of the app does with AI providers behind one object: storing, testing,
 * choosing a default, removing and resolving them for a call. Much of it is passed straight to
 * other modules; the methods written out here tie a change in the repository to its audit entry
 * and to the event that tells listeners to read again. They write first and publish afterwards, so
 * whoever reacts to an event finds the new state.
 */
import { IPC_EVENTS } from '#shared/channels';
import type { ModelCapability, ProviderConfig } from '#shared/records/provider';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { providerRepo } from '../database/repos/provider-repo';
import { policyService } from '../policy/policy-service';
import { testAndRefresh, testDraft, testProvider } from './connection-test';
import { resolveActive, resolveFailoverChain, resolveForPurpose } from './failover-chain';
import { clearRateLimitState } from './gateway/provider-throttle';
import { listProviders } from './list-providers';
import type { ProviderInput } from './provider-input';
import {
  adoptInstalledOllamaModels,
  markModelUnavailable,
  persistTestModels,
  syncOllamaModelsForBaseUrl,
} from './provider-models';
import { resolveProvider } from './resolve-provider';
import { saveProvider } from './save-provider';

const log = createLogger('provider-service');

/** The AI providers that the user set up; screens call them agents. */
export const providerService = {
  list: listProviders,

  /**
   * Stores a provider and returns it as listed. A new key opens another account, perhaps with other
   * models, so they are read again in the background.
   */
  upsert(input: ProviderInput): ProviderConfig | undefined {
    const id = saveProvider(input);
    // An empty key counts as none, so an ordinary edit starts no test.
    if (input.apiKey) {
      // Not awaited, so a slow or failing test cannot hold up or undo the save. The `catch` keeps
      // a failure from becoming an unhandled rejection.
      providerService
        .refreshModels(id)
        .catch((error) => log.warn('Model refresh after key change failed', { id, error }));
    }
    return findListed(id);
  },

  async refreshModels(id: string): Promise<void> {
    await testAndRefresh(id);
  },
  testAndRefresh,
  persistTestModels,
  markModelUnavailable,
  syncOllamaModelsForBaseUrl,
  adoptInstalledOllamaModels,

  /** Records what the user approved one model for. An empty list takes the approval back. */
  setModelClassifications(
    id: string,
    model: string,
    classifications: readonly ModelCapability[],
  ): ProviderConfig {
    const provider = findConfigured(id);
    const name = model.trim();
    if (!provider.models.includes(name)) {
      throw new Error(`${name} is not one of this agent's models.`);
    }
    const capabilities = [...new Set(classifications)];
    // The repository gets the whole map. The spread carries over the other models, and the name
    // comes last so that it replaces its former entry.
    providerRepo.setModelClassifications(id, {
      ...provider.modelClassifications,
      [name]: capabilities,
    });
    recordAudit({
      action: 'Model Classified',
      newValue: { provider: provider.providerName, model: name, classifications: capabilities },
    });
    eventBus.publish(IPC_EVENTS.providersUpdated, { id });
    // Read again, because `provider` still holds the state before the change.
    return findConfigured(id);
  },

  /** Makes it the user's default provider. */
  activate(id: string): ProviderConfig[] {
    const row = providerRepo.get(id);
    if (!row) throw new Error(`Provider not found: ${id}`);
    const { providerName, model } = row;
    // Throws when the policy denies it, and so has to come before the write: the former default
    // then stays in place.
    policyService.assert({
      action: 'provider.use',
      context: { providerId: id, providerName, model: model ?? undefined },
    });
    providerRepo.setActive(id);
    recordAudit({ action: 'Provider Changed', newValue: { activeProviderId: id } });
    eventBus.publish(IPC_EVENTS.providersUpdated, { id });
    return listProviders();
  },

  /** The first of the others takes the place of a default provider. */
  remove(id: string): ProviderConfig[] {
    // Has to be read before the row is gone, or nobody would know that a successor is needed.
    const wasActive = providerRepo.get(id)?.active;
    providerRepo.remove(id);
    clearRateLimitState(id);
    const [first] = providerRepo.list();
    // With a, b and c stored and c the default, removing c makes a the default. After the last one
    // there is no successor to set.
    if (wasActive && first) providerRepo.setActive(first.id);
    recordAudit({ action: 'Provider Removed', oldValue: { id } });
    eventBus.publish(IPC_EVENTS.providersUpdated, { id });
    return listProviders();
  },

  resolve: resolveProvider,
  resolveActive,
  resolveFailoverChain,
  resolveForPurpose,
  test: testProvider,
  testDraft,
};

function findListed(id: string): ProviderConfig | undefined {
  return listProviders().find((provider) => provider.id === id);
}

function findConfigured(id: string): ProviderConfig {
  const provider = findListed(id);
  if (!provider) throw new Error('This agent is no longer configured.');
  return provider;
}
