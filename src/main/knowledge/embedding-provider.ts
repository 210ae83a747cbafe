import { modelHasClassification, classificationInUse } from '#shared/ai/model-capabilities';
import { canonicalOllamaTag } from '#shared/ai/model-names';
import { serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { EmbeddingModelOption, EmbeddingSelection } from '#shared/records/knowledge';
import type { ProviderConfig } from '#shared/records/provider';

import { createLogger } from '../core/logger';
import { createAiGateway } from '../providers/gateway/ai-gateway';
import { providerService } from '../providers/provider-service';
import { getSettings } from '../settings/settings';

/** The most texts in one call to a model. */
const MAX_EMBED_BATCH = 32;

const logger = createLogger('embedding-provider');

/** The models that can embed, those of the user's default agent first. */
export function listInstalledEmbeddingModels(): EmbeddingModelOption[] {
  const providers = providerService.list();
  const anyModel = !classificationInUse(providers);
  const options = providers
    .toSorted((one, other) => Number(other.active) - Number(one.active))
    .flatMap((provider) => {
      const resolved = providerService.resolve(provider.id);
      if (!resolved || !canEmbed(resolved)) return [];
      return [...new Set(resolved.models)]
        .filter((model) => anyModel || isMadeToEmbed(provider, model))
        .map((model) => ({
          providerId: provider.id,
          model,
          label: model,
          providerLabel: labelOf(provider),
        }));
    });
  return options;
}

const canEmbed = ({ apiProtocol }: ResolvedProvider) =>
  apiProtocol === 'OLLAMA_NATIVE' || apiProtocol === 'OPENAI_COMPATIBLE';

const isMadeToEmbed = ({ modelClassifications }: ProviderConfig, model: string) =>
  modelHasClassification(modelClassifications, model, 'embedding');

function labelOf(provider: ProviderConfig): string {
  if (provider.providerName === 'OLLAMA') return 'Local Ollama';
  if (provider.managedByOrganization) return provider.organizationName || 'Organization Agent';
  return `${serviceName(provider)} · Remote`;
}

/** The choice with the model's name as it is listed; fails when nobody offers that model. */
export function validateEmbeddingSelection({
  providerId,
  model,
}: EmbeddingSelection): EmbeddingSelection {
  const provider = providerService.resolve(providerId);
  const offered = listInstalledEmbeddingModels()
    .filter((option) => option.providerId === providerId)
    .map((option) => option.model);
  const listed = provider && findModel({ ...provider, models: offered }, model);
  if (!listed) {
    throw new Error(
      'That embedding model is no longer available or is not classified for embeddings. Choose an available model and try again.',
    );
  }
  return { providerId, model: listed };
}

/** The model as its provider lists it. A local runtime knows "bge" and "bge:latest" as one. */
function findModel(
  { providerName, models }: Pick<ResolvedProvider, 'providerName' | 'models'>,
  model: string,
): string | undefined {
  if (models.includes(model)) return model;
  if (providerName !== 'OLLAMA') return undefined;
  return models.find((listed) => canonicalOllamaTag(listed) === canonicalOllamaTag(model));
}

/**
 * The model for documents whose user chose none: that of the settings, or else the first that is
 * made for it. Null when there is none: such documents are found by their words.
 */
export function defaultEmbeddingSelection(): EmbeddingSelection | null {
  const { embeddingModel } = getSettings();
  const providers = new Map(providerService.list().map((provider) => [provider.id, provider]));
  const options = listInstalledEmbeddingModels();
  const found =
    options.find(({ model }) => model === embeddingModel) ??
    options.find(({ providerId, model }) => {
      const provider = providers.get(providerId);
      return provider && isMadeToEmbed(provider, model);
    });
  return found ? { providerId: found.providerId, model: found.model } : null;
}

export interface EmbeddingOptions {
  /** Hears after each call how many texts are done. What it throws ends the work. */
  readonly onBatch?: (done: number) => void;
  readonly signal?: AbortSignal;
}

/** One vector for each text, all of one width. Failures are told in sentences for the user. */
export async function getEmbeddings(
  texts: readonly string[],
  { providerId, model: wanted }: EmbeddingSelection,
  { onBatch, signal }: EmbeddingOptions = {},
): Promise<Float32Array[]> {
  if (texts.length === 0) return [];
  const provider = providerService.resolve(providerId);
  if (!provider) {
    throw new Error(
      'The selected embedding Agent is no longer available. Choose another model and retry.',
    );
  }
  const { providerName } = provider;
  const model = findModel(provider, wanted);
  if (!model) {
    throw new Error(
      providerName === 'OLLAMA'
        ? `Ollama embedding model "${wanted}" is not installed on this Agent. Choose an installed model and retry.`
        : `Embedding model "${wanted}" is not configured on the selected remote Agent. Choose its configured model and retry.`,
    );
  }
  const gateway = createAiGateway([{ ...provider, model }], { signal });
  const vectors: Float32Array[] = [];
  while (vectors.length < texts.length) {
    const batch = texts.slice(vectors.length, vectors.length + MAX_EMBED_BATCH);
    const { embeddings } = await gateway.embed(batch, model);
    if (embeddings.length !== batch.length) {
      throw new Error(
        `${serviceName(provider)} returned ${embeddings.length} embedding vectors for ${batch.length} inputs.`,
      );
    }
    vectors.push(...embeddings.map((values) => Float32Array.from(values)));
    const width = vectors[0]?.length;
    if (!width || !vectors.every((vector) => vector.length === width && vector.every(isFinite))) {
      logger.warn('Embedding provider returned unusable vectors', { providerName, model });
      throw new Error(
        `${serviceName(provider)} returned an empty, inconsistent, or invalid embedding vector.`,
      );
    }
    onBatch?.(vectors.length);
  }
  return vectors;
}
