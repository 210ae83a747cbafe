import type {
  EmbeddingSelection,
  KnowledgeDocument,
  KnowledgeHit,
  KnowledgeImportProgress,
  RetrievalScope,
  SkippedFile,
} from '#shared/records/knowledge';

import { desktop } from '../../desktop/desktop';
import { dialogParent } from '../core/dialog-parent';
import { standIn } from '../standin';

/** The files that can be taken in, by the ends of their names. */
export const SUPPORTED_EXTENSIONS =
  'pdf docx txt md markdown json csv ts tsx js jsx html css scss yml yaml xml sql log xlsx pptx'.split(
    ' ',
  );

/** Lets the user choose files; none when the dialog was cancelled. */
export function selectFiles(): Promise<string[]> {
  return desktop().dialogs.open(
    {
      title: 'Select documents to add to Knowledge',
      choose: 'files',
      several: true,
      filters: [{ name: 'Supported documents', extensions: SUPPORTED_EXTENSIONS }],
    },
    dialogParent(),
  );
}

export interface IngestInput {
  /** Files outside of this folder are refused. */
  readonly workspaceDir: string;
  /** Files and folders, absolute or as seen from that folder. */
  readonly paths: readonly string[];
  /** May hold {{fileName}}, {{filePath}} and {{index}}. Without it each document has its file's name. */
  readonly title?: string;
  readonly tags?: readonly string[] | string;
  readonly source?: KnowledgeDocument['source'];
  readonly maxFiles?: number;
  readonly maxDepth?: number;
  readonly embeddingSelection?: EmbeddingSelection;
  /**
   * Whose files they are, such as the id of a workflow, when the folder is a new one each time: they
   * are then known by their paths in it and by what they hold.
   */
  readonly owner?: string;
}

export interface IngestResult {
  /** What was taken in, as it is after its index build. */
  readonly documents: readonly KnowledgeDocument[];
  /** The documents of files that have not changed since the last time. They are in `skipped`, too. */
  readonly unchanged: readonly KnowledgeDocument[];
  readonly skipped: readonly SkippedFile[];
  readonly stats: {
    readonly filesRead: number;
    readonly chunks: number;
    readonly characters: number;
  };
}

export interface RagQuery {
  readonly query: string;
  readonly k?: number;
  /** A document must have all of them. */
  readonly tags?: readonly string[] | string;
  readonly source?: KnowledgeDocument['source'] | 'any';
  readonly documentIds?: readonly string[];
}

export interface RagQueryResult {
  readonly query: string;
  readonly hits: readonly KnowledgeHit[];
  /** Markdown for a prompt. */
  readonly context: string;
  readonly scopes: readonly RetrievalScope[];
  readonly grounded: boolean;
}

/** Turns files into knowledge, and answers the questions of workflows from it. */
export const ragService = standIn('The knowledge base', (missing) => ({
  /** Takes in files and folders. What cannot be taken in is told, and ends nothing. */
  ingest: async (_input: IngestInput, _signal?: AbortSignal): Promise<IngestResult> => missing(),
  /** Takes in files that the user chose, wherever they lie. */
  ingestFiles: async (
    _filePaths: readonly string[],
    _options: Pick<IngestInput, 'title' | 'tags' | 'embeddingSelection'>,
    _onProgress?: (progress: Omit<KnowledgeImportProgress, 'operationId'>) => void,
  ): Promise<IngestResult> => missing(),
  /** Gives a document the text of another file, under its old id and title. */
  replaceDocumentFile: async (_id: string, _filePath: string): Promise<KnowledgeDocument> =>
    missing(),
  query: async (_question: RagQuery): Promise<RagQueryResult> => missing(),
}));
