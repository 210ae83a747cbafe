/** Names one index build of a document. */
export type BuildKey = readonly [documentId: string, build: number];

/** A build that is searched, and which of the question's vectors fits it; null for its words alone. */
export type SearchedBuild = readonly [...BuildKey, vector: number | null];

/** A passage of the index. The better it fits, the earlier it stands in its list. */
export interface IndexedPassage {
  /** Of its row in the index. */
  readonly id: number;
  readonly documentId: string;
  readonly ordinal: number;
  readonly text: string;
}

/** Where a search looks. All of a question's searches get the same list, which is looked up once. */
interface Search {
  /** Of the index. */
  readonly folder: string;
  readonly builds: readonly SearchedBuild[];
  readonly limit: number;
}

/** How passages are ranked by their words: see `rank-passages.ts` of the thread. */
export type WordRanking = 'relevance' | 'frequency';

/** The search index of the knowledge base. Text and vectors can be large, so a thread holds them. */
export interface KnowledgeCalls {
  /** Opens the index, making it where there is none. Answers why vectors cannot be compared, if so. */
  open: { input: { readonly folder: string }; result: string | null };
  /** Adds a build, all of it or nothing. */
  write: {
    input: {
      readonly folder: string;
      readonly build: BuildKey;
      readonly passages: readonly {
        readonly ordinal: number;
        readonly text: string;
        readonly vector?: Float32Array;
      }[];
    };
    result: void;
  };
  /** Removes one build of a document, or all of them. */
  drop: {
    input: { readonly folder: string; readonly documentId: string; readonly build?: number };
    result: void;
  };
  /** Removes every build but these, and answers which of them the index lacks. */
  keepOnly: {
    input: { readonly folder: string; readonly builds: readonly BuildKey[] };
    result: readonly BuildKey[];
  };
  /** Lets go of the file, so that it can be removed. */
  close: { input: undefined; result: void };
  findWords: { input: Search & { readonly question: string }; result: readonly IndexedPassage[] };
  /** One list for each vector. */
  findVectors: {
    input: Search & { readonly vectors: readonly (Float32Array | null)[] };
    result: readonly (readonly IndexedPassage[])[];
  };
  /** Ranks the stored passages themselves, for when the index cannot. */
  rankStored: {
    input: {
      readonly databaseFile: string;
      readonly documentIds: readonly string[];
      readonly question: string;
      readonly ranking: WordRanking;
      readonly limit: number;
    };
    result: readonly {
      readonly documentId: string;
      readonly text: string;
      readonly score: number;
    }[];
  };
}
