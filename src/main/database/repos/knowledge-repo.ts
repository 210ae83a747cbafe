import { oneOf } from '#shared/one-of';
import {
  type EmbeddingSelection,
  KNOWLEDGE_INDEX_STATUSES,
  type KnowledgeChunkEntry,
  type KnowledgeDocument,
  type KnowledgeIndexState,
  isRetrievable,
} from '#shared/records/knowledge';

import { Id } from '../../core/ids';
import { getDb, getRawDb, now, safeParse, toJson, withTransaction } from '../client';
import { knowledgeChunks, knowledgeDocuments } from '../schema/knowledge';
import { integer, type RecordOf, table, text } from '../table';

type DocumentRow = RecordOf<typeof knowledgeDocuments>;

type Described = Pick<KnowledgeDocument, 'title' | 'tags'>;
type Sourced = Partial<Pick<KnowledgeDocument, 'uri' | 'sourceKey' | 'sourceFingerprint'>>;
type Answered = Partial<Pick<KnowledgeDocument, 'enhanceWithAi' | 'verbatimPassageLimit'>>;

export type NewKnowledgeDocument = Pick<KnowledgeDocument, 'id' | 'title' | 'source'> &
  Partial<Described> &
  Sourced &
  Answered;

export interface NewKnowledgeChunk {
  readonly content: string;
  readonly gap?: string;
  readonly embedding?: readonly number[] | null;
}

/** A claimed build: its own number, and the content that it must be made from. */
export interface KnowledgeIndexClaim {
  readonly indexVersion: number;
  readonly contentVersion: number;
}

export interface KnowledgeIndexBuild extends KnowledgeIndexClaim {
  readonly embeddingModel?: string | null;
  readonly embeddingProviderId?: string | null;
  /** What the build lacks for now, in a sentence for the user. */
  readonly shortcoming?: string | null;
}

const LATEST_FIRST = ['updatedAt desc', 'rowid desc'] as const;

const chunkEntries = table('chunk_entries', {
  id: text('NOT NULL'),
  documentId: text('NOT NULL'),
  title: text('NOT NULL'),
  source: text('NOT NULL').of<KnowledgeDocument['source']>(),
  ordinal: integer('NOT NULL'),
  content: text('NOT NULL'),
  embedding: text(),
});

const documentTitles = table('document_titles', { id: text('NOT NULL'), title: text('NOT NULL') });

const CHUNK_ENTRIES = `SELECT chunk.*, document.title, document.source FROM knowledge_chunks AS chunk
  JOIN knowledge_documents AS document ON document.id = chunk.document_id`;

/**
 * Documents, their passages, and which build of their search index may be used. A build claims its
 * document, works for as long as it needs, and then serves only if the content is still the same.
 */
