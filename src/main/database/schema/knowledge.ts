import type { KnowledgeDocument } from '#shared/records/knowledge';

import { flag, integer, storedTable, text } from '../table';

export const knowledgeDocuments = storedTable('knowledge_documents', 'knowledge', {
  id: text('PRIMARY KEY'),
  title: text('NOT NULL'),
  source: text("NOT NULL DEFAULT 'manual'").of<KnowledgeDocument['source']>(),
  uri: text(),
  /** The same source always has the same key, so that it is never taken in twice. */
  sourceKey: text(),
  sourceFingerprint: text(),
  tags: text("NOT NULL DEFAULT '[]'"),
  chunkCount: integer('NOT NULL DEFAULT 0'),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
  indexStatus: text("NOT NULL DEFAULT 'not_indexed'"),
  contentVersion: integer('NOT NULL DEFAULT 1'),
  /** The content that the active build was made from. */
  indexedContentVersion: integer(),
  /** The newest build begun. */
  indexVersion: integer('NOT NULL DEFAULT 0'),
  /** The build that answers questions. */
  activeIndexVersion: integer(),
  indexedAt: text(),
  indexAttemptedAt: text(),
  indexError: text(),
  /** Model and provider of the active build. */
  indexEmbeddingModel: text(),
  indexEmbeddingProviderId: text(),
  /** The user's choice for the next build. */
  embeddingProviderId: text(),
  embeddingModel: text(),
  enhanceWithAi: flag('NOT NULL DEFAULT 1'),
  /** Passages in a word-for-word answer; 0 means every match. */
  verbatimPassageLimit: integer('NOT NULL DEFAULT 3'),
}).withIndexes({
  idx_knowledge_documents_source_key: 'UNIQUE (source_key) WHERE source_key IS NOT NULL',
});

export const knowledgeChunks = storedTable('knowledge_chunks', 'knowledge', {
  id: text('PRIMARY KEY'),
  documentId: text('NOT NULL'),
  ordinal: integer('NOT NULL DEFAULT 0'),
  content: text('NOT NULL'),
  /** What stood between it and the passage before, when both are of one paragraph. */
  gap: text(),
  embedding: text(),
  createdAt: text('NOT NULL'),
}).withIndexes({
  idx_knowledge_chunks_doc: '(document_id)',
  idx_knowledge_chunks_doc_ord: '(document_id, ordinal)',
});
