/*
 * Finds the passages that answer a question and joins each to the title and source of its
 * document. A search passes through up to two stages: the vector index, then a ranking of the
 * stored texts if the index throws. Both failures are logged and neither reaches the caller, who
 * gets an empty list with mode 'none' at worst.
 */
import type { WordRanking } from '#shared/worker-calls/knowledge';
import type { KnowledgeHit, RetrievalScope } from '#shared/records/knowledge';

import { createLogger } from '../core/logger';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { type FoundPassages, vectorIndexService } from './vector-index-service';

const logger = createLogger('knowledge');

interface FoundHits {
  /** Best first. */
  readonly hits: readonly KnowledgeHit[];
  readonly mode: FoundPassages['mode'];
}

/** Asks the index. When that cannot answer, the stored passages are ranked by their words. */
export async function findPassages(
  question: string,
  scopes: readonly RetrievalScope[],
  count: number,
  ranking: WordRanking,
): Promise<FoundHits> {
  const { hits, mode } = await search(question, scopes, count, ranking);
  // Several hits may come from one document, so the ids are made unique first and each document is
  // read once.
  const documents = new Map(
    [...new Set(hits.map(({ documentId }) => documentId))].map((id) => [
      id,
      knowledgeRepo.getDocument(id),
    ]),
  );
  const found = hits.flatMap(({ documentId, text: content, score }) => {
    const document = documents.get(documentId);
    // It may have been removed since the search began.
    if (!document) return [];
    return [{ documentId, title: document.title, source: document.source, content, score }];
  });
  // When all the hits belonged to removed documents, the mode of the search would promise results
  // that are not there.
  return { hits: found, mode: found.length > 0 ? mode : 'none' };
}

async function search(
  question: string,
  scopes: readonly RetrievalScope[],
  count: number,
  ranking: WordRanking,
): Promise<FoundPassages> {
  try {
    return await vectorIndexService.queryDetailed(question, scopes, count);
  } catch (error) {
    logger.warn('The search index failed; the words of the stored texts answer', { error });
  }
  try {
    const hits = await vectorIndexService.rankStored(question, scopes, ranking, count);
    // Reaching this point means that words alone did the ranking, whatever the index would have
    // reported.
    return { hits, mode: hits.length > 0 ? 'lexical' : 'none' };
  } catch (error) {
    logger.warn('The stored texts could not be searched', { error });
    return { hits: [], mode: 'none' };
  }
}
