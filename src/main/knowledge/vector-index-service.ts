import { rm } from 'node:fs/promises';
import { join } from 'node:path';

import { messageOf } from '#shared/errors';
import type { IndexedPassage, KnowledgeCalls, WordRanking } from '#shared/worker-calls/knowledge';
import type {
  EmbeddingSelection,
  RetrievalMode,
  RetrievalScope,
  VectorIndexAvailability,
} from '#shared/records/knowledge';

import { createLogger } from '../core/logger';
import { profileService } from '../core/profiles';
import { getRawDb } from '../database/client';
import { WorkThread } from '../workers/work-thread';
import { type EmbeddingOptions, getEmbeddings } from './embedding-provider';

/** A model that does not answer leaves the question to the words in it. */
const QUESTION_TIMEOUT_MS = 15_000;
/** Of a question, which may be a whole prompt. Models take no more than some pages. */
const MAX_QUESTION_CHARACTERS = 4000;
/** How many passages of each search compete for the places in an answer. */
const CANDIDATES = 50;
/** A long document on a slow disk takes its time. */
const WRITE_TIMEOUT_MS = 120_000;

const logger = createLogger('vector-index-service');

const thread = new WorkThread<KnowledgeCalls>('knowledge');

export interface IndexPassage {
  readonly ordinal: number;
  readonly text: string;
}

export interface FoundPassage {
  readonly documentId: string;
  readonly text: string;
  readonly score: number;
}

export interface FoundPassages {
  readonly hits: readonly FoundPassage[];
  readonly mode: Exclude<RetrievalMode, 'padded'>;
}

const folder = () => profileService.vectorIndexDir();

/**
 * The searchable form of the knowledge base: one file of passages with their words and vectors.
 * Questions never fail because of it; they find less.
 */
