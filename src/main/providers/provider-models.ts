import { modelHasClassification } from '#shared/ai/model-capabilities';
import {
  canonicalOllamaTag,
  normalizeProviderModel,
  normalizeProviderModels,
} from '#shared/ai/model-names';
import { providerLabel } from '#shared/ai/provider-label';
import type { ProviderTestResult, StoredProvider } from '#shared/records/provider';

import { createLogger } from '../core/logger';
import { providerRepo } from '../database/repos/provider-repo';
import { notificationService } from '../notifications/notification-service';
import { withDefaults } from './provider-defaults';
import { saveProvider } from './save-provider';

// The models of providers as they change without the user saving them.

const log = createLogger('provider-service');

/**
 * Follows a test: the models that the provider says it does not have go, but for the default one,
 * which is the user's to change. Others may answer the next time, and a test chats, which tells
 * nothing of models for embeddings. New models are the user's to add, since each has to be
 * classified; only a provider without any gets those that answered.
 */
export function persistTestModels(id: string, result: ProviderTestResult): void {
  const provider = findStored(id);
  if (!provider) return;
  const { providerName, model: chosen, models, modelClassifications } = provider;
  const gone = normalizeProviderModels(providerName, result.unavailableModels ?? []).filter(
    (model) =>
      models.includes(model) &&
      model !== chosen &&
      !modelHasClassification(modelClassifications, model, 'embedding'),
  );
  const found = models.length > 0 ? [] : normalizeProviderModels(providerName, result.models ?? []);
  if (gone.length === 0 && found.length === 0) return;
  log.info('Model list refreshed', { id, found: found.length, removed: gone.length });
  changeModels(provider, gone, found);
}

/** Takes a model away that a call proved to be gone. */
export function markModelUnavailable(id: string, model: string, reason: string): void {
  const provider = findStored(id);
  if (!provider) return;
  const { providerName, models } = provider;
  const gone = normalizeProviderModel(providerName, model);
  if (!models.includes(gone)) return;
  log.warn('Removed unavailable model from provider', {
    id,
    providerName,
    model: gone,
    reason,
    remaining: models.length - 1,
  });
  changeModels(provider, [gone]);
}

/** The user always learns what went, whatever window is open. */
function changeModels(
  provider: StoredProvider,
  gone: readonly string[],
  found: readonly string[] = [],
): void {
  const { model, models } = provider;
  const remaining = models.filter((name) => !gone.includes(name));
  storeModels(provider, [...remaining, ...found]);
  if (gone.length === 0) return;
  const [next] = remaining;
  const whatNow = next
    ? `${next} is the default model of this Agent now.`
    : 'Open this Agent and choose another model.';
  void notificationService.dispatch(['toast', 'desktop'], {
    title: `${providerLabel(provider)} no longer has ${gone.join(', ')}`,
    body: `It was removed from the Agent. ${model && gone.includes(model) ? whatNow : ''}`.trim(),
    level: 'warning',
  });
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
    if (hasLocalModel(models, model) === (action === 'add')) continue;
    const changed =
      action === 'add'
        ? [...models, model]
        : models.filter((name) => !hasLocalModel([name], model));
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
    const additions = installed.filter((model) => !hasLocalModel(provider.models, model));
    if (additions.length === 0) return [];
    log.info('Adopted installed Ollama models into provider row', { id: provider.id, additions });
    storeModels(provider, [...provider.models, ...additions]);
    return additions;
  });
  return [...new Set(adopted)];
}

/** Whether the model is among them, by whichever of its names: "phi4" or "phi4:latest". */
function hasLocalModel(models: readonly string[], model: string): boolean {
  const tag = canonicalOllamaTag(model);
  return models.some((name) => canonicalOllamaTag(name) === tag);
}

/** The default model stays if it can. */
function storeModels(provider: StoredProvider, models: readonly string[]): void {
  const { id, providerName, baseUrl, model } = provider;
  const kept = model && models.includes(model) ? model : models[0];
  saveProvider({ id, providerName, baseUrl, models, model: kept });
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
