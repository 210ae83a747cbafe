import { subtle } from 'node:crypto';
import type { Stats } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { basename, dirname, extname } from 'node:path';

import { unlessAborted } from '#node/within-time';
import {
  type EmbeddingSelection,
  type KnowledgeDocument,
  MAX_KNOWLEDGE_CHARACTERS,
  type SkippedFile,
} from '#shared/records/knowledge';
import { startOf } from '#shared/text/start-of';

import { sha256 } from '../core/crypto';
import { Id } from '../core/ids';
import { canonicalPathKey } from '../core/paths';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { chunkFile } from './chunk-file';
import { failIfCancelled, pathBelow, SUPPORTED_EXTENSIONS } from './discover-files';
import { knowledgeIndexService, tellIndexProgress } from './knowledge-index-service';
import { assertTitleAvailable, findByTitle } from './knowledge-service';
import { type FileText, readFileText } from './read-file-text';

const MAX_FILE_BYTES = 25 * 1024 * 1024;
/** Another number has files taken in anew that did not change, as they are read in another way. */
const METHOD = 2;

export interface FileOptions {
  /** The folder that its path is told from. */
  readonly workspaceDir: string;
  /** May hold {{fileName}}, {{filePath}} and {{index}}. Without it each document has its file's name. */
  readonly title?: string | undefined;
  /** How many files an import in several calls had before these, for {{index}}. */
  readonly start?: number | undefined;
  readonly source?: KnowledgeDocument['source'];
  readonly embeddingSelection?: EmbeddingSelection;
  /**
   * Whose files they are, such as the id of a workflow, when the folder is a new one each time: they
   * are then known by their paths in it and by what they hold.
   */
  readonly owner?: string;
}

/** What came of files so far. */
export interface Ingested {
  readonly documents: KnowledgeDocument[];
  readonly unchanged: KnowledgeDocument[];
  readonly skipped: SkippedFile[];
  readonly stats: { filesRead: number; chunks: number; characters: number };
}

/**
 * Takes in one file, or the changes since it was taken in before, and waits until it answers
 * questions. `room` is how many characters of it may be stored.
 */
export async function ingestFile(
  path: string,
  options: FileOptions & { readonly tags: readonly string[] },
  ingested: Ingested,
  room = MAX_KNOWLEDGE_CHARACTERS,
  signal?: AbortSignal,
): Promise<void> {
  const uri = pathBelow(options.workspaceDir, path);
  const skip = (reason: string) => void ingested.skipped.push({ path: uri, reason });
  const found = await stat(path);
  if (found.isDirectory()) return skip('This is a folder. Open it, and add the files in it.');
  if (!found.isFile() || !isSupported(path)) return skip('Unsupported file type.');
  assertFileSize(found);
  if (room <= 0) return skip('Ingest character budget reached.');

  const { source = 'file' } = options;
  const { sourceKey, sourceFingerprint } = await identityOf(path, found, options);
  const find = () => knowledgeRepo.getBySourceKey(sourceKey) ?? findWithoutKey(uri, source);

  const known = find();
  if (known && known.sourceFingerprint === sourceFingerprint) {
    if (known.index.status === 'indexed') {
      ingested.unchanged.push(known);
      return skip('Unchanged since the previous ingest.');
    }
    return indexIngested(known.id, options, ingested, skip, signal);
  }

  const newId = known?.id ?? Id.knowledgeDoc();
  const file = await readFileText(path, { signal, onProgress: showReading(newId) });
  const { text, pages } = file;
  failIfCancelled(signal);
  if (!text) return skip('No readable text found.');
  const taken = startOf(text, room);
  const chunks = chunkFile(taken, uri, pages);
  // Somebody may have taken in the same file while this one was read.
  const existing = find();
  // Without new ones, the title and the tags that the user may have given it since stay.
  const title =
    (!options.title?.trim() && existing?.title) ||
    (options.title?.trim()
      ? renderTitle(options.title, uri, (options.start ?? 0) + ingested.documents.length)
      : titleOfFile(path, uri, options));
  const tags = existing && options.tags.length === 0 ? existing.tags : tagsOf(path, options.tags);
  assertTitleAvailable(title, existing?.id);
  const missing = missingPart(taken, file);
  const fields = {
    title,
    tags: [...tags],
    uri,
    sourceKey,
    // Without it the rest of the file is tried the next time. Of scans no more would be read.
    sourceFingerprint: taken.length < text.length ? null : sourceFingerprint,
  };
  const contents = chunks.map((content) => ({ content }));
  const id = existing?.id ?? newId;
  if (existing) knowledgeRepo.updateDocument(id, fields, contents);
  else knowledgeRepo.createDocument({ id, source, ...fields }, contents);
  ingested.stats.filesRead++;
  ingested.stats.chunks += chunks.length;
  ingested.stats.characters += taken.length;
  if (missing) skip(missing);
  await indexIngested(id, options, ingested, skip, signal);
}

