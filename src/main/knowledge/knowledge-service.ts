import { setImmediate as nextTurn } from 'node:timers/promises';

import {
  type KnowledgeDocument,
  type KnowledgeDocumentText,
  type KnowledgeHit,
  type KnowledgeImportProgress,
  MAX_KNOWLEDGE_CHARACTERS,
  type RetrievalMode,
  type RetrievalScope,
  type VectorIndexAvailability,
  isRetrievable,
} from '#shared/records/knowledge';
import { counted } from '#shared/text/counted';
import { startOf } from '#shared/text/start-of';

import { recordAudit } from '../audit/audit';
import { Id } from '../core/ids';
import { createLogger } from '../core/logger';
import { withTransaction } from '../database/client';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { onTableWritten } from '../database/write-observer';
import { chunkText, type TextPassage } from './chunk-text';
import { findPassages } from './find-passages';
import { knowledgeIndexService, startIndexing } from './knowledge-index-service';
import { vectorIndexService } from './vector-index-service';

type AnsweringMode = Partial<Pick<KnowledgeDocument, 'enhanceWithAi' | 'verbatimPassageLimit'>>;

export interface NewKnowledge extends AnsweringMode {
  /** What comes with Orvane has the same one on every computer. */
  readonly id?: string;
  readonly title: string;
  readonly content: string;
  readonly source?: KnowledgeDocument['source'];
  readonly uri?: string | null;
  readonly tags?: readonly string[];
}

export interface NewImport extends NewKnowledge {
  readonly operationId: string;
}

export interface KnowledgeChange extends AnsweringMode {
  readonly title?: string;
  readonly content?: string;
  readonly tags?: readonly string[];
}

/** One document or several; without any, all that can answer questions are searched. */
export type DocumentScope = string | readonly string[];

export interface GroundedRetrieval {
  /** Best first. */
  readonly hits: readonly KnowledgeHit[];
  readonly mode: RetrievalMode;
  /** How many of the hits fit the question; the others are fillers. */
  readonly matched: number;
  readonly scopes: readonly RetrievalScope[];
  /** The documents asked for, when none of them can be searched. */
  readonly unavailable: readonly string[];
}

export interface GroundedContext {
  /** Markdown for a prompt; empty when nothing was found. */
  readonly context: string;
  readonly mode: RetrievalMode;
  readonly blocks: number;
  readonly matched: number;
}

export interface RetrievableResolution {
  readonly documents: readonly KnowledgeDocument[];
  /** Each with a sentence for the user. */
  readonly unavailable: readonly { readonly id: string; readonly reason: string }[];
}

/** Of one context for a prompt, in characters. */
const CONTEXT_BUDGET = 6000;
const LONGEST_LESSON_TITLE = 80;

const logger = createLogger('knowledge');

let version = 0;
onTableWritten((table) => {
  if (table === 'knowledge_documents' || table === 'knowledge_chunks') version++;
});

/** One text comes in at a time: many at once would leave no moment for anything else. */
let lastImport: Promise<unknown> = Promise.resolve();

