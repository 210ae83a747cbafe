import { IPC_EVENTS } from '#shared/channels';
import { messageOf } from '#shared/errors';
import {
  type EmbeddingSelection,
  type IndexBuildOutcome,
  type IndexPendingSummary,
  type KnowledgeDocument,
  type KnowledgeIndexProgress,
  type RetrievalScope,
  isRetrievable,
} from '#shared/records/knowledge';
import { counted } from '#shared/text/counted';

import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { type KnowledgeIndexClaim, knowledgeRepo } from '../database/repos/knowledge-repo';
import { markRetrievalEpoch } from '../settings/retrieval-epoch';
import { onEmbeddingModelChanged } from '../settings/settings';
import {
  defaultEmbeddingSelection,
  getEmbeddings,
  validateEmbeddingSelection,
} from './embedding-provider';
import { isModelSilent, userSafeFailure } from './index-failure';
import { vectorIndexService } from './vector-index-service';

const logger = createLogger('knowledge-index');

const INTERRUPTED = 'Indexing stopped when the app closed. Retry to build this index again.';

const WORDS_ONLY =
  'Found by its words only, because the embedding model does not answer. The search by meaning follows when it answers again.';
/** How often a model that did not answer is asked again. */
const MODEL_RETRY_MS = 60_000;

/** The document changed while its build was at work, which is then of no use. */
class OutdatedBuild extends Error {}

/** The builds that are waiting or at work, by document. */
const pending = new Map<string, Promise<IndexBuildOutcome>>();
/** Others wait behind the build at work, and its model may not answer for minutes. */
let endOutdatedBuild = () => {};
let modelRetry: NodeJS.Timeout | undefined;

/** One piece of work at a time: models and disks are busy enough with one document. */
function makeQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return <Result>(work: () => Promise<Result>): Promise<Result> => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}

const enqueue = makeQueue();
/** Words need no model, so they never wait behind one. */
const enqueueWords = makeQueue();

/** Builds the search index of the documents, one at a time, and tells the windows how it goes. */
export const knowledgeIndexService = {
  /**
   * Makes a document ready for questions and answers when that is done. Who asks while it is under
   * way gets the same end. A failed build is an outcome; only a document that is gone, or a model
   * that nobody offers, is an error.
   */
  async indexDocument(id: string, selection?: EmbeddingSelection): Promise<IndexBuildOutcome> {
    if (selection) {
      knowledgeRepo.setEmbeddingSelection(id, validateEmbeddingSelection(selection));
    }
    const { chunkCount } = getDocument(id);
    knowledgeRepo.markQueued(id);
    const words = enqueueWords(() => indexWords(id));
    const underWay = pending.get(id);
    if (underWay) {
      endOutdatedBuild();
      return underWay;
    }
    tellIndexProgress(id, 'queued', 0, chunkCount, 'Waiting to index…');
    const build = words
      .then(() => enqueue(() => runBuild(id)))
      .finally(() => {
        if (pending.get(id) === build) pending.delete(id);
      });
    pending.set(id, build);
    return build;
  },

  /** Every document that cannot answer questions yet. */
  async indexPending(): Promise<IndexPendingSummary> {
    const counts = { indexed: 0, failed: 0, skipped: 0 };
    for (const { id, index } of knowledgeRepo.listDocuments()) {
      if (index.status === 'indexed') continue;
      if (!knowledgeRepo.getDocument(id)) {
        counts.skipped++;
        continue;
      }
      const { activated } = await knowledgeIndexService
        .indexDocument(id)
        .catch(() => ({ activated: false }));
      counts[activated ? 'indexed' : 'failed']++;
    }
    return counts;
  },

  /** Gives vectors to the documents that were built while their model did not answer. */
  async addMissingVectors(): Promise<void> {
    for (const { id } of knowledgeRepo.listDocuments().filter(lacksVectors)) {
      const document = knowledgeRepo.getDocument(id);
      if (!document || !lacksVectors(document)) continue;
      const selection = document.embeddingSelection ?? defaultEmbeddingSelection();
      // Other documents would wait behind a build whose model does not answer.
      if (!selection || (await doesAnswer(selection)))
        await knowledgeIndexService.indexDocument(id);
    }
  },

  /** What may be searched of the given documents. */
  scopesFor: (documentIds: readonly string[]): RetrievalScope[] =>
    documentIds.flatMap((id) => scopeOf(knowledgeRepo.getDocument(id))),

  allRetrievableScopes: (): RetrievalScope[] => knowledgeRepo.listRetrievable().flatMap(scopeOf),

  /** Removes all that the index has of a document. Never fails. */
  forgetDocument(id: string): Promise<void> {
    endOutdatedBuild();
    return vectorIndexService.drop(id);
  },

  /**
   * Takes up what an earlier run left: documents that were waiting wait again, and the one that was
   * at work is the user's to retry. Answers how many were at work.
   */
  recover(): number {
    const released = knowledgeRepo.releaseInterruptedIndexing(INTERRUPTED);
    if (released > 0) {
      logger.warn('Released knowledge indexing interrupted by a restart', { count: released });
    }
    reconcileIndexStateForProfile();
    for (const { id, index } of knowledgeRepo.listDocuments().toReversed()) {
      if (index.status === 'queued') startIndexing(id);
    }
    retryModelsLater();
    return released;
  },

  /** Asks for new builds of the documents whose vectors are of another model than the given one. */
  invalidateForEmbeddingModel(model: string | null): number {
    const others = knowledgeRepo.documentsWithOtherEmbeddingModel(model);
    const count = knowledgeRepo.markReindexRequired(others.map(({ id }) => id));
    if (count > 0) {
      markRetrievalEpoch();
      logger.info('Embedding model changed — affected knowledge marked for reindexing.', {
        count,
        model,
      });
    }
    return count;
  },
};

