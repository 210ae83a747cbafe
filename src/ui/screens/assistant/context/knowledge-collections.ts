import type { KnowledgeDocument } from '#shared/records/knowledge';

/** Documents that one question can search together, as one model has indexed them all. */
export interface KnowledgeCollection {
  readonly id: string;
  readonly providerId: string;
  readonly model: string;
  readonly documents: readonly KnowledgeDocument[];
}

export const isIndexed = ({ index }: KnowledgeDocument): boolean => index.status === 'indexed';

/**
 * By the name of the model. Of a document that only its words find for now, it is the one that was
 * chosen for it. A document that is alone with its model is in none.
 */
export function collectionsOf(
  documents: readonly KnowledgeDocument[],
): readonly KnowledgeCollection[] {
  const groups = Map.groupBy(documents.filter(isIndexed), (document) => {
    const { providerId, model } = modelOf(document);
    if (!providerId || !model) return '';
    return `embedding-group:${encodeURIComponent(providerId)}:${encodeURIComponent(model)}`;
  });
  return [...groups]
    .filter(([id, { length }]) => id && length > 1)
    .map(([id, members]) => ({
      id,
      providerId: '',
      model: '',
      ...(members[0] && modelOf(members[0])),
      documents: members,
    }))
    .sort((one, other) => one.model.localeCompare(other.model));
}

function modelOf({ index, embeddingSelection }: KnowledgeDocument) {
  const { indexEmbeddingProviderId: providerId, indexEmbeddingModel: model } = index;
  if (!model && embeddingSelection) return embeddingSelection;
  return { providerId: providerId?.trim() ?? '', model: model?.trim() ?? '' };
}