/** The texts that questions are answered from. */
export const knowledgeService = {
  /** Grows with every change to what questions find. */
  get version(): number {
    return version;
  },

  /** Last changed first. */
  list: (): KnowledgeDocument[] => knowledgeRepo.listDocuments(),
  count: (): number => knowledgeRepo.count(),

  get(id: string): KnowledgeDocumentText | null {
    const document = knowledgeRepo.getDocument(id);
    return document && { ...document, content: knowledgeRepo.documentContent(id) };
  },

  /** Stores a text and starts to index it. */
  async add(document: NewKnowledge): Promise<KnowledgeDocument> {
    const chunks = chunkText(checkContent(document.content));
    return store(document, chunks);
  },

  /** The same, with a title of its own, and the windows are shown how far it is. */
  addWithProgress(
    document: NewImport,
    onProgress: (progress: KnowledgeImportProgress) => void,
  ): Promise<KnowledgeDocument> {
    const added = lastImport.then(() => importText(document, onProgress));
    lastImport = added.catch(() => {});
    return added;
  },

  /** A new text is indexed anew. */
  async update(id: string, change: KnowledgeChange): Promise<KnowledgeDocument | null> {
    const document = getDocument(id);
    const title = titleOf(change.title ?? document.title);
    assertTitleAvailable(title, id);
    const { enhanceWithAi, verbatimPassageLimit } = change;
    const described = { title, tags: cleanTags(change.tags ?? document.tags) };
    const before = knowledgeRepo.documentContent(id);
    const content = (change.content ?? before).trim();
    if (!content) throw new Error('Document content cannot be empty.');
    const mode = { enhanceWithAi, verbatimPassageLimit };
    if (change.content === undefined || content === before) {
      return knowledgeRepo.updateDocumentMeta(id, { ...described, ...mode });
    }
    assertSize(content, '');
    withTransaction(() => {
      knowledgeRepo.updateDocument(id, described, chunkText(content));
      knowledgeRepo.updateDocumentMeta(id, { ...described, ...mode });
    });
    startIndexing(id);
    recordAudit({ action: 'Knowledge Updated', newValue: { id, title } });
    return knowledgeRepo.getDocument(id);
  },

  /** Says how questions are answered from a document, without touching its text. */
  setAnsweringMode(
    id: string,
    { enhanceWithAi, verbatimPassageLimit }: AnsweringMode,
  ): KnowledgeDocument {
    const { title, tags } = getDocument(id);
    const mode = { enhanceWithAi, verbatimPassageLimit };
    knowledgeRepo.updateDocumentMeta(id, { title, tags, ...mode });
    return getDocument(id);
  },

  /** Answers the documents that are left. */
  async remove(id: string): Promise<KnowledgeDocument[]> {
    knowledgeRepo.removeDocument(id);
    await knowledgeIndexService.forgetDocument(id);
    recordAudit({ action: 'Knowledge Removed', oldValue: { id } });
    return knowledgeRepo.listDocuments();
  },

  /** Keeps what worked, unless it is known. Never fails. */
  captureLesson(text: string, tags: readonly string[] = []): void {
    const content = text.trim();
    if (!content) return;
    try {
      const title = lessonTitle(content);
      const isKnown = knowledgeRepo
        .listDocuments()
        .some((document) => document.source === 'lesson' && document.title === title);
      if (isKnown) return;
      checkContent(content);
      store({ title, content, source: 'lesson', tags: ['lesson', ...tags] }, chunkText(content));
    } catch (error) {
      logger.warn('Could not capture lesson', { error });
    }
  },

  /** The best passages for a question. */
  retrieve: async (
    query: string,
    count?: number,
    scope?: DocumentScope,
  ): Promise<readonly KnowledgeHit[]> =>
    (await knowledgeService.retrieveGrounded(query, count, scope)).hits,

  /**
   * The same, with what found them. Documents that are named always answer with something: their
   * beginnings fill the places for which nothing fits.
   */
  async retrieveGrounded(
    query: string,
    count = 5,
    scope: DocumentScope = [],
  ): Promise<GroundedRetrieval> {
    const ids = typeof scope === 'string' ? [scope] : cleanTags([...new Set(scope)]);
    const scopes =
      ids.length > 0
        ? knowledgeIndexService.scopesFor(ids)
        : knowledgeIndexService.allRetrievableScopes();
    if (scopes.length === 0) {
      return { hits: [], mode: 'none', matched: 0, scopes, unavailable: ids };
    }
    const found = await findPassages(query, scopes, count, 'relevance');
    const matched = found.hits.length;
    const hits = ids.length > 0 ? fillUp(found.hits, scopes, count) : found.hits;
    const mode = matched === 0 && hits.length > 0 ? 'padded' : found.mode;
    return { hits, mode, matched, scopes, unavailable: [] };
  },

  /** The best passages for a question as Markdown, or the empty text when nothing fits. */
  contextFor: async (query: string, count?: number, scope?: DocumentScope): Promise<string> =>
    (await knowledgeService.groundedContextFor(query, count, scope)).context,

  async groundedContextFor(
    query: string,
    count?: number,
    scope?: DocumentScope,
  ): Promise<GroundedContext> {
    const { hits, mode, matched } = await knowledgeService.retrieveGrounded(query, count, scope);
    const blocks: string[] = [];
    let used = 0;
    for (const { title, source, content } of hits) {
      const block = `### ${title}${source === 'lesson' ? ' (lesson)' : ''}\n${content}`;
      if (used + block.length > CONTEXT_BUDGET) {
        logger.debug(
          `Knowledge context budget reached (${used}/${CONTEXT_BUDGET} chars, ${blocks.length}/${hits.length} hits used).`,
        );
        break;
      }
      used += block.length;
      blocks.push(block);
    }
    return { context: blocks.join('\n\n'), mode, blocks: blocks.length, matched };
  },

  /** The documents that can answer questions. */
  listRetrievable: (): KnowledgeDocument[] => knowledgeRepo.listRetrievable(),

  /** Which documents of a user's choice can be searched, and why the others cannot. */
  resolveRetrievable(ids: readonly string[]): RetrievableResolution {
    const documents: KnowledgeDocument[] = [];
    const unavailable: { id: string; reason: string }[] = [];
    for (const id of ids) {
      const document = knowledgeRepo.getDocument(id);
      if (document && isRetrievable(document)) documents.push(document);
      else unavailable.push({ id, reason: reasonFor(document) });
    }
    return { documents, unavailable };
  },

  vectorAvailability: (): Promise<VectorIndexAvailability> => vectorIndexService.availability(),
};

