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

/** Whether questions find a document. Its present text is found while a better build is made. */
export function isRetrievable({ index }: KnowledgeDocument): boolean {
  const { status, activeIndexVersion, indexedContentVersion, contentVersion } = index;
  if (status !== 'queued' && status !== 'indexing') {
    return RETRIEVABLE_KNOWLEDGE_STATUSES.includes(status);
  }
  return activeIndexVersion !== null && indexedContentVersion === contentVersion;
}

/** The most passages of a word-for-word answer. */
export const VERBATIM_PASSAGE_LIMIT_MAX = 20;

/** The most files that one call takes in. */
export const MOST_FILES_AT_ONCE = 80;

/** The longest text that one document holds. */
export const MAX_KNOWLEDGE_CHARACTERS = 2_000_000;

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

/** A document with its whole text. */
export interface KnowledgeDocumentText extends KnowledgeDocument {
  readonly content: string;
}

/** An embedding model that an agent offers. */
export interface EmbeddingModelOption extends EmbeddingSelection {
  readonly label: string;
  readonly providerLabel: string;
}

/** The index build of a document that a question may search, and the model that its vectors are of. */
export interface RetrievalScope {
  readonly documentId: string;
  readonly indexVersion: number;
  /** Absent when the build knows words only. */
  readonly embeddingSelection?: EmbeddingSelection;
}

/** A passage that fits a question. The higher the score, the better; 0 stands for a mere filler. */
export interface KnowledgeHit {
  readonly documentId: string;
  readonly title: string;
  readonly source: KnowledgeDocument['source'];
  readonly content: string;
  readonly score: number;
}

/**
 * What found the passages: meaning and words, words alone, or nothing, in which case the beginnings
 * of the documents asked for may stand in ("padded").
 */
export type RetrievalMode = 'semantic' | 'lexical' | 'padded' | 'none';

/** How far the import of a text or of files has come. */
export interface KnowledgeImportProgress {
  readonly operationId: string;
  readonly stage: 'preparing' | 'chunking' | 'persisting' | 'indexing' | 'complete';
  readonly percent: number;
  readonly message: string;
  readonly chunks?: number;
}

export interface KnowledgeIndexProgress {
  readonly documentId: string;
  readonly status: Extract<KnowledgeIndexStatus, 'queued' | 'indexing' | 'indexed' | 'failed'>;
  /** How many are done. */
  readonly chunks: number;
  readonly totalChunks: number;
  readonly message: string;
}

export interface IndexBuildOutcome {
  readonly documentId: string;
  readonly state: KnowledgeIndexState;
  /** The build answers questions from now on. */
  readonly activated: boolean;
  /** Why it does not, for the user. */
  readonly error?: string;
}

export interface IndexPendingSummary {
  readonly indexed: number;
  readonly failed: number;
  /** Documents that were removed before their turn. */
  readonly skipped: number;
}

/** Whether passages can be found by their meaning. By their words they always are. */
export interface VectorIndexAvailability {
  readonly available: boolean;
  readonly reason: string | null;
  readonly unsupportedPlatform: boolean;
}

/** A file, or a part of one, that was not taken in. */
export interface SkippedFile {
  readonly path: string;
  readonly reason: string;
}
