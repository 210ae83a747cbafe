/*
 * Keeps passages and their vectors in an SQLite file and finds them by words or by vectors. Calls
 * other than closing run through withIndex, which opens the folder's index or reuses the open one,
 * and starts again with an empty file when SQLite reports damage. Code here writes to the passages
 * alone, and triggers carry the changes into the full-text table. Both searches first fill a
 * temporary table with the rows of the wanted builds, and it stays filled for the next search.
 */
import { closeSync, mkdirSync, openSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { load } from '@photostructure/sqlite-vec';

import { messageOf } from '#shared/errors';
import type {
  BuildKey,
  IndexedPassage,
  KnowledgeCalls,
  SearchedBuild,
} from '#shared/worker-calls/knowledge';

import { questionWords, unspacedWords } from './question-words';

/** Folders of earlier forms of the index. */
const OUTDATED = ['knowledge_chunks', 'knowledge_chunks_v2'];
const FOLDER = 'knowledge_chunks_v3';
const FILE = 'index.db';

/**
 * One row for each passage of each build. The vector stands before the text, so that a search by
 * vectors does not read past texts.
 */
const TABLES = `
  PRAGMA busy_timeout = 10000;
  PRAGMA page_size = 16384;
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = NORMAL;
  PRAGMA temp_store = MEMORY;
  PRAGMA mmap_size = 30000000000;
  CREATE TABLE IF NOT EXISTS passages (
    id INTEGER PRIMARY KEY,
    document_id TEXT NOT NULL,
    build INTEGER NOT NULL,
    ordinal INTEGER NOT NULL,
    vector BLOB,
    text TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS passages_of_build ON passages (document_id, build);
  CREATE VIRTUAL TABLE IF NOT EXISTS words USING fts5 (
    text, content = 'passages', content_rowid = 'id', tokenize = 'porter unicode61'
  );
  CREATE TRIGGER IF NOT EXISTS passage_added AFTER INSERT ON passages BEGIN
    INSERT INTO words (rowid, text) VALUES (new.id, new.text);
  END;
  CREATE TRIGGER IF NOT EXISTS passage_removed AFTER DELETE ON passages BEGIN
    INSERT INTO words (words, rowid, text) VALUES ('delete', old.id, old.text);
  END;
  CREATE TEMP TABLE searched (id INTEGER PRIMARY KEY, vector INTEGER);`;

/** The codes by which SQLite says that a file is damaged, or no database at all. */
const DAMAGED = [11, 26];

type Input<Name extends keyof KnowledgeCalls> = KnowledgeCalls[Name]['input'];

/**
 * The state of one connection. The temporary table vanishes with the connection, so a new object
 * has to start without a key for it.
 */
interface OpenIndex {
  readonly folder: string;
  readonly db: DatabaseSync;
  /**
   * Why the vector extension did not load, or null. Search by words works either way.
   */
  readonly vectorFault: string | null;
  /** What the table of searched rows holds. */
  searched?: string;
}

/**
 * At most one index is open; asking for another folder closes it.
 */
let opened: OpenIndex | undefined;

function openIndex(folder: string): OpenIndex {
  if (opened?.folder === folder) return opened;
  closeIndex();
  for (const name of OUTDATED) rmSync(join(folder, name), { recursive: true, force: true });
  const file = join(folder, FOLDER, FILE);
  // What is in there is the user's: nobody else on this machine may read it.
  mkdirSync(join(folder, FOLDER), { recursive: true, mode: 0o700 });
  // Creates the file with narrow rights before SQLite would create it with its defaults. Opening
  // for appending leaves an existing file's content alone.
  closeSync(openSync(file, 'a', 0o600));
  const db = new DatabaseSync(file, { allowExtension: true });
  try {
    db.exec(TABLES);
  } catch (error) {
    // This connection is not in "opened" yet, so closeIndex could not reach it. It has to be
    // closed before the files are removed.
    db.close();
    if (isDamaged(error)) removeFiles(folder);
    throw error;
  }
  // A failure to load the extension is kept as text and not thrown, so the index opens without
  // vector search.
  opened = { folder, db, vectorFault: loadVectors(db) };
  return opened;
}

function loadVectors(db: DatabaseSync): string | null {
  try {
    load(db);
    return null;
  } catch (error) {
    return messageOf(error);
  }
}

export function closeIndex(): void {
  opened?.db.close();
  opened = undefined;
}

/**
 * The low byte of an extended code is the primary one: 267 & 0xff is 11, which is damage. An error
 * without a code becomes 0 and is not.
 */
const isDamaged = (error: unknown) => DAMAGED.includes(Number(Object(error).errcode) & 0xff);

function removeFiles(folder: string): void {
  // The log files go too, since they belong to the database that is being removed. Those that do
  // not exist are passed over.
  for (const end of ['', '-wal', '-shm']) rmSync(join(folder, FOLDER, FILE + end), { force: true });
}

/** All that the index holds can be made again, so a damaged file gives way to a new one. */
function withIndex<Result>(folder: string, work: (index: OpenIndex) => Result): Result {
  // After damage the work runs a second time, now on an empty index, so it must bear being
  // repeated. A second failure goes to the caller.
  try {
    return work(openIndex(folder));
  } catch (error) {
    if (!isDamaged(error)) throw error;
    closeIndex();
    removeFiles(folder);
    return work(openIndex(folder));
  }
}

/**
 * Answers with the reason why vectors cannot be searched, or null when they can.
 */
export const openForUse = ({ folder }: Input<'open'>) =>
  withIndex(folder, ({ vectorFault }) => vectorFault);

/**
 * One transaction for the build: a failure on any passage leaves none of them behind.
 */
export const writeBuild = ({ folder, build, passages }: Input<'write'>) =>
  withIndex(folder, ({ db }) =>
    inTransaction(db, () => {
      const insert = db.prepare(
        'INSERT INTO passages (document_id, build, ordinal, vector, text) VALUES (?, ?, ?, ?, ?)',
      );
      for (const { ordinal, text, vector } of passages) {
        // The build's key spreads into document and build number, the first two columns. A passage
        // without a vector can still be found by its words.
        insert.run(...build, ordinal, vector ? bytesOf(vector) : null, text);
      }
    }),
  );

export const dropBuilds = ({ folder, documentId, build }: Input<'drop'>) =>
  withIndex(folder, ({ db }) => {
    // Without a build number the condition compares the column with itself, so all builds of the
    // document go. With 3, only build 3 does.
    db.prepare('DELETE FROM passages WHERE document_id = ? AND build = ifnull(?, build)').run(
      documentId,
      build ?? null,
    );
  });

/**
 * Removes the builds that are not wanted and answers with the wanted ones that are missing. With
 * ["a",1] and ["b",2] wanted and ["a",1] and ["a",0] held, ["a",0] is deleted and ["b",2]
 * returned.
 */
export const keepOnly = ({ folder, builds }: Input<'keepOnly'>) =>
  withIndex(folder, ({ db }): BuildKey[] => {
    const wanted = new Map(builds.map((build) => [JSON.stringify(build), build]));
    const held = db.prepare('SELECT DISTINCT document_id, build FROM passages').all();
    const remove = db.prepare('DELETE FROM passages WHERE document_id = ? AND build = ?');
    for (const { document_id: documentId = null, build = null } of held) {
      // Deleting from the map both tells whether the build is wanted and crosses it off, so what
      // remains at the end was not held.
      const isWanted = wanted.delete(JSON.stringify([documentId, build]));
      if (!isWanted) remove.run(documentId, build);
    }
    return [...wanted.values()];
  });

const PASSAGE = 'passages.id, document_id AS documentId, ordinal, passages.text';

export const findWords = ({ folder, builds, question, limit }: Input<'findWords'>) =>
  withIndex(folder, (index): IndexedPassage[] => {
    const { db } = index;
    const count = selectBuilds(index, builds);
    // Tells an index that lacks the documents, as after a fresh start, from a search without a
    // hit. Asking for no builds at all is no error.
    if (builds.length > 0 && count === 0) throw new Error('The index has none of these documents.');
    // Words hold letters, marks and digits alone, so they can be quoted for the query as they are.
    // "Red not blue" becomes "red" OR "not" OR "blue", where the quotes keep "not" from acting as
    // an operator.
    const words = questionWords(question);
    if (words.length === 0) return [];
    // The "+" lets the words lead: each passage that has one is looked up among those searched.
    const found = db
      .prepare(
        `SELECT ${PASSAGE} FROM (
           SELECT rowid AS id, rank FROM words
           WHERE words MATCH ? AND +rowid IN (SELECT id FROM searched) ORDER BY rank LIMIT ?
         ) AS found JOIN passages USING (id) ORDER BY found.rank, id`,
      )
      .all(words.map((word) => `"${word}"`).join(' OR '), limit)
      .map(toPassage);
    // Matches within unspaced text come first, and a passage found both ways is kept once, at that
    // earlier place.
    const within = findWithin(db, unspacedWords(question), limit);
    const isWithin = new Set(within.map(({ id }) => id));
    return [...within, ...found.filter(({ id }) => !isWithin.has(id))].slice(0, limit);
  });

/** Reads the texts themselves. Those with the most of the words come first. */
function findWithin(db: DatabaseSync, words: readonly string[], limit: number): IndexedPassage[] {
  if (words.length === 0) return [];
  // Each comparison yields 0 or 1, so the sum is the number of different words found: a passage
  // with two of three gets 2, however often they occur.
  const count = words.map(() => '(instr(passages.text, ?) > 0)').join(' + ');
  return db
    .prepare(
      `SELECT ${PASSAGE}, ${count} AS hits FROM searched JOIN passages USING (id)
       WHERE hits > 0 ORDER BY hits DESC, passages.id LIMIT ?`,
    )
    .all(...words, limit)
    .map(toPassage);
}

export const findVectors = ({ folder, builds, vectors, limit }: Input<'findVectors'>) =>
  withIndex(folder, (index): IndexedPassage[][] => {
    selectBuilds(index, builds);
    // An empty outer list, unlike one empty list for each vector, when the extension is not there.
    if (index.vectorFault) return [];
    // Vectors of another width cannot be compared: the model may have changed under its name.
    const find = index.db.prepare(
      `SELECT ${PASSAGE} FROM (
         SELECT id, vec_distance_cosine(passages.vector, :vector) AS distance
         FROM searched JOIN passages USING (id)
         WHERE searched.vector = :at AND length(passages.vector) = length(:vector)
         ORDER BY distance LIMIT :limit
       ) AS found JOIN passages USING (id) ORDER BY found.distance, id`,
    );
    // The position of a vector picks its rows: vectors[0] is compared with the builds marked 0,
    // and so on. A gap in the list keeps its place with an empty result.
    return vectors.map((vector, at) =>
      vector ? find.all({ vector: bytesOf(vector), at, limit }).map(toPassage) : [],
    );
  });

const toPassage = (row: Record<string, unknown>): IndexedPassage => ({
  id: Number(row['id']),
  documentId: String(row['documentId']),
  ordinal: Number(row['ordinal']),
  text: String(row['text']),
});

/**
 * Looks up which rows are searched, and answers how many. The rows of a build that may be searched
 * never change, so the same builds are looked up once.
 */
function selectBuilds(index: OpenIndex, builds: readonly SearchedBuild[]): number {
  const { db } = index;
  const key = JSON.stringify(builds);
  if (index.searched !== key) {
    // Forgotten before the table changes. If filling it fails, the next call must not take a
    // half-filled table for the right one.
    index.searched = undefined;
    db.exec('DELETE FROM searched');
    // A build of ["d1",3,0] selects the passages of build 3 of "d1" for the vector at position 0.
    // The row id is the primary key, so a build may be named only once.
    db.prepare(
      `INSERT INTO searched SELECT passages.id, wanted.value ->> 2
       FROM json_each(?) AS wanted JOIN passages
         ON document_id = wanted.value ->> 0 AND build = wanted.value ->> 1`,
    ).run(key);
    index.searched = key;
  }
  return Number(db.prepare('SELECT count(*) AS count FROM searched').get()?.['count']);
}

/**
 * A view of the same memory without a copy. Offset and length matter because the array may be a
 * slice of a larger buffer.
 */
const bytesOf = ({ buffer, byteOffset, byteLength }: Float32Array) =>
  new Uint8Array(buffer, byteOffset, byteLength);

function inTransaction(db: DatabaseSync, work: () => void): void {
  // Takes the write lock at once, so waiting for another writer happens before any work is done.
  db.exec('BEGIN IMMEDIATE');
  try {
    work();
    db.exec('COMMIT');
  } catch (error) {
    // SQLite ends the transaction itself on some errors. A rollback would then throw and hide the
    // first error.
    if (db.isTransaction) db.exec('ROLLBACK');
    throw error;
  }
}
