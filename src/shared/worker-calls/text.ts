import type { ApiDocumentText } from '#shared/connectors/documents/read-api-document';
import type { ParsedApiDocument } from '#shared/records/api-document';
import type { WorkspaceSearchHit } from '#shared/records/workspace';
import type { UnifiedRow } from '#shared/text/line-diff';

/** The user's filters of a search; without them it ignores letter case and takes every file. */
export interface WorkspaceSearchOptions {
  readonly caseSensitive?: boolean;
  readonly isRegex?: boolean;
  readonly wholeWord?: boolean;
  /** Globs, separated by commas. */
  readonly include?: string;
  readonly exclude?: string;
}

export interface WorkspaceReplaceResult {
  /** How often the text was replaced. */
  readonly occurrences: number;
  readonly modifiedFiles: readonly string[];
  /** Files that were left as they are, each with a sentence that says why. */
  readonly skippedFiles: readonly { readonly path: string; readonly reason: string }[];
}

export const MAX_SEARCH_RESULTS = 2000;
export const SEARCH_TIMEOUT_MS = 20_000;

/** Where a workspace is searched, and for what. */
export interface TextSearch {
  readonly folder: string;
  readonly query: string;
  readonly options: WorkspaceSearchOptions;
}

/** Larger files are neither read nor written by the tools of a workflow. */
export const MAX_TOOL_FILE_BYTES = 2 * 1024 * 1024;

/** Paths begin at the workspace and have "/" between their parts. */
export interface WorkspaceEntry {
  readonly path: string;
  readonly type: 'folder' | 'file';
  readonly sizeBytes?: number;
}

export interface WorkspaceMatch {
  readonly path: string;
  /** Counted from 1. */
  readonly line: number;
  readonly text: string;
}

/** A folder of a workspace, seen from the root. Empty for the root itself. */
interface WorkspaceFolder {
  readonly root: string;
  readonly folder: string;
}

/**
 * Work on texts that could hold up a process, because users choose the files and the patterns. Each
 * call ends by itself.
 */
export interface TextCalls {
  search: { input: TextSearch; result: WorkspaceSearchHit[] };
  replaceAll: {
    input: TextSearch & {
      readonly replacement: string;
      /** The files to change, which have passed the filters; without them the folder is searched. */
      readonly files?: readonly string[];
      readonly isTrial?: boolean;
    };
    result: WorkspaceReplaceResult;
  };
  compareLines: {
    input: { readonly original: string; readonly modified: string };
    result: readonly UnifiedRow[];
  };
  /** Fails with a sentence for the user when it is no description of an API. */
  readApiDocument: { input: ApiDocumentText; result: ParsedApiDocument };
  listEntries: {
    input: WorkspaceFolder & { readonly recursive: boolean; readonly maxEntries: number };
    result: readonly WorkspaceEntry[];
  };
  searchEntries: {
    input: WorkspaceFolder & {
      readonly query: string;
      readonly caseSensitive: boolean;
      readonly maxMatches: number;
    };
    result: { readonly matches: readonly WorkspaceMatch[]; readonly truncated: boolean };
  };
}
