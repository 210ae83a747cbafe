import { modelHasClassification } from '#shared/ai/model-capabilities';
import { normalizeProviderModel, normalizeProviderModels } from '#shared/ai/model-names';
import { IPC_EVENTS } from '#shared/channels';
import type { ProviderTestResult, StoredProvider } from '#shared/records/provider';

import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { providerRepo } from '../database/repos/provider-repo';
import { withDefaults } from './provider-defaults';
import { saveProvider } from './save-provider';

// The models of providers as they change without the user saving them.

const log = createLogger('provider-service');

/**
 * Keeps the models that answered a test. When none did, only those go that the test ruled out: the
 * others may answer the next time. A test chats, which tells nothing of models for embeddings.
 */
export function persistTestModels(id: string, result: ProviderTestResult): void {
  const provider = findStored(id);
  if (!provider) return;
  const namesOf = (models: readonly string[] = []) =>
    normalizeProviderModels(provider.providerName, models);
  const unavailable = namesOf(result.unavailableModels);
  const available = (model: string) => !unavailable.includes(model);
  const answered = namesOf(result.models).filter(available);
  if (answered.length === 0 && unavailable.length === 0) return;
  const stays = (model: string) =>
    modelHasClassification(provider.modelClassifications, model, 'embedding') ||
    (answered.length === 0 && available(model));
  const models = [...new Set([...answered, ...provider.models.filter(stays)])];
  const removed = provider.models.filter((model) => !models.includes(model)).length;
  log.info('Model list refreshed', { id, models: models.length, removed });
  storeModels(provider, models);
}

/** Takes a model away that a call proved to be gone. */
export function markModelUnavailable(id: string, model: string, reason: string): void {
  const provider = findStored(id);
  if (!provider) return;
  const { providerName, models } = provider;
  const gone = normalizeProviderModel(providerName, model);
  if (!models.includes(gone)) return;
  const remaining = models.filter((name) => name !== gone);
  log.warn('Removed unavailable model from provider', {
    id,
    providerName,
    model: gone,
    reason,
    remaining: remaining.length,
  });
  storeModels(provider, remaining);
}

/** Follows a pull or a delete on a local runtime, for every provider that uses it. */
export function syncOllamaModelsForBaseUrl(
  baseUrl: string,
  tag: string,
  action: 'add' | 'remove',
): void {
  const model = tag.trim();
  for (const provider of providersOfRuntime(baseUrl)) {
    const { id, models } = provider;
    if (models.includes(model) === (action === 'add')) continue;
    const changed = action === 'add' ? [...models, model] : models.filter((name) => name !== model);
    log.info('Synced Ollama model for provider row', { id, model, action });
    storeModels(provider, changed);
  }
}

/**
 * Adds the models that a local runtime has to every provider that uses it, and returns those that
 * were new. It removes none: a runtime that is starting up lists no models either.
 */
export function adoptInstalledOllamaModels(
  baseUrl: string,
  installedTags: readonly string[],
): string[] {
  const installed = normalizeProviderModels('OLLAMA', installedTags);
  const adopted = providersOfRuntime(baseUrl).flatMap((provider) => {
    const additions = installed.filter((model) => !provider.models.includes(model));
    if (additions.length === 0) return [];
    log.info('Adopted installed Ollama models into provider row', { id: provider.id, additions });
    storeModels(provider, [...provider.models, ...additions]);
    return additions;
  });
  return [...new Set(adopted)];
}

/** The default model stays if it can. */
function storeModels(provider: StoredProvider, models: readonly string[]): void {
  const { id, providerName, baseUrl, model } = provider;
  const kept = model && models.includes(model) ? model : models[0];
  saveProvider({ id, providerName, baseUrl, models, model: kept });
  eventBus.publish(IPC_EVENTS.providersUpdated, { id });
}

/** None for an agent of an organization. */
function findStored(id: string): StoredProvider | undefined {
  return storedProviders().find((provider) => provider.id === id);
}

function providersOfRuntime(baseUrl: string): StoredProvider[] {
  return storedProviders().filter(
    (provider) =>
      provider.providerName === 'OLLAMA' && addressOf(provider.baseUrl) === addressOf(baseUrl),
  );
}

function storedProviders(): StoredProvider[] {
  return providerRepo.list().map(withDefaults);
}

function addressOf(baseUrl: string): string {
  return baseUrl.trim().replace(/\/+$/, '').toLowerCase();
}
