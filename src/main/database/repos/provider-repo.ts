import { normalizeModelClassifications } from '#shared/ai/model-capabilities';
import { oneOf } from '#shared/one-of';
import {
  isValidModelName,
  PROVIDER_API_PROTOCOLS,
  PROVIDER_NAMES,
  sanitizeModelNames,
} from '#shared/providers';
import {
  AGENT_PURPOSES,
  type AgentPurpose,
  type ExtraHeader,
  type ModelClassifications,
  type StoredProvider,
} from '#shared/records/provider';

import { getDb, safeParse, withTransaction } from '../client';
import { providers } from '../schema/providers';
import type { RecordOf } from '../table';
import { openText } from './sealed-text';
import { sealHeaders } from './typed-keys';

/** A provider as stored, with its encrypted key. */
export type ProviderRow = RecordOf<typeof providers>;

/** The columns that hold JSON, as the values they stand for. */
type ProviderLists = Pick<
  StoredProvider,
  'extraHeaders' | 'models' | 'purposes' | 'modelClassifications'
>;

export type ProviderInput = Pick<ProviderRow, 'id' | 'providerName' | 'baseUrl'> &
  Partial<Omit<ProviderRow, keyof ProviderLists>> &
  Partial<ProviderLists>;

export const providerRepo = {
  /** Stores a provider. A stored one keeps the key, the limits and the like that the input lacks. */
  upsert(provider: ProviderInput): void {
    const models = sanitizeModelNames(provider.models ?? []);
    getDb().upsert(providers, {
      ...provider,
      apiProtocol: provider.apiProtocol ?? null,
      chatPath: provider.chatPath ?? null,
      modelsPath: provider.modelsPath ?? null,
      model: parseDefaultModel(provider.model, models),
      models: JSON.stringify(models),
      extraHeaders: JSON.stringify(sealHeaders(provider.extraHeaders ?? [])),
      purposes: JSON.stringify(provider.purposes ?? []),
      allowInsecureTls: provider.allowInsecureTls ?? false,
      declaredEmbeddingModel: provider.declaredEmbeddingModel ?? false,
      modelClassifications: JSON.stringify(
        normalizeModelClassifications(provider.modelClassifications, models),
      ),
    });
  },

  get: (id: string): ProviderRow | null => getDb().one(providers, { id }),

  /** The user's default provider. */
  getActive: (): ProviderRow | null => getDb().one(providers, { active: true }),

  /** In the order in which they were added. */
  list: (): StoredProvider[] =>
    getDb()
      .list(providers, { order: ['rowid asc'] })
      .map(toStoredProvider),

  /** Writes what the models may be used for, and nothing else. */
  setModelClassifications(id: string, classifications: ModelClassifications): void {
    const row = providerRepo.get(id);
    if (!row) return;
    const models = safeParse<string[]>(row.models, []);
    getDb().update(
      providers,
      { id },
      {
        modelClassifications: JSON.stringify(
          normalizeModelClassifications(classifications, models),
        ),
      },
    );
  },

  /** Makes this provider the default one, and no other. */
  setActive: (id: string): void =>
    withTransaction(() => {
      getDb().update(providers, {}, { active: false });
      getDb().update(providers, { id }, { active: true });
    }),

  remove: (id: string): void => void getDb().delete(providers, { id }),
};

/** The same provider without its key, and with its lists readable. */
export function toStoredProvider({ encryptedApiKey, ...row }: ProviderRow): StoredProvider {
  const models = parseModels(row.models, row.model);
  return {
    ...row,
    // A newer Orvane may have stored kinds that this one doesn't know.
    providerName: oneOf(row.providerName, PROVIDER_NAMES, 'CUSTOM'),
    apiProtocol: PROVIDER_API_PROTOCOLS.find((known) => known === row.apiProtocol) ?? null,
    hasApiKey: Boolean(encryptedApiKey),
    extraHeaders: parseExtraHeaders(row.extraHeaders),
    purposes: parseAgentPurposes(row.purposes),
    models,
    model: parseDefaultModel(row.model, models),
    modelClassifications: normalizeModelClassifications(
      safeParse<unknown>(row.modelClassifications, {}),
      models,
    ),
  };
}

/** The valid names of the stored list, or the default model where no list is stored. */
export function parseModels(json: string | null, defaultModel: string | null): string[] {
  const stored = safeParse<unknown>(json, null);
  const names = Array.isArray(stored) ? stored : [defaultModel];
  return sanitizeModelNames(names.filter((name) => typeof name === 'string'));
}

/** Keys from before they were sealed are plain. */
export function parseExtraHeaders(json: string | null): ExtraHeader[] {
  const stored = safeParse<unknown>(json, []);
  return (Array.isArray(stored) ? stored : [])
    .filter((header) => typeof header?.key === 'string' && typeof header.value === 'string')
    .map(({ key, value }: ExtraHeader) => ({
      key: key.trim(),
      value: openText(value, `Header ${key} of an agent`) ?? '',
    }))
    .filter(({ key }) => key);
}

/** The known purposes of the stored list, each once. */
function parseAgentPurposes(json: string | null): AgentPurpose[] {
  const stored = safeParse<unknown>(json, []);
  const names = (Array.isArray(stored) ? stored : []).flatMap((item) =>
    AGENT_PURPOSES.filter((purpose) => purpose === item),
  );
  return [...new Set(names)];
}

/** The model itself when its name is valid, else the first of the list. */
export function parseDefaultModel(
  model: string | null | undefined,
  models: readonly string[],
): string | null {
  return model && isValidModelName(model) ? model : (models[0] ?? null);
}
