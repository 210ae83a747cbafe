/*
 * Turns files into indexed documents and answers questions from them. `ingest` and `ingestFiles`
 * pass one record from file to file through `ingestFile`; a file that fails becomes an entry in
 * `skipped`, and `finishIngest` audits and returns the record. `replaceDocumentFile` throws
 * instead, in some cases after the new text was saved. `query` narrows the scopes by document, tag
 * and source before `findPassages` searches them, and then renders the hits for a prompt.
 */
import { stat } from 'node:fs/promises';
import { basename, dirname, extname } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';

import {
  type KnowledgeDocument,
  type KnowledgeHit,
  type KnowledgeImportProgress,
  MAX_KNOWLEDGE_CHARACTERS,
  MOST_FILES_AT_ONCE,
  type RetrievalScope,
  type SkippedFile,
} from '#shared/records/knowledge';
import { startOf } from '#shared/text/start-of';

import { desktop } from '../../desktop/desktop';
import { recordAudit } from '../audit/audit';
import { dialogParent } from '../core/dialog-parent';
import { createLogger } from '../core/logger';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { chunkFile } from './chunk-file';
import { discoverFiles, failIfCancelled, pathBelow, SUPPORTED_EXTENSIONS } from './discover-files';
import { fileFailure } from './file-failure';
import { findPassages } from './find-passages';
import {
  assertFileSize,
  fileIdentity,
  type FileOptions,
  type Ingested,
  ingestFile,
  isUnchanged,
  missingPart,
  showReading,
  tagsOf,
} from './ingest-file';
import { getDocument, knowledgeIndexService } from './knowledge-index-service';
import { renderRagContext } from './rag-context';
import { readFileText } from './read-file-text';

/**
 * A larger `maxDepth` is lowered to this, not refused.
 */
const DEEPEST_FOLDER = 12;
const DEFAULT_DEPTH = 4;
/**
 * Further tags are dropped without a message.
 */
const MOST_TAGS = 20;
const DEFAULT_HITS = 5;
const MOST_HITS = 25;

export interface IngestInput extends FileOptions {
  /** Files outside of this folder are refused. */
  readonly workspaceDir: string;
  /** Files and folders, absolute or as seen from that folder. */
  readonly paths: readonly string[];
  /**
   * A string is split at commas and line breaks. The entries of a list are not split.
   */
  readonly tags?: readonly string[] | string;
  readonly maxFiles?: number;
  readonly maxDepth?: number;
}

export interface IngestResult {
  /** What was taken in, as it is after its index build. */
  readonly documents: readonly KnowledgeDocument[];
  /** The documents of files that have not changed since the last time. They are in `skipped`, too. */
  readonly unchanged: readonly KnowledgeDocument[];
  /**
   * A file that was taken in only in part is told here as well, so it can be in `documents` at the
   * same time.
   */
  readonly skipped: readonly SkippedFile[];
  readonly stats: {
    readonly filesRead: number;
    readonly chunks: number;
    /**
     * `ingest` subtracts this from the most that one call may take in.
     */
    readonly characters: number;
  };
}

export interface RagQuery {
  readonly query: string;
  readonly k?: number;
  /** A document must have all of them. */
  readonly tags?: readonly string[] | string;
  readonly source?: KnowledgeDocument['source'] | 'any';
  /**
   * An empty list means the same as none: every retrievable document is searched.
   */
  readonly documentIds?: readonly string[];
}

export interface RagQueryResult {
  readonly query: string;
  /**
   * May hold more than `context`, which leaves out near repeats and ends at its size limit.
   */
  readonly hits: readonly KnowledgeHit[];
  /** Markdown for a prompt. */
  readonly context: string;
  /**
   * What was searched after filtering, including scopes that gave no hit.
   */
  readonly scopes: readonly RetrievalScope[];
  /**
   * True as soon as there is one hit; it does not say how well the hit fits.
   */
  readonly grounded: boolean;
}

const logger = createLogger('rag-service');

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

