import type {
  EmbeddingSelection,
  IndexBuildOutcome,
  IndexPendingSummary,
  RetrievalScope,
} from '#shared/records/knowledge';

import { standIn } from '../standin';

/** Builds the search index of the documents, one at a time, and tells the windows how it goes. */
export const knowledgeIndexService = standIn('The knowledge index', (missing) => ({
  /**
   * Makes a document ready for questions and answers when that is done. Who asks while it is under
   * way gets the same end. A failed build is an outcome; only a document that is gone, or a model
   * that nobody offers, is an error.
   */
  indexDocument: async (_id: string, _selection?: EmbeddingSelection): Promise<IndexBuildOutcome> =>
    missing(),
  /** Every document that cannot answer questions yet. */
  indexPending: async (): Promise<IndexPendingSummary> => missing(),
  /** What may be searched of the given documents. */
  scopesFor: (_documentIds: readonly string[]): RetrievalScope[] => [],
  allRetrievableScopes: (): RetrievalScope[] => [],
  /** Removes all that the index has of a document. Never fails. */
  async forgetDocument(_id: string): Promise<void> {},
  /** The number of documents released from an interrupted build. */
  recover: (): number => 0,
}));

export const { reconcileIndexStateForProfile } = standIn('The knowledge index', () => ({
  reconcileIndexStateForProfile(): void {},
}));