export const knowledgeRepo = {
  /** Last changed first. */
  listDocuments: (): KnowledgeDocument[] =>
    getDb().list(knowledgeDocuments, { order: LATEST_FIRST }).map(toDocument),

  /** Of all documents, in no certain order: much less to read than the documents themselves. */
  listTitles: (): RecordOf<typeof documentTitles>[] =>
    getDb().read(documentTitles, 'SELECT id, title FROM knowledge_documents'),

  getDocument: (id: string): KnowledgeDocument | null => find({ id }),

  getBySourceKey: (sourceKey: string): KnowledgeDocument | null => find({ sourceKey }),

  /** Finds documents from before sources had keys. */
  getByUriAndSource: (uri: string, source: KnowledgeDocument['source']): KnowledgeDocument | null =>
    find({ uri, source }),

  /** The whole text. */
  documentContent: (id: string): string =>
    getDb()
      .list(knowledgeChunks, { where: { documentId: id }, order: ['ordinal asc'] })
      .map(({ content, gap }, at) => (at === 0 ? content : `${gap ?? '\n\n'}${content}`))
      .join(''),

  /** The documents that may answer questions. */
  listRetrievable: (): KnowledgeDocument[] => knowledgeRepo.listDocuments().filter(isRetrievable),

  /** The documents whose active build does not fit the model; null stands for none. */
  documentsWithOtherEmbeddingModel: (model: string | null): KnowledgeDocument[] =>
    knowledgeRepo
      .listDocuments()
      .filter(
        ({ index }) => index.activeIndexVersion !== null && index.indexEmbeddingModel !== model,
      ),

  /** In no certain order. */
  allChunks: (): KnowledgeChunkEntry[] =>
    getDb().read(chunkEntries, CHUNK_ENTRIES).map(toChunkEntry),

  chunksForDocument: (documentId: string): KnowledgeChunkEntry[] =>
    getDb()
      .read(
        chunkEntries,
        `${CHUNK_ENTRIES} WHERE chunk.document_id = ? ORDER BY chunk.ordinal`,
        documentId,
      )
      .map(toChunkEntry),

  count: (): number => getDb().count(knowledgeDocuments),

  createDocument({ tags = [], ...document }: NewKnowledgeDocument, chunks: NewKnowledgeChunk[]) {
    const time = now();
    return withTransaction((): KnowledgeDocument => {
      const row = getDb().insert(knowledgeDocuments, {
        ...document,
        tags: JSON.stringify(tags),
        chunkCount: chunks.length,
        createdAt: time,
        updatedAt: time,
      });
      insertChunks(document.id, chunks, time);
      return toDocument(row);
    });
  },

  /** Replaces the content. A build that is under way is then out of date. */
  updateDocument: (
    id: string,
    { tags, ...patch }: Described & Sourced,
    chunks: NewKnowledgeChunk[],
  ): KnowledgeDocument | null =>
    withTransaction(() => {
      const document = find({ id });
      if (!document) return null;
      const time = now();
      getDb().update(
        knowledgeDocuments,
        { id },
        {
          ...patch,
          tags: JSON.stringify(tags),
          chunkCount: chunks.length,
          contentVersion: document.index.contentVersion + 1,
          indexStatus: 'reindex_required',
          indexError: null,
          updatedAt: time,
        },
      );
      getDb().delete(knowledgeChunks, { documentId: id });
      insertChunks(
        id,
        chunks.map(({ content, gap }) => ({ content, gap })),
        time,
      );
      return find({ id });
    }),

  /** Changes how the document is called and answers, without touching content or index. */
  updateDocumentMeta(id: string, { tags, ...patch }: Described & Answered) {
    return change(id, { ...patch, tags: JSON.stringify(tags) });
  },

  /** Chooses the model of the next build. */
  setEmbeddingSelection(id: string, selection?: EmbeddingSelection | null) {
    return change(id, {
      embeddingProviderId: selection?.providerId ?? null,
      embeddingModel: selection?.model ?? null,
    });
  },

  removeDocument: (id: string): void =>
    withTransaction(() => {
      getDb().delete(knowledgeChunks, { documentId: id });
      getDb().delete(knowledgeDocuments, { id });
    }),

  /** Lets the document wait for a build, unless one is at work. */
  markQueued(documentId: string): void {
    getRawDb()
      .prepare(
        `UPDATE knowledge_documents SET index_status = 'queued', index_error = NULL
         WHERE id = ? AND index_status <> 'indexing'`,
      )
      .run(documentId);
  },

  /** Claims the document for a build; null when another build has it, or when it is gone. */
  beginIndexing(documentId: string): KnowledgeIndexClaim | null {
    const [row] = getDb().read(
      knowledgeDocuments,
      `UPDATE knowledge_documents
       SET index_status = 'indexing', index_version = index_version + 1, index_attempted_at = ?,
         index_error = NULL
       WHERE id = ? AND index_status <> 'indexing' RETURNING *`,
      now(),
      documentId,
    );
    return row ? { indexVersion: row.indexVersion, contentVersion: row.contentVersion } : null;
  },

  /** Numbers a build that serves until the claimed one does; null when the text has a build. */
  beginWords(documentId: string): KnowledgeIndexClaim | null {
    const [row] = getDb().read(
      knowledgeDocuments,
      `UPDATE knowledge_documents SET index_version = index_version + 1
       WHERE id = ? AND indexed_content_version IS NOT content_version RETURNING *`,
      documentId,
    );
    return row ? { indexVersion: row.indexVersion, contentVersion: row.contentVersion } : null;
  },

  /** Lets such a build serve. False when the text has changed, or has a build by now. */
  serveWords: (documentId: string, build: KnowledgeIndexClaim): boolean =>
    getRawDb()
      .prepare(
        `UPDATE knowledge_documents SET active_index_version = ?, indexed_content_version = ?,
           index_embedding_model = NULL, index_embedding_provider_id = NULL
         WHERE id = ? AND content_version = ? AND indexed_content_version IS NOT content_version`,
      )
      .run(build.indexVersion, build.contentVersion, documentId, build.contentVersion).changes > 0,

  /** Lets a build serve. False when the content changed since the claim: the build is then useless. */
  activateIndex: (documentId: string, build: KnowledgeIndexBuild): boolean =>
    getDb().update(
      knowledgeDocuments,
      { id: documentId, contentVersion: build.contentVersion },
      {
        indexStatus: 'indexed',
        activeIndexVersion: build.indexVersion,
        indexedContentVersion: build.contentVersion,
        indexEmbeddingModel: build.embeddingModel ?? null,
        indexEmbeddingProviderId: build.embeddingProviderId ?? null,
        indexedAt: now(),
        indexError: build.shortcoming ?? null,
      },
    ) > 0,

  /** The last good build stays untouched. */
  failIndexing(documentId: string, message: string): void {
    getDb().update(
      knowledgeDocuments,
      { id: documentId },
      { indexStatus: 'failed', indexError: message },
    );
  },

  /** Asks for new builds where none is waiting or at work, and tells for how many documents. */
  markReindexRequired(documentIds: readonly string[]): number {
    if (documentIds.length === 0) return 0;
    return getDb().update(
      knowledgeDocuments,
      { id: documentIds, indexStatus: ['indexed', 'failed', 'not_indexed'] },
      { indexStatus: 'reindex_required' },
    );
  },

  /** Ends the claims of an earlier run. Call it before this run makes any, because those end too. */
  releaseInterruptedIndexing: (message: string): number =>
    getDb().update(
      knowledgeDocuments,
      { indexStatus: 'indexing' },
      { indexStatus: 'failed', indexError: message },
    ),
};

