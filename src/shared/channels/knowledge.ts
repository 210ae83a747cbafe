/*
 * Declares the calls and progress events for keeping, importing, indexing and searching knowledge
 * documents. File paths come from `selectFiles` or `filesAt` and can then go to `ingestFiles`,
 * which stores them as documents; `indexDocument` and `indexPending` build the index separately.
 * The commands that may index for long name the index progress event in their settings, which ties
 * `commands` to `events`.
 */
import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  type EmbeddingModelOption,
  type IndexBuildOutcome,
  type IndexPendingSummary,
  type KnowledgeDocument,
  type KnowledgeDocumentText,
  type KnowledgeHit,
  type KnowledgeImportProgress,
  type KnowledgeIndexProgress,
  MAX_KNOWLEDGE_CHARACTERS,
  MOST_FILES_AT_ONCE,
  type SkippedFile,
  VERBATIM_PASSAGE_LIMIT_MAX,
  type VectorIndexAvailability,
} from '#shared/records/knowledge';

/**
 * Has to stay above `commands`, which reads `events.knowledgeIndexProgress` while the module
 * loads; a `const` read before its declaration throws.
 */
export const events = eventGroup({
  /** Progress of importing a knowledge document (splitting into chunks and saving). */
  knowledgeImportProgress: carries<KnowledgeImportProgress>(),
  /** Progress of indexing one document. */
  knowledgeIndexProgress: carries<KnowledgeIndexProgress>(),
});

/** Knowledge documents, ingestion, indexing and search. */
export const commands = commandGroup('knowledge', {
  list: {},
  get: {},
  add: {},
  update: {},
  remove: {},
  search: {},
  selectFiles: { timeLimit: 30 * MINUTE },
  filesAt: { timeLimit: MINUTE },
  replaceFile: {
    timeLimit: 5 * MINUTE,
    keptAliveBy: events.knowledgeIndexProgress,
    slowAfter: 10 * MINUTE,
  },
  ingestFiles: {
    timeLimit: 5 * MINUTE,
    keptAliveBy: events.knowledgeIndexProgress,
    slowAfter: 10 * MINUTE,
  },
  embeddingModels: {},
  indexDocument: {
    timeLimit: 5 * MINUTE,
    keptAliveBy: events.knowledgeIndexProgress,
    slowAfter: 10 * MINUTE,
  },
  indexPending: {
    timeLimit: 5 * MINUTE,
    keptAliveBy: events.knowledgeIndexProgress,
    slowAfter: 10 * MINUTE,
  },
  listRetrievable: {},
  vectorAvailability: {},
});

const documentId = () => z.string().min(1);
/**
 * Plain fields, not a schema, so that `add`, `update` and `ingestFiles` can spread them into their
 * own objects. A limit of 0 passes, and is not the same input as leaving the limit out.
 */
const answeringMode = () => ({
  enhanceWithAi: z.boolean().optional(),
  verbatimPassageLimit: z.int().min(0).max(VERBATIM_PASSAGE_LIMIT_MAX).optional(),
});
/**
 * `add` requires one, while `ingestFiles` works without.
 */
const operationId = () => z.string().min(1).max(160);
/**
 * Provider and model come as a pair, so neither can be given alone. `ingestFiles` requires the
 * pair; `indexDocument` lets the caller leave it out.
 */
const embeddingSelection = () =>
  z.object({ providerId: z.string().min(1), model: z.string().min(1) });

/**
 * The type alone does not promise the whole library: `listRetrievable` answers it too, with just
 * the documents that can answer questions.
 */
type Library = readonly KnowledgeDocument[];

/**
 * `ingestFiles` takes at most `MOST_FILES_AT_ONCE` paths, so a larger import has to be split over
 * several calls. With `start` 40, `total` 50 and ten paths, a call covers files 41 to 50 of 50. In
 * `update`, every field but `id` may be left out.
 */
export const contracts = () => ({
  /** Last changed first. */
  list: answers<Library>(),
  get: takes(() => z.object({ id: documentId() })).answers<KnowledgeDocumentText | null>(),
  add: takes(() =>
    z.object({
      title: z.string().min(1),
      content: z.string().min(1).max(MAX_KNOWLEDGE_CHARACTERS),
      source: z.enum(['manual', 'file', 'url', 'lesson']).optional(),
      uri: z.string().nullable().optional(),
      tags: z.array(z.string()).optional(),
      ...answeringMode(),
      operationId: operationId(),
    }),
  ).answers<KnowledgeDocument>(),
  update: takes(() =>
    z.object({
      id: z.string(),
      title: z.string().optional(),
      content: z.string().max(MAX_KNOWLEDGE_CHARACTERS).optional(),
      tags: z.array(z.string()).optional(),
      ...answeringMode(),
    }),
  ).answers<Library>(),
  remove: takes(() => z.object({ id: documentId() })).answers<Library>(),
  search: takes(() =>
    z.object({ query: z.string().min(1), k: z.int().min(1).max(20).optional() }),
  ).answers<readonly KnowledgeHit[]>(),
  /** No paths when the user cancelled. */
  selectFiles: answers<{ readonly filePaths: readonly string[] }>(),
  /** The files to take in at these places: a folder gives those in it. */
  filesAt: takes(() => z.object({ paths: z.array(z.string().min(1)).max(10_000) })).answers<{
    readonly filePaths: readonly string[];
    /**
     * Places can be skipped without the call failing, so read this next to `filePaths`.
     */
    readonly skipped: readonly SkippedFile[];
  }>(),
  replaceFile: takes(() =>
    z.object({ id: documentId(), filePath: z.string().min(1) }),
  ).answers<Library>(),
  ingestFiles: takes(() =>
    z.object({
      filePaths: z.array(z.string().min(1)).min(1).max(MOST_FILES_AT_ONCE),
      /** Of an import in several calls: how many files came before these, and how many there are. */
      start: z.int().min(0).optional(),
      total: z.int().min(1).optional(),
      tags: z.array(z.string()).max(20).optional(),
      title: z.string().max(300).optional(),
      ...answeringMode(),
      operationId: operationId().optional(),
      embeddingSelection: embeddingSelection(),
    }),
  ).answers<{
    readonly documents: Library;
    readonly created: number;
    readonly createdIds: readonly string[];
    /**
     * An import can succeed in part: files listed here stand beside the documents that were
     * created.
     */
    readonly skipped: readonly SkippedFile[];
  }>(),
  embeddingModels: answers<readonly EmbeddingModelOption[]>(),
  indexDocument: takes(() =>
    z.object({ id: documentId(), embeddingSelection: embeddingSelection().optional() }),
  ).answers<IndexBuildOutcome>(),
  indexPending: answers<IndexPendingSummary>(),
  /** The documents that can answer questions now. */
  listRetrievable: answers<Library>(),
  vectorAvailability: answers<VectorIndexAvailability>(),
});