/** Turns files into knowledge, and answers the questions of workflows from it. */
export const ragService = {
  /** Takes in files and folders. What cannot be taken in is told, and ends nothing. */
  async ingest(input: IngestInput, signal?: AbortSignal): Promise<IngestResult> {
    const { workspaceDir } = input;
    // Blank paths are dropped first, so a list of nothing but blanks fails as a whole like an
    // empty one.
    const paths = input.paths.map((path) => path.trim()).filter(Boolean);
    if (paths.length === 0) {
      throw new Error('Provide at least one file or folder path to ingest.');
    }
    const limits = {
      maxFiles: wholeNumber(input.maxFiles, MOST_FILES_AT_ONCE, 1, MOST_FILES_AT_ONCE),
      maxDepth: wholeNumber(input.maxDepth, DEFAULT_DEPTH, 0, DEEPEST_FOLDER),
      // Discovery gets this check so that known files take no places: with a limit of 2 and three
      // files, a second call reaches the third.
      isUnchanged: (path: string) => isUnchanged(path, input),
    };
    const { files, skipped } = await discoverFiles(workspaceDir, paths, limits, signal);
    const ingested = startIngest(skipped);
    // Counts the files found, not the paths given: a folder with a single file keeps the title as
    // it is.
    const title = titlePattern(input.title, files.length === 1);
    // The cleaned title and tags stand after the spread, so they replace the raw ones.
    const options = { ...input, title, tags: cleanTags(input.tags) };
    for (const file of files) {
      // Throws between files, so a cancelled call gives no result and writes no audit entry.
      failIfCancelled(signal);
      // Gives the event loop a turn before each file, so that other work, a cancel among it, gets
      // in between.
      await nextTurn();
      // The files of one call share the limit: of 2,000,000 characters, a first file with
      // 1,500,000 leaves 500,000 for the next.
      const room = MAX_KNOWLEDGE_CHARACTERS - ingested.stats.characters;
      await ingestFile(file, options, ingested, room, signal).catch((error: unknown) => {
        // A cancel may surface as an error of the file. Checked first, it ends the call and is not
        // listed as a skipped file.
        failIfCancelled(signal);
        ingested.skipped.push({ path: pathBelow(workspaceDir, file), reason: fileFailure(error) });
      });
    }
    return finishIngest(ingested);
  },

  /** Takes in files that the user chose, wherever they lie: from `start` on those of `total`. */
  async ingestFiles(
    filePaths: readonly string[],
    {
      title,
      tags,
      embeddingSelection,
      start = 0,
      total = filePaths.length,
    }: Pick<IngestInput, 'title' | 'tags' | 'embeddingSelection' | 'start'> & {
      readonly total?: number | undefined;
    },
    onProgress: (progress: Omit<KnowledgeImportProgress, 'operationId'>) => void = () => {},
  ): Promise<IngestResult> {
    // Goes by `total`, not by this call, so a single file out of a larger group is still numbered
    // and gets a title of its own.
    const isOne = total === 1;
    const pattern = titlePattern(title, isOne);
    const ingested = startIngest();
    const tell = (stage: KnowledgeImportProgress['stage'], done: number, message: string) => {
      // Stays at 99 until the last message. The third of ten files shows 23 percent at 2.3 and 30
      // at 3.
      onProgress({ stage, percent: Math.min(99, Math.round((done / total) * 100)), message });
    };
    for (const [at, path] of filePaths.entries()) {
      const done = start + at;
      const name = basename(path);
      const place = isOne ? '' : ` (${done + 1} of ${total})`;
      tell('preparing', done + 0.05, `Reading ${name}${place}…`);
      const work = `Extracting text and building searchable chunks from ${name}…`;
      tell('chunking', done + 0.3, work);
      // Each file has its own folder as the workspace, so files from anywhere are accepted.
      const options = { workspaceDir: dirname(path), title: pattern, embeddingSelection, start };
      await ingestFile(path, { ...options, tags: cleanTags(tags) }, ingested).catch(
        (error: unknown) => ingested.skipped.push({ path: name, reason: fileFailure(error) }),
      );
      const end = isOne ? `Indexed ${name}.` : `Indexed ${done + 1} of ${total} file(s).`;
      tell('indexing', done + 1, end);
    }
    // Only the call that reaches the total reports the end: of two files sent singly, the one with
    // `start` 1 does.
    if (start + filePaths.length >= total) {
      onProgress({ stage: 'complete', percent: 100, message: 'Saved and ready for retrieval.' });
    }
    return finishIngest(ingested);
  },

  /** Gives a document the text of another file, under its old id and title. */
  async replaceDocumentFile(id: string, filePath: string): Promise<KnowledgeDocument> {
    // Called for its check alone, before any file is touched; the document is read again further
    // down.
    getDocument(id);
    const found = await stat(filePath).catch((cause: unknown) => {
      throw new Error(fileFailure(cause), { cause });
    });
    assertFileSize(found);
    const identity = fileIdentity(filePath, found);
    const owner = knowledgeRepo.getBySourceKey(identity.sourceKey);
    // The document's own file passes, so it can be read anew.
    if (owner && owner.id !== id) {
      throw new Error(
        `“${owner.title}” was made from this file already. Remove that item first, or choose another file.`,
      );
    }
    const file = await readFileText(filePath, { onProgress: showReading(id) });
    const { text, pages } = file;
    // Stands before the update, so a file without text leaves the document as it was.
    if (!text) throw new Error('No readable text was found in that file.');
    const taken = startOf(text, MAX_KNOWLEDGE_CHARACTERS);
    const missing = missingPart(taken, file);
    const uri = basename(filePath);
    // Read after the slow extraction, so a title or tags changed in the meantime are kept.
    const { title, tags, uri: previous } = getDocument(id);
    // The type tag of the old file, `txt` for `a.txt`. It is taken out below, and `tagsOf` adds
    // the new one.
    const previousType = extname(previous ?? '')
      .slice(1)
      .toLowerCase();
    // Saves the passages before the index build, so a failed build leaves the new text in place.
    // When part of the file is missing the fingerprint is null, and a later ingest does not take
    // the file as unchanged.
    knowledgeRepo.updateDocument(
      id,
      {
        title,
        tags: tagsOf(
          filePath,
          tags.filter((tag) => tag !== previousType),
        ),
        uri,
        sourceKey: identity.sourceKey,
        sourceFingerprint: missing ? null : identity.sourceFingerprint,
      },
      chunkFile(taken, uri, pages).map((content) => ({ content })),
    );
    const { activated, error } = await knowledgeIndexService.indexDocument(id);
    if (!activated) {
      throw new Error(
        error ??
          'The replacement was saved but could not be indexed, so it is not retrievable yet.',
      );
    }
    recordAudit({ action: 'Knowledge File Replaced', newValue: { id, title, uri } });
    // Comes last: by now the shortened text is saved, indexed and audited, and the error only
    // tells what is missing.
    if (missing) throw new Error(`The replacement was saved, but not whole. ${missing}`);
    return getDocument(id);
  },

  /** The best passages for a question, and a context for a prompt made of them. */
  async query({
    query,
    k,
    tags,
    source = 'any',
    documentIds = [],
  }: RagQuery): Promise<RagQueryResult> {
    const question = query.trim();
    if (!question) throw new Error('Knowledge query is required.');
    // 0 becomes 1, 100 becomes 25 and 2.7 becomes 2.
    const count = wholeNumber(k, DEFAULT_HITS, 1, MOST_HITS);
    const wanted = cleanTags(tags).map((tag) => tag.toLowerCase());
    // Scopes carry only document ids, so tags and source are looked up here.
    const documents = new Map(knowledgeRepo.listRetrievable().map((found) => [found.id, found]));
    const scopes = (
      documentIds.length > 0
        ? knowledgeIndexService.scopesFor(documentIds)
        : knowledgeIndexService.allRetrievableScopes()
    ).filter(({ documentId }) => {
      const document = documents.get(documentId);
      // A scope whose document is not in the map has no tags. It passes only when neither tags nor
      // a source were asked for.
      const has = document?.tags.map((tag) => tag.toLowerCase()) ?? [];
      const isFromSource = source === 'any' || document?.source === source;
      return isFromSource && wanted.every((tag) => has.includes(tag));
    });
    const { hits } = await findPassages(question, scopes, count, 'frequency');
    const grounded = hits.length > 0;
    return { query: question, hits, context: renderRagContext(hits), scopes, grounded };
  },
};

