import type { KnowledgeDocument } from '#shared/records/knowledge';

/** Documents that one question can search together, as one model has indexed them all. */
export interface KnowledgeCollection {
  readonly id: string;
  readonly providerId: string;
  readonly model: string;
  readonly documents: readonly KnowledgeDocument[];
}

export const isIndexed = ({ index }: KnowledgeDocument): boolean => index.status === 'indexed';

/** By the name of the model. A document that is alone with its model is in none. */
export function collectionsOf(
  documents: readonly KnowledgeDocument[],
): readonly KnowledgeCollection[] {
  const groups = Map.groupBy(documents.filter(isIndexed), ({ index }) => {
    const providerId = index.indexEmbeddingProviderId?.trim();
    const model = index.indexEmbeddingModel?.trim();
    if (!providerId || !model) return '';
    return `embedding-group:${encodeURIComponent(providerId)}:${encodeURIComponent(model)}`;
  });
  return [...groups]
    .filter(([id, { length }]) => id && length > 1)
    .map(([id, members]) => ({
      id,
      providerId: members[0]?.index.indexEmbeddingProviderId?.trim() ?? '',
      model: members[0]?.index.indexEmbeddingModel?.trim() ?? '',
      documents: members,
    }))
    .sort((one, other) => one.model.localeCompare(other.model));
}