function find(where: Partial<DocumentRow>): KnowledgeDocument | null {
  const [row] = getDb().list(knowledgeDocuments, { where, order: LATEST_FIRST, limit: 1 });
  return row ? toDocument(row) : null;
}

function change(id: string, patch: Partial<DocumentRow>): KnowledgeDocument | null {
  getDb().update(knowledgeDocuments, { id }, { ...patch, updatedAt: now() });
  return find({ id });
}

function insertChunks(documentId: string, chunks: NewKnowledgeChunk[], time: string): void {
  const insert = getRawDb().prepare(
    `INSERT INTO knowledge_chunks (id, document_id, ordinal, content, gap, embedding, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  );
  for (const [ordinal, { content, gap = null, embedding }] of chunks.entries()) {
    const id = Id.knowledgeChunk(documentId, ordinal);
    insert.run(id, documentId, ordinal, content, gap, toJson(embedding) ?? null, time);
  }
}

function toDocument(row: DocumentRow): KnowledgeDocument {
  const { id, title, source, uri, sourceKey, sourceFingerprint, chunkCount } = row;
  const { embeddingProviderId: providerId, embeddingModel: model } = row;
  return {
    id,
    title,
    source,
    uri,
    sourceKey,
    sourceFingerprint,
    tags: safeParse<string[]>(row.tags, []),
    chunkCount,
    createdAt: row.createdAt,
    updatedAt: row.updatedAt,
    index: toIndexState(row),
    embeddingSelection: providerId && model ? { providerId, model } : null,
    enhanceWithAi: row.enhanceWithAi,
    verbatimPassageLimit: row.verbatimPassageLimit,
  };
}

/** Says "indexed" only while the active build fits the content. */
function toIndexState(row: DocumentRow): KnowledgeIndexState {
  const { contentVersion, indexedContentVersion, activeIndexVersion } = row;
  const status = oneOf(row.indexStatus, KNOWLEDGE_INDEX_STATUSES, 'not_indexed');
  const isCurrent = activeIndexVersion !== null && indexedContentVersion === contentVersion;
  return {
    status: status === 'indexed' && !isCurrent ? 'reindex_required' : status,
    contentVersion,
    indexedContentVersion,
    indexVersion: row.indexVersion,
    activeIndexVersion,
    indexedAt: row.indexedAt,
    indexAttemptedAt: row.indexAttemptedAt,
    indexError: row.indexError,
    indexEmbeddingModel: row.indexEmbeddingModel,
    indexEmbeddingProviderId: row.indexEmbeddingProviderId,
  };
}

const toChunkEntry = ({
  embedding,
  ...entry
}: RecordOf<typeof chunkEntries>): KnowledgeChunkEntry => ({
  ...entry,
  embedding: embedding ? safeParse<number[]>(embedding, []) : null,
});