/**
 * Copies the list, so later entries do not end up in the one that discovery returned.
 */
const startIngest = (skipped: readonly SkippedFile[] = []): Ingested => ({
  documents: [],
  unchanged: [],
  skipped: [...skipped],
  stats: { filesRead: 0, chunks: 0, characters: 0 },
});

function finishIngest(ingested: Ingested): IngestResult {
  const { documents, skipped, stats } = ingested;
  // Names the documents taken in, but only counts the skipped files. Written even when nothing was
  // taken in.
  recordAudit({
    action: 'RAG Knowledge Ingest',
    newValue: {
      documents: documents.map(({ id, title, uri }) => ({ id, title, uri })),
      skipped: skipped.length,
    },
  });
  logger.info('RAG ingest complete', { ...stats, skipped: skipped.length });
  return ingested;
}

/** Several files cannot all have one title. */
function titlePattern(given = '', isOne: boolean): string {
  // For several files `Doc` becomes `Doc — {{fileName}}`. A title with a placeholder stays as
  // given, and a blank one stays empty.
  const title = given.trim();
  return !title || isOne || title.includes('{{') ? title : `${title} — {{fileName}}`;
}

function cleanTags(tags: readonly string[] | string = []): string[] {
  const list = typeof tags === 'string' ? tags.split(/[\n,]/) : tags;
  // Blanks go before the cut, so they do not count towards the limit. Repeated tags are not
  // removed here.
  return list
    .map((tag) => tag.trim())
    .filter(Boolean)
    .slice(0, MOST_TAGS);
}

function wholeNumber(value: number | undefined, otherwise: number, least: number, most: number) {
  // Infinity and NaN give the default, not the nearest limit.
  if (value === undefined || !Number.isFinite(value)) return otherwise;
  // The fraction goes before the limits apply: 0.9 becomes 0 and is then raised to a `least` of 1.
  return Math.min(most, Math.max(least, Math.trunc(value)));
}
