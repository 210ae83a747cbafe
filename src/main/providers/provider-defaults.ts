/*
 * Turns a stored provider, whose fields may be missing or untidy, into one that can be called.
 * `withDefaults` settles the protocol first, since the default paths depend on it, and cleans the
 * models before the classifications that refer to them. The helpers also work alone, for callers
 * that need only models, a path or headers tidied. Nothing here changes its input; each result is
 * a new value.
 */
import { normalizeModelClassifications } from '#shared/ai/model-capabilities';
import { normalizeProviderModels } from '#shared/ai/model-names';
import {
  DEFAULT_AUTH_HEADERS,
  defaultChatPath,
  defaultModelsPath,
  defaultProtocol,
} from '#shared/ai/provider-defaults';
import type { ProviderApiProtocol, ProviderName } from '#shared/providers';
import type { ExtraHeader, StoredProvider } from '#shared/records/provider';

/**
 * Narrows the two fields that a stored provider may leave open, so that code after `withDefaults`
 * needs no fallback for them.
 */
type CompleteProvider = StoredProvider & {
  readonly apiProtocol: ProviderApiProtocol;
  readonly allowInsecureTls: boolean;
};

/** The provider with every default of its kind filled in, and with usable models only. */
export function withDefaults(provider: StoredProvider): CompleteProvider {
  const { providerName } = provider;
  const auth = DEFAULT_AUTH_HEADERS[providerName];
  const apiProtocol = provider.apiProtocol ?? defaultProtocol(providerName);
  const { model, models } = usableModels(provider);
  // The spread comes first, so that the filled-in fields win over the stored ones. The key header
  // and prefix give way to the default only when null or undefined; an empty prefix stays empty.
  return {
    ...provider,
    apiProtocol,
    chatPath: normalizePath(provider.chatPath, defaultChatPath(apiProtocol)),
    modelsPath: normalizePath(provider.modelsPath, defaultModelsPath(apiProtocol)),
    extraHeaders: normalizeHeaders(provider.extraHeaders),
    allowInsecureTls: provider.allowInsecureTls ?? false,
    apiKeyHeader: provider.apiKeyHeader ?? auth.header,
    apiKeyPrefix: provider.apiKeyPrefix ?? auth.prefix,
    model,
    models,
    modelClassifications: normalizeModelClassifications(provider.modelClassifications, models),
  };
}

/** The models that can be called, with one of them as the default. */
export function usableModels({
  providerName,
  model,
  models: named,
}: Pick<StoredProvider, 'providerName' | 'model' | 'models'>) {
  // The default is picked from the cleaned list, never from the names as stored.
  const models = normalizeProviderModels(providerName, named);
  return { model: pickProviderModel(providerName, model, models), models };
}

/** The wanted model if the provider has it, else its first one. */
export function pickProviderModel(
  providerName: ProviderName,
  wanted: string | null | undefined,
  models: readonly string[],
): string | null {
  // The wanted name is cleaned in the same way as the list, or another spelling of a listed model
  // would not be found.
  const [model] = normalizeProviderModels(providerName, wanted ? [wanted] : []);
  // With m1 and m2 listed, wanting m2 gives m2 and wanting m3 gives m1. An empty list gives null.
  return model && models.includes(model) ? model : (models[0] ?? null);
}

export function normalizePath(
  path: string | null | undefined,
  fallback: string | null,
): string | null {
  // A blank path counts as none, and `v1/chat` becomes `/v1/chat`. The fallback is returned as it
  // is, null included.
  const trimmed = path?.trim();
  if (!trimmed) return fallback;
  return trimmed.startsWith('/') ? trimmed : `/${trimmed}`;
}

/** Headers with a name, each name once whatever its case. */
export function normalizeHeaders(headers: readonly ExtraHeader[]): ExtraHeader[] {
  // The first header of a name wins: after `X-Team`, a later `x-team` is dropped with its value.
  // Names are trimmed before they are compared, and the kept one retains its case.
  const known = new Set<string>();
  return headers
    .map(({ key, value }) => ({ key: key.trim(), value }))
    .filter(({ key }) => {
      const name = key.toLowerCase();
      if (!name || known.has(name)) return false;
      known.add(name);
      return true;
    });
}
