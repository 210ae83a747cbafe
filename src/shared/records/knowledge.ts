export const KNOWLEDGE_INDEX_STATUSES = [
  'not_indexed',
  'queued',
  'indexing',
  'indexed',
  /** The content or the embedding model changed since the index was built. */
  'reindex_required',
  'failed',
] as const;
export type KnowledgeIndexStatus = (typeof KNOWLEDGE_INDEX_STATUSES)[number];

/** Only documents in one of these states answer questions. */
export const RETRIEVABLE_KNOWLEDGE_STATUSES: readonly KnowledgeIndexStatus[] = ['indexed'];

/** The most passages of a word-for-word answer. */
export const VERBATIM_PASSAGE_LIMIT_MAX = 20;

/** A text that questions are answered from. */
export interface KnowledgeDocument {
  readonly id: string;
  readonly title: string;
  readonly source: 'manual' | 'file' | 'url' | 'lesson';
  readonly uri: string | null;
  /** The same source always has the same key, so that it is never taken in twice. */
  readonly sourceKey: string | null;
  /** Tells whether the source changed since it was taken in. */
  readonly sourceFingerprint: string | null;
  readonly tags: readonly string[];
  readonly chunkCount: number;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly index: KnowledgeIndexState;
  /** The user's choice for the next index; none leaves it to the settings. */
  readonly embeddingSelection: EmbeddingSelection | null;
  /** A model writes the answer from the passages; else they are given word for word. */
  readonly enhanceWithAi: boolean;
  /** Passages in a word-for-word answer; 0 means every match. */
  readonly verbatimPassageLimit: number;
}

/** How the search index of a document stands. Each build has a number of its own. */
export interface KnowledgeIndexState {
  readonly status: KnowledgeIndexStatus;
  readonly contentVersion: number;
  /** The content that the active build was made from. */
  readonly indexedContentVersion: number | null;
  /** The newest build begun. */
  readonly indexVersion: number;
  /** The build that answers questions. */
  readonly activeIndexVersion: number | null;
  readonly indexedAt: string | null;
  readonly indexAttemptedAt: string | null;
  readonly indexError: string | null;
  readonly indexEmbeddingModel: string | null;
  readonly indexEmbeddingProviderId: string | null;
}

export interface EmbeddingSelection {
  readonly providerId: string;
  readonly model: string;
}

/** A passage of a document. */
export interface KnowledgeChunkEntry {
  readonly id: string;
  readonly documentId: string;
  readonly title: string;
  readonly source: KnowledgeDocument['source'];
  /** Place in the document, from 0. */
  readonly ordinal: number;
  readonly content: string;
  readonly embedding: readonly number[] | null;
}
