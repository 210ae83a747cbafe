/*
 * Runs `applyPendingRestore` on real SQLite files in a temporary folder. The old database keeps
 * its only row in the write-ahead log, so reading 'old' afterwards proves that the log stayed with
 * its database, and reading 'restored' proves that it did not reach the new one.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  truncateSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { terminal } from '../core/terminal';
import { applyPendingRestore } from './pending-restore';

let folder: string;
let file: string;
let backups: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-restore-'));
  backups = join(folder, 'backups');
  file = join(folder, 'orvane.db');
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Writes a database whose one row lies in its write-ahead log, as a killed process leaves it. */
function writeKilledDatabase(note: string) {
  const live = join(folder, 'live.db');
  const db = new DatabaseSync(live);
  db.exec(`PRAGMA journal_mode = WAL; CREATE TABLE notes (text);`);
  // Moves the table into the main file and empties the log, so that the log then holds the
  // inserted row alone.
  db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  db.prepare('INSERT INTO notes VALUES (?)').run(note);
  // Copied while the connection is open: closing the last one writes the log into the main file
  // and deletes it.
  for (const ending of ['', '-wal', '-shm']) copyFileSync(live + ending, file + ending);
  db.close();
  rmSync(live);
}

function writeBackup(note: string) {
  const db = new DatabaseSync(`${file}.restore`);
  db.exec('CREATE TABLE notes (text)');
  db.prepare('INSERT INTO notes VALUES (?)').run(note);
  db.close();
}

function readNotes() {
  const db = new DatabaseSync(file);
  const notes = db.prepare('SELECT text FROM notes').all();
  db.close();
  return notes.map((note) => note['text']);
}

it('restores the backup whole, whatever log the old database left behind', () => {
  writeKilledDatabase('old');
  writeBackup('restored');
  applyPendingRestore(file, backups);
  expect(readNotes()).toEqual(['restored']);
  // The exact listing also shows that no staged backup, log or `.replaced` file is left over.
  expect(readdirSync(folder)).toEqual(['backups', 'orvane.db']);
});

it('leaves a database alone that has no backup waiting', () => {
  writeKilledDatabase('old');
  applyPendingRestore(file, backups);
  expect(readNotes()).toEqual(['old']);
});

it('keeps all of the old database when the backup cannot take its place', () => {
  const report = vi.spyOn(terminal, 'error').mockImplementation(() => {});
  writeKilledDatabase('old');
  const kept = `${file}.kept`;
  renameSync(file, kept);
  // A folder that is not empty makes the last rename fail, after the log files were moved aside.
  // They must then be put back.
  mkdirSync(join(file, 'in the way'), { recursive: true });
  writeBackup('restored');
  applyPendingRestore(file, backups);
  expect(report).toHaveBeenCalledWith(
    '[main] Failed to apply pending restore:',
    expect.any(String),
  );

  rmSync(file, { recursive: true });
  renameSync(kept, file);
  expect(readNotes()).toEqual(['old']);
  // The backup still waits, so a later call can try again.
  expect(existsSync(`${file}.restore`)).toBe(true);
});

// SQLite opens a file of 0 bytes as an empty, healthy database, so only the size check catches
// that case. With 4096 bytes the file ends after its first page, and the check by SQLite fails.
it.each([0, 4096])('keeps the database when only %i bytes of the backup are there', (length) => {
  const report = vi.spyOn(terminal, 'error').mockImplementation(() => {});
  writeKilledDatabase('old');
  writeBackup('restored');
  truncateSync(`${file}.restore`, length);
  applyPendingRestore(file, backups);
  // One report means that the backup was turned down before the old database was touched.
  expect(report).toHaveBeenCalledOnce();
  expect(readNotes()).toEqual(['old']);
});

it('takes up an attempt that was cut short', () => {
  writeKilledDatabase('old');
  writeBackup('restored');
  // The state after a process ended between moving the log aside and renaming the backup. The log
  // must return first, so that the copy kept among the backups includes its row.
  renameSync(`${file}-wal`, `${file}-wal.replaced`);
  applyPendingRestore(file, backups);
  expect(readNotes()).toEqual(['restored']);
  expect(readdirSync(folder)).toEqual(['backups', 'orvane.db']);
});