onEmbeddingModelChanged((model) => {
  try {
    knowledgeIndexService.invalidateForEmbeddingModel(model);
  } catch (error) {
    logger.warn('Could not invalidate indexes after an embedding-model change.', { error });
  }
});

/** Indexes a document without waiting for it. */
export function startIndexing(documentId: string): void {
  knowledgeIndexService.indexDocument(documentId).catch((error: unknown) => {
    logger.warn('Automatic indexing could not be started.', { documentId, error });
  });
}

/**
 * Compares the index with the documents, which may come from a backup or another machine: builds
 * that are missing have to be made again, and those that nobody needs are removed. Never fails.
 */
export function reconcileIndexStateForProfile(): void {
  const compare = async () => {
    const documents = knowledgeRepo.listDocuments();
    if (documents.length === 0) return;
    const scopes = documents.flatMap((document) => builtScopeOf(document));
    const missing = new Set(await vectorIndexService.keepOnly(scopes));
    const count = knowledgeRepo.markReindexRequired(
      documents
        .filter(({ id, index }) => missing.has(id) && index.status === 'indexed')
        .map(({ id }) => id),
    );
    if (count > 0) {
      logger.info('Knowledge documents need rebuilding: the search index does not have them.', {
        count,
      });
    }
  };
  // No build may be under way: those that do not serve yet are taken for ones that nobody needs.
  enqueue(() => enqueueWords(compare)).catch((error: unknown) => {
    logger.warn('Could not reconcile knowledge index state for this profile.', { error });
  });
}

const lacksVectors = ({ index }: KnowledgeDocument) =>
  index.status === 'indexed' && index.indexError !== null;

const doesAnswer = (selection: EmbeddingSelection) =>
  getEmbeddings(['Hello'], selection).then(
    () => true,
    () => false,
  );

/** Asks silent models again from time to time, as long as a document waits for one. */
function retryModelsLater(): void {
  if (modelRetry || !knowledgeRepo.listDocuments().some(lacksVectors)) return;
  modelRetry = setTimeout(() => {
    knowledgeIndexService
      .addMissingVectors()
      .catch((error: unknown) => logger.warn('Missing vectors could not be added.', { error }))
      .finally(() => {
        modelRetry = undefined;
        retryModelsLater();
      });
  }, MODEL_RETRY_MS).unref();
}

/** Fails when the document is gone. */
export function getDocument(id: string): KnowledgeDocument {
  const document = knowledgeRepo.getDocument(id);
  if (!document) throw new Error('This knowledge item no longer exists.');
  return document;
}

const scopeOf = (document: KnowledgeDocument | null): RetrievalScope[] =>
  document && isRetrievable(document) ? builtScopeOf(document) : [];

/** The last good build of a document, whether it may answer questions or not. */
function builtScopeOf({ id: documentId, index }: KnowledgeDocument): RetrievalScope[] {
  const { activeIndexVersion: indexVersion, indexEmbeddingProviderId: providerId } = index;
  const { indexEmbeddingModel: model } = index;
  if (indexVersion === null) return [];
  const embeddingSelection = providerId && model ? { providerId, model } : undefined;
  return [{ documentId, indexVersion, ...(embeddingSelection && { embeddingSelection }) }];
}

/** Lets a new text be found by its words, until its model has answered. Never fails. */
async function indexWords(id: string): Promise<void> {
  const document = knowledgeRepo.getDocument(id);
  // Without a model, the build itself is as quick.
  if (!(document?.embeddingSelection ?? defaultEmbeddingSelection())) return;
  const claim = knowledgeRepo.beginWords(id);
  if (!claim) return;
  try {
    await vectorIndexService.writeBuild(id, claim.indexVersion, passagesOf(id), null);
    const former = knowledgeRepo.getDocument(id)?.index.activeIndexVersion;
    const useless = knowledgeRepo.serveWords(id, claim) ? former : claim.indexVersion;
    if (typeof useless === 'number') await vectorIndexService.drop(id, useless);
  } catch (error) {
    logger.warn('A new text is not found by its words yet.', { documentId: id, error });
  }
}