export const vectorIndexService = {
  async availability(): Promise<VectorIndexAvailability> {
    const unavailable = (problem: string) => ({
      available: false,
      reason: `${problem}. Full-text search is unaffected and still fully functional.`,
      unsupportedPlatform: false,
    });
    try {
      const fault = await thread.call('open', { folder: folder() });
      if (fault === null) return { available: true, reason: null, unsupportedPlatform: false };
      return unavailable(`The vector search engine could not be loaded on this machine (${fault})`);
    } catch (error) {
      return unavailable(`The vector index could not be opened (${messageOf(error)})`);
    }
  },

  /** Adds a build to those that are there. Without a model it can be found by its words only. */
  async writeBuild(
    documentId: string,
    indexVersion: number,
    passages: readonly IndexPassage[],
    selection: EmbeddingSelection | null,
    options?: EmbeddingOptions,
  ): Promise<void> {
    const texts = passages.map(({ text }) => text);
    const vectors = selection ? await getEmbeddings(texts, selection, options) : [];
    await thread.call(
      'write',
      {
        folder: folder(),
        build: [documentId, indexVersion],
        passages: passages.map((passage, at) => ({ ...passage, vector: vectors[at] })),
      },
      { timeoutMs: WRITE_TIMEOUT_MS },
    );
  },

  /** Removes one build of a document, or all of them. Never fails. */
  async drop(documentId: string, build?: number): Promise<void> {
    try {
      const options = { timeoutMs: WRITE_TIMEOUT_MS };
      await thread.call('drop', { folder: folder(), documentId, build }, options);
    } catch (error) {
      // The next start removes what nobody needs.
      logger.warn('Could not remove a document from the search index', { documentId, error });
    }
  },

  /** Removes everything but these builds, and answers the documents whose build is missing. */
  async keepOnly(scopes: readonly RetrievalScope[]): Promise<string[]> {
    const builds = scopes.map(
      ({ documentId, indexVersion }) => [documentId, indexVersion] as const,
    );
    const options = { timeoutMs: WRITE_TIMEOUT_MS };
    const missing = await thread.call('keepOnly', { folder: folder(), builds }, options);
    return missing.map(([documentId]) => documentId);
  },

  /** Removes the whole index of the open profile. */
  async dropAll(): Promise<void> {
    await thread.call('close', undefined);
    // A text that is being indexed may start the next thread, which writes there at once.
    const options = { recursive: true, force: true, maxRetries: 10 };
    await rm(join(folder(), 'knowledge_chunks_v3'), options);
  },

  /** The passages that fit a question by its words and by its meaning. */
  async queryDetailed(
    question: string,
    scopes: readonly RetrievalScope[],
    count = 5,
  ): Promise<FoundPassages> {
    const text = question.trim();
    if (!text || scopes.length === 0) return { hits: [], mode: 'none' };
    const models = modelsOf(scopes);
    const keys = [...models.keys()];
    const builds = scopes.map(({ documentId, indexVersion, embeddingSelection }) => {
      const vector = embeddingSelection && keys.indexOf(keyOf(embeddingSelection));
      return [documentId, indexVersion, vector ?? null] as const;
    });
    const search = { folder: folder(), builds, limit: Math.max(CANDIDATES, count) };
    const [byWords, vectors] = await Promise.all([
      thread.call('findWords', { ...search, question: text }),
      Promise.all([...models.values()].map((model) => embedQuestion(text, model))),
    ]);
    const byMeaning = vectors.some(Boolean)
      ? await thread.call('findVectors', { ...search, vectors }).catch((error: unknown) => {
          logger.warn('A search by meaning failed; words answer alone', { error });
          return [];
        })
      : [];
    const hits = fuse([byWords, ...byMeaning]).slice(0, count);
    if (byMeaning.some(({ length }) => length > 0)) return { hits, mode: 'semantic' };
    return { hits, mode: hits.length > 0 ? 'lexical' : 'none' };
  },

  /** Ranks the stored passages themselves, for when the index cannot answer. */
  rankStored: (
    question: string,
    scopes: readonly RetrievalScope[],
    ranking: WordRanking,
    limit: number,
  ): Promise<readonly FoundPassage[]> =>
    thread.call('rankStored', {
      databaseFile: String(getRawDb().pragma('database_list')[0]?.['file']),
      documentIds: scopes.map(({ documentId }) => documentId),
      question,
      ranking,
      limit,
    }),

  /** Ends the thread. The next call starts another. */
  stop: () => thread.end(),
};

const keyOf = ({ providerId, model }: EmbeddingSelection) => JSON.stringify([providerId, model]);

function modelsOf(scopes: readonly RetrievalScope[]): ReadonlyMap<string, EmbeddingSelection> {
  return new Map(
    scopes.flatMap(({ embeddingSelection: model }) => (model ? [[keyOf(model), model]] : [])),
  );
}

async function embedQuestion(
  question: string,
  model: EmbeddingSelection,
): Promise<Float32Array | null> {
  try {
    const signal = AbortSignal.timeout(QUESTION_TIMEOUT_MS);
    const text = question.slice(0, MAX_QUESTION_CHARACTERS);
    const [vector = null] = await getEmbeddings([text], model, { signal });
    return vector;
  } catch (error) {
    logger.warn('A question was not embedded; its words are searched', { ...model, error });
    return null;
  }
}

/** What a place in one of the lists is worth: those that several searches find come first. */
const SMOOTHING = 60;

/** One list out of several. Their own scores cannot be compared, but their orders can. */
function fuse(lists: readonly (readonly IndexedPassage[])[]): FoundPassage[] {
  const found = new Map<number, FoundPassage>();
  for (const list of lists) {
    for (const [place, { id, documentId, text }] of list.entries()) {
      const score = (found.get(id)?.score ?? 0) + 1 / (SMOOTHING + place + 1);
      found.set(id, { documentId, text, score });
    }
  }
  return [...found.values()].toSorted((one, other) => other.score - one.score);
}
