import type {
  KnowledgeDocument,
  KnowledgeDocumentText,
  KnowledgeHit,
  KnowledgeImportProgress,
  RetrievalMode,
  RetrievalScope,
  VectorIndexAvailability,
} from '#shared/records/knowledge';

import { standIn } from '../standin';

type AnsweringMode = Partial<Pick<KnowledgeDocument, 'enhanceWithAi' | 'verbatimPassageLimit'>>;

export interface NewKnowledge extends AnsweringMode {
  readonly title: string;
  readonly content: string;
  readonly source?: KnowledgeDocument['source'];
  readonly uri?: string | null;
  readonly tags?: readonly string[];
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

/** The texts that questions are answered from. */
export const knowledgeService = standIn('The knowledge base', (missing) => ({
  /** Grows with every change to what questions find. */
  version: 0,
  /** Last changed first. */
  list: (): KnowledgeDocument[] => [],
  count: (): number => 0,
  get: (_id: string): KnowledgeDocumentText | null => null,
  /** Stores a text and starts to index it. */
  add: async (_document: NewKnowledge): Promise<KnowledgeDocument> => missing(),
  /** The same, with a title of its own, and the windows are shown how far it is. */
  addWithProgress: async (
    _document: NewKnowledge & { readonly operationId: string },
    _onProgress: (progress: KnowledgeImportProgress) => void,
  ): Promise<KnowledgeDocument> => missing(),
  /** A new text is indexed anew. */
  update: async (_id: string, _change: KnowledgeChange): Promise<KnowledgeDocument | null> =>
    missing(),
  setAnsweringMode: (_id: string, _mode: AnsweringMode): KnowledgeDocument => missing(),
  /** Answers the documents that are left. */
  remove: async (_id: string): Promise<KnowledgeDocument[]> => missing(),
  /** Keeps what worked, unless it is known. Never fails. */
  captureLesson(_text: string, _tags: readonly string[]): void {},

  /** The best passages for a question. */
  retrieve: async (
    _query: string,
    _count = 5,
    _scope?: DocumentScope,
  ): Promise<readonly KnowledgeHit[]> => [],
  retrieveGrounded: async (
    _query: string,
    _count = 5,
    _scope?: DocumentScope,
  ): Promise<GroundedRetrieval> => missing(),
  /** The best passages for a question as Markdown, or the empty text when nothing fits. */
  contextFor: async (_query: string, _count = 5, _scope?: DocumentScope): Promise<string> => '',
  groundedContextFor: async (
    _query: string,
    _count = 5,
    _scope?: DocumentScope,
  ): Promise<GroundedContext> => missing(),
  /** The documents that can answer questions. */
  listRetrievable: (): KnowledgeDocument[] => [],
  /** Which documents of a user's choice can be searched, and why the others cannot. */
  resolveRetrievable: (_ids: readonly string[]): RetrievableResolution => missing(),
  vectorAvailability: async (): Promise<VectorIndexAvailability> => missing(),
}));