function reasonFor(document: KnowledgeDocument | null): string {
  if (!document) return 'This knowledge item no longer exists.';
  return `“${document.title}” is not indexed (${document.index.status.replaceAll('_', ' ')}).`;
}

function getDocument(id: string): KnowledgeDocument {
  const document = knowledgeRepo.getDocument(id);
  if (!document) throw new Error('Knowledge document not found.');
  return document;
}

/** Fails when another document has the title, in whatever letter case. */
export function assertTitleAvailable(title: string, exceptId?: string): void {
  const clash = findByTitle(title, exceptId);
  if (clash) {
    throw new Error(
      `A knowledge item called “${clash.title}” already exists. Choose a different title.`,
    );
  }
}

/** Titles are compared in any letter case. */
export function findByTitle(title: string, exceptId?: string) {
  const wanted = title.trim().toLocaleLowerCase();
  if (!wanted) return undefined;
  return knowledgeRepo
    .listTitles()
    .find((known) => known.id !== exceptId && known.title.trim().toLocaleLowerCase() === wanted);
}

/** The text without space around it. */
function checkContent(text: string): string {
  const content = text.trim();
  if (!content) throw new Error('Document content is empty.');
  assertSize(content, ' per import');
  return content;
}

function assertSize({ length }: string, occasion: string): void {
  if (length <= MAX_KNOWLEDGE_CHARACTERS) return;
  const [count, limit] = [length, MAX_KNOWLEDGE_CHARACTERS].map((value) =>
    value.toLocaleString('en-US'),
  );
  throw new Error(
    `This document contains ${count} characters. Knowledge documents support up to ${limit} characters${occasion}.`,
  );
}

const titleOf = (title: string) => title.trim() || 'Untitled';

const cleanTags = (tags: readonly string[] = []) => tags.map((tag) => tag.trim()).filter(Boolean);

async function importText(
  { operationId: givenId, ...document }: NewImport,
  onProgress: (progress: KnowledgeImportProgress) => void,
): Promise<KnowledgeDocument> {
  const operationId = givenId.trim();
  if (!operationId) throw new Error('Knowledge import operation ID is required.');
  const tell = (progress: Omit<KnowledgeImportProgress, 'operationId'>) =>
    onProgress({ operationId, ...progress });

  tell({ stage: 'preparing', percent: 35, message: 'Validating document content...' });
  await nextTurn();
  const content = checkContent(document.content);
  assertTitleAvailable(document.title);
  tell({ stage: 'chunking', percent: 55, message: 'Preparing searchable knowledge chunks...' });
  await nextTurn();
  const passages = chunkText(content);
  const chunks = passages.length;
  const amount = counted(chunks, 'searchable chunk');
  tell({ stage: 'persisting', percent: 75, message: `Saving ${amount}...`, chunks });
  await nextTurn();
  const stored = store(document, passages);
  tell({ stage: 'indexing', percent: 90, message: 'Queued for indexing...', chunks });
  tell({ stage: 'complete', percent: 100, message: 'Saved. Indexing for retrieval…', chunks });
  return stored;
}

function store(document: NewKnowledge, chunks: TextPassage[]): KnowledgeDocument {
  const { source = 'manual', uri = null, enhanceWithAi, verbatimPassageLimit } = document;
  const id = document.id ?? Id.knowledgeDoc();
  const title = titleOf(document.title);
  const tags = cleanTags(document.tags);
  const stored = knowledgeRepo.createDocument(
    { id, title, source, uri, tags, enhanceWithAi, verbatimPassageLimit },
    chunks,
  );
  startIndexing(id);
  recordAudit({ action: 'Knowledge Added', newValue: { id, title, source } });
  return stored;
}

function lessonTitle(text: string): string {
  const [firstLine = ''] = text.split('\n', 1);
  const title = firstLine.trim() || 'Lesson';
  if (title.length <= LONGEST_LESSON_TITLE) return title;
  return `${startOf(title, LONGEST_LESSON_TITLE - 3)}…`;
}

/** Adds the first passages of each document, then the second ones, and so on. */
function fillUp(
  hits: readonly KnowledgeHit[],
  scopes: readonly RetrievalScope[],
  count: number,
): readonly KnowledgeHit[] {
  if (hits.length >= count) return hits;
  const isHit = new Set(hits.map(({ documentId, content }) => `${documentId} ${content}`));
  const fillers = scopes
    .flatMap(({ documentId }) => knowledgeRepo.chunksForDocument(documentId).slice(0, count))
    .toSorted((one, other) => one.ordinal - other.ordinal)
    .filter(({ documentId, content }) => !isHit.has(`${documentId} ${content}`))
    .map(({ documentId, title, source, content }) => ({
      documentId,
      title,
      source,
      content,
      score: 0,
    }));
  return [...hits, ...fillers].slice(0, count);
}