/** Whether the file answers questions as it is now. */
export async function isUnchanged(path: string, options: FileOptions): Promise<boolean> {
  const found = await stat(path);
  if (found.size > MAX_FILE_BYTES) return false;
  const { sourceKey, sourceFingerprint } = await identityOf(path, found, options);
  const known = knowledgeRepo.getBySourceKey(sourceKey);
  return known?.sourceFingerprint === sourceFingerprint && known.index.status === 'indexed';
}

async function identityOf(path: string, found: Stats, { workspaceDir, owner }: FileOptions) {
  if (!owner) return fileIdentity(path, found);
  const sourceKey = sha256(`${owner}\0${pathBelow(workspaceDir, path)}`);
  return { sourceKey, sourceFingerprint: await contentFingerprint(path) };
}

/** Fails for a file that is too large to be read. */
export function assertFileSize({ size }: Stats): void {
  if (size > MAX_FILE_BYTES) throw new Error('File is larger than 25 MB.');
}

const isSupported = (path: string) => SUPPORTED_EXTENSIONS.includes(extensionOf(path));

const extensionOf = (path: string) => extname(path).slice(1).toLowerCase();

/** Tells what of a file a document does not have; nothing when it has all of it. */
export function missingPart(
  taken: string,
  { text, pages, unreadScans }: FileText,
): string | undefined {
  if (taken.length === text.length) {
    return unreadScans === undefined
      ? undefined
      : `${unreadScans} of its ${pages} pages are scans that were not read. Split the file to have all of it.`;
  }
  const [stored, all] = [taken, text].map(({ length }) => length.toLocaleString('en-US'));
  return `Only the first ${stored} of its ${all} characters were taken in. Split the file to have all of it.`;
}

/** The file by its place, and its state by size and time. */
export function fileIdentity(path: string, { size, mtimeMs }: Stats) {
  return {
    sourceKey: sha256(canonicalPathKey(path)),
    sourceFingerprint: `${METHOD}:${size}:${Math.trunc(mtimeMs)}`,
  };
}

async function contentFingerprint(path: string): Promise<string> {
  const digest = await subtle.digest('SHA-256', await readFile(path));
  return `${METHOD}:${Buffer.from(digest).toString('hex')}`;
}

/** A document from before sources had keys. */
function findWithoutKey(uri: string, source: KnowledgeDocument['source']) {
  const document = knowledgeRepo.getByUriAndSource(uri, source);
  return document?.sourceKey === null ? document : null;
}

/** A scan takes minutes: whoever waits is told of each page. */
export function showReading(documentId: string) {
  return (message: string) => tellIndexProgress(documentId, 'queued', 0, 0, message);
}

/** "rag", the given tags and the type of the file, each once. */
export const tagsOf = (path: string, tags: readonly string[]): string[] =>
  [...new Set(['rag', ...tags, extensionOf(path)])].filter(Boolean);

async function indexIngested(
  id: string,
  { embeddingSelection }: FileOptions,
  { documents }: Ingested,
  skip: (reason: string) => void,
  signal: AbortSignal | undefined,
): Promise<void> {
  const build = knowledgeIndexService.indexDocument(id, embeddingSelection);
  // The build goes on when nobody waits for it any more.
  const { activated, error } = await unlessAborted(build, signal);
  if (!activated) {
    skip(error ?? 'Indexing did not complete, so this document is not retrievable yet.');
  }
  const document = knowledgeRepo.getDocument(id);
  if (document) documents.push(document);
}

/** Its name. Many folders have a "README.md": where one is known already, the folder tells them apart. */
function titleOfFile(path: string, uri: string, { owner }: FileOptions): string {
  const name = basename(path);
  if (!findByTitle(name)) return name;
  // The folder of a run is a new one each time, so that its name says nothing.
  return owner ? uri : `${basename(dirname(path))}/${name}`;
}

function renderTitle(pattern = '', path: string, produced: number): string {
  const fileName = basename(path);
  const index = String(produced + 1);
  const values: Readonly<Record<string, string>> = { fileName, filePath: path, index };
  const title = pattern.replace(
    /\{\{\s*(fileName|filePath|index)\s*\}\}/g,
    (_, name: string) => values[name] ?? '',
  );
  return title.trim() || fileName || `Document ${index}`;
}