const passagesOf = (id: string) =>
  knowledgeRepo.chunksForDocument(id).map(({ ordinal, content: text }) => ({ ordinal, text }));

/** Builds until a build fits the document as it is at the end, or fails. */
async function runBuild(id: string): Promise<IndexBuildOutcome> {
  let claim = knowledgeRepo.beginIndexing(id);
  while (claim) {
    let document: KnowledgeDocument;
    try {
      document = await build(id, claim);
    } catch (error) {
      if (!(error instanceof OutdatedBuild)) {
        pending.delete(id);
        try {
          return fail(id, error);
        } finally {
          await vectorIndexService.drop(id, claim.indexVersion);
        }
      }
      await vectorIndexService.drop(id, claim.indexVersion);
      // Another model leaves the claim as it is; another text needs a new one.
      claim = knowledgeRepo.beginIndexing(id) ?? claim;
      continue;
    }
    // From here on a change needs a build of its own, even while this one tidies up.
    pending.delete(id);
    const { chunkCount, index } = document;
    markRetrievalEpoch();
    const { index: state } = getDocument(id);
    const message = state.indexError ?? 'Ready for retrieval.';
    tellIndexProgress(id, 'indexed', chunkCount, chunkCount, message);
    logger.info('Knowledge indexed.', { documentId: id, ...claim, chunks: chunkCount });
    if (state.indexError) retryModelsLater();
    if (index.activeIndexVersion !== null) {
      await vectorIndexService.drop(id, index.activeIndexVersion);
    }
    return { documentId: id, state, activated: true };
  }
  return { documentId: id, state: getDocument(id).index, activated: false };
}

/** Makes one build and lets it answer questions. Returns the document as it was before. */
async function build(id: string, claim: KnowledgeIndexClaim): Promise<KnowledgeDocument> {
  const document = getDocument(id);
  const texts = passagesOf(id);
  const total = texts.length;
  tellIndexProgress(id, 'indexing', 0, total, `Indexing ${counted(total, 'chunk')}…`);
  if (total === 0) throw new Error('This knowledge item has no readable content to index.');

  const chosen = keyOf(document.embeddingSelection);
  const assertCurrent = () => {
    const { index, embeddingSelection } = getDocument(id);
    const isSameText = index.contentVersion === claim.contentVersion;
    if (!isSameText || keyOf(embeddingSelection) !== chosen) throw new OutdatedBuild();
  };
  const stop = new AbortController();
  endOutdatedBuild = () => {
    try {
      assertCurrent();
    } catch {
      stop.abort();
    }
  };
  let selection = document.embeddingSelection ?? defaultEmbeddingSelection();
  let shortcoming: string | undefined;
  try {
    await vectorIndexService.writeBuild(id, claim.indexVersion, texts, selection, {
      signal: stop.signal,
      onBatch(done) {
        assertCurrent();
        const next = Math.min(done + 1, total);
        tellIndexProgress(id, 'indexing', done, total, `Embedding chunk ${next} of ${total}…`);
      },
    });
  } catch (error) {
    // What went wrong with an earlier text says nothing about this one.
    assertCurrent();
    if (!isModelSilent(error)) throw error;
    logger.warn('The embedding model does not answer; only words are indexed.', {
      documentId: id,
      error: messageOf(error),
    });
    selection = null;
    shortcoming = WORDS_ONLY;
    await vectorIndexService.writeBuild(id, claim.indexVersion, texts, selection);
  }
  assertCurrent();
  const before = getDocument(id);
  const isActive = knowledgeRepo.activateIndex(id, {
    ...claim,
    embeddingModel: selection?.model,
    embeddingProviderId: selection?.providerId,
    shortcoming,
  });
  if (!isActive) throw new OutdatedBuild();
  return before;
}

const keyOf = (selection: EmbeddingSelection | null) =>
  selection && `${selection.providerId} ${selection.model}`;

function fail(documentId: string, cause: unknown): IndexBuildOutcome {
  const error = userSafeFailure(cause);
  logger.warn('Knowledge indexing failed.', { documentId, error: messageOf(cause) });
  knowledgeRepo.failIndexing(documentId, error);
  const chunks = knowledgeRepo.getDocument(documentId)?.chunkCount ?? 0;
  tellIndexProgress(documentId, 'failed', 0, chunks, error);
  return { documentId, state: getDocument(documentId).index, activated: false, error };
}

export function tellIndexProgress(
  documentId: string,
  status: KnowledgeIndexProgress['status'],
  chunks: number,
  totalChunks: number,
  message: string,
): void {
  const progress = { documentId, status, chunks, totalChunks, message };
  eventBus.publish(IPC_EVENTS.knowledgeIndexProgress, progress);
}
