/*
 * Exercises the database client with real files: opening and closing, settings of the connection,
 * recovery from damage, transactions, backups and sudden death of the process. The client holds
 * one open database at a time, so each test takes a fresh path and the database is closed after
 * each. Damage is made by overwriting or cutting bytes while the file is closed, and is then met
 * through the normal start. Locks and kills need a second process, which the tests spawn.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';

import { buildSync } from 'esbuild';
import { afterEach, expect, test } from 'vitest';

import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import {
  closeDatabase,
  damagedDatabase,
  getDb,
  getRawDb,
  initDatabase,
  withTransaction,
} from './client';
import { Connection } from './connection';
import { quarantineCorruptDatabase } from './quarantine';
import { settings } from './schema/settings';

const dataFolder = useTemporaryDataFolder();
/**
 * Also tells a test which folder the latest newFilePath() call named, as `profile-${tests}`.
 */
let tests = 0;

/** A file in a folder that does not exist yet. */
const newFilePath = () => join(dataFolder, `profile-${++tests}`, 'orvane.db');

const setting = (key: string) => ({ id: key, key, value: 'text' });
/**
 * The database keeps its own migration.* rows in the same table, so they are left out of what the
 * tests compare.
 */
const storedKeys = () =>
  getDb()
    .list(settings)
    .map(({ key }) => key)
    .filter((key) => !key.startsWith('migration.'));

// A database left open would be handed to the next test, since a second initDatabase returns the
// open one.
afterEach(closeDatabase);

test('the database is open between its start and its end, and only once', () => {
  const filePath = newFilePath();
  expect(getDb).toThrow('Database not initialised. Call initDatabase() during app bootstrap.');
  expect(getRawDb).toThrow('Database not initialised.');

  const db = initDatabase({ filePath });
  // The second path is ignored while a database is open, and the next line checks that not even
  // its folder was made.
  expect(initDatabase({ filePath: newFilePath() })).toBe(db);
  expect(readdirSync(dataFolder)).not.toContain(`profile-${tests}`);
  db.insert(settings, setting('kept'));
  closeDatabase();
  // Closing twice must be harmless, as afterEach also closes after tests that have done so
  // themselves.
  closeDatabase();
  expect(getDb).toThrow();
  // The write-ahead log and its shared memory file are gone after a proper close, so the single
  // file holds everything.
  expect(readdirSync(join(filePath, '..'))).toEqual(['orvane.db']);

  initDatabase({ filePath });
  expect(storedKeys()).toEqual(['kept']);
});

test('the connection keeps a log of changes, waits for locks and enforces references', () => {
  initDatabase({ filePath: newFilePath() });
  const value = (pragma: string) => Object.values(getRawDb().pragma(pragma)[0] ?? {})[0];

  // A negative cache size counts KiB instead of pages, so -8000 is about 8 MB.
  expect(
    ['journal_mode', 'busy_timeout', 'foreign_keys', 'synchronous', 'temp_store', 'cache_size'].map(
      value,
    ),
  ).toEqual(['wal', 5000, 1, 1, 2, -8000]);
});

test('a start waits until the process before it lets go of the file', async () => {
  const filePath = newFilePath();
  initDatabase({ filePath });
  closeDatabase();
  // The child takes the lock with a real write, since the exclusive mode alone locks nothing until
  // the file is used. It holds on for 300 ms, well below the busy timeout of 5000 ms.
  const holder = `
    const db = new (require('node:sqlite').DatabaseSync)(process.argv[1]);
    db.exec('PRAGMA locking_mode = EXCLUSIVE; DELETE FROM metrics');
    console.log('locked');
    setTimeout(() => db.close(), 300);`;
  const child = spawn(process.execPath, ['-e', holder, filePath], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // The child prints only after its write, so the lock is surely held when the start is attempted.
  await once(child.stdout, 'data');

  expect(() => initDatabase({ filePath })).not.toThrow();
});

test('a corrupt file is set aside, and a new database takes its place', () => {
  const filePath = newFilePath();
  const folder = join(filePath, '..');
  mkdirSync(folder);
  writeFileSync(filePath, 'These are not the bytes of a database. '.repeat(100));

  initDatabase({ filePath });

  getDb().insert(settings, setting('new'));
  expect(storedKeys()).toEqual(['new']);
  const copies = readdirSync(folder).filter((name) => name.includes('.corrupt-'));
  // The copy carries a UTC time with hyphens in place of colons and the dot, as Windows allows no
  // colon in a file name.
  expect(copies).toEqual([
    expect.stringMatching(/^orvane\.db\.corrupt-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z$/),
  ]);
  expect(readFileSync(join(folder, `${copies}`), 'utf8')).toMatch(/^These are not/);
  expect(damagedDatabase()).toEqual({ path: join(folder, `${copies}`), recoveredRows: 0 });
});

// The last number is how many of the 1000 rows must at least survive. Cutting to 70% leaves a
// loose bound of 400. Overwriting 20,000 bytes hits about five pages of 4,096 bytes with some four
// rows each, so over 900 must remain.
test.each<[damage: string, apply: (file: Buffer) => Buffer, atLeast: number]>([
  ['cut short', (file) => file.subarray(0, Math.floor(file.length * 0.7)), 400],
  [
    'damaged in the middle',
    (file) => file.fill(65, file.length / 2, file.length / 2 + 20_000),
    900,
  ],
])('of a database that is %s, what can be read comes back', (_damage, apply, atLeast) => {
  const filePath = newFilePath();
  initDatabase({ filePath });
  const value = 'x'.repeat(900);
  // One transaction for all rows, as a thousand separate commits would be slow.
  withTransaction(() => {
    for (let i = 0; i < 1000; i++) getDb().insert(settings, { ...setting(`key${i}`), value });
  });
  closeDatabase();
  // The bytes are changed only after closing, when the main file is complete and nothing holds it
  // open.
  writeFileSync(filePath, apply(readFileSync(filePath)));

  initDatabase({ filePath });
  // Damage inside a file shows only when somebody reads there, and is mended at the next start.
  if (!damagedDatabase()?.path.startsWith(filePath)) {
    // Reading runs into the damage and throws, and the restart below then has something to mend.
    expect(storedKeys).toThrow('malformed');
    closeDatabase();
    initDatabase({ filePath });
  }

  const keys = storedKeys();
  expect(keys.length).toBeGreaterThan(atLeast);
  // Fewer than all rows proves that the damage did destroy something, so the test cannot pass on
  // an intact file.
  expect(keys.length).toBeLessThan(1000);
  expect(getRawDb().pragma('integrity_check')).toEqual([{ integrity_check: 'ok' }]);
  expect(damagedDatabase()?.recoveredRows).toBeGreaterThan(atLeast);
});

test('a file that can be read in part is known to be damaged once something is missing', () => {
  const filePath = newFilePath();
  mkdirSync(join(filePath, '..'));
  const whole = new Connection(filePath);
  // Each table gets a page of its own. The row in `lost` matters little; what counts is that its
  // page comes last in the file.
  whole.exec("CREATE TABLE kept (x); CREATE TABLE lost (x); INSERT INTO lost VALUES ('')");
  whole.close();
  const bytes = readFileSync(filePath);
  // Overwrites only the last 4,096 bytes, the page of `lost`. The schema and `kept` stay readable,
  // so the connection opens normally.
  writeFileSync(filePath, bytes.fill(65, bytes.length - 4096));

  const connection = new Connection(filePath);
  connection.prepare('SELECT * FROM kept').all();
  // The flag reflects what a statement has run into, not a check of the whole file, so reading an
  // intact table leaves it false.
  expect(connection.isDamaged).toBe(false);
  expect(() => connection.prepare('SELECT * FROM lost').all()).toThrow('malformed');
  expect(connection.isDamaged).toBe(true);
  connection.close();
});

test('the companions that exist are set aside with the file', () => {
  const filePath = newFilePath();
  const folder = join(filePath, '..');
  mkdirSync(folder);
  // There is deliberately no -wal file: a missing companion must not make the move fail.
  for (const suffix of ['', '-shm']) writeFileSync(filePath + suffix, '');

  quarantineCorruptDatabase(filePath);

  // Cuts off everything after the last dot, where the changing time stands, so the names can be
  // compared.
  const names = readdirSync(folder).map((name) => name.replace(/[^.]+$/, ''));
  expect(names.toSorted()).toEqual(['orvane.db-shm.', 'orvane.db.']);
});

test('a file that cannot be opened for another reason is left alone', () => {
  const filePath = newFilePath();
  // A folder in place of the file makes opening fail without any corruption, so nothing may be
  // renamed or replaced.
  mkdirSync(filePath, { recursive: true });

  expect(() => initDatabase({ filePath })).toThrow(
    expect.objectContaining({ code: 'SQLITE_CANTOPEN' }),
  );
  expect(readdirSync(join(filePath, '..'))).toEqual(['orvane.db']);
  expect(getDb).toThrow();
});

test('a transaction stays or goes as a whole, and an inner one may fail alone', () => {
  initDatabase({ filePath: newFilePath() });
  const insert = (key: string) => getDb().insert(settings, setting(key));
  // Inserts before it throws, so there is a row that the rollback has to undo.
  const failing = (key: string) => () => {
    insert(key);
    throw new Error(`No ${key}`);
  };

  const result = withTransaction(() => {
    insert('outer');
    // The error is caught inside the outer transaction, so only the inner insert is undone, and
    // both `outer` and `second` are stored.
    expect(() => withTransaction(failing('inner'))).toThrow('No inner');
    withTransaction(() => insert('second'));
    return 'done';
  });
  expect(result).toBe('done');
  expect(storedKeys()).toEqual(['outer', 'second']);

  // Here nobody catches the inner error, so it passes through and ends the outer transaction as
  // well.
  expect(() => withTransaction(() => withTransaction(failing('third')))).toThrow('No third');
  // The insert runs before the promise is returned, so refusing the asynchronous function must
  // also roll back that row.
  expect(() => withTransaction(async () => insert('fourth'))).toThrow('asynchronous');
  expect(storedKeys()).toEqual(['outer', 'second']);
});

test('a backup holds the moment it began, whatever is written while it copies', async () => {
  initDatabase({ filePath: newFilePath() });
  const store = (prefix: string) =>
    withTransaction(() => {
      // 1000 rows of 10,000 characters make about 10 MB, enough for the copy to take a while.
      for (let i = 0; i < 1000; i++) {
        const id = `${prefix}${i}`;
        getDb().insert(settings, { id, key: id, value: 'x'.repeat(10_000) });
      }
    });
  store('before');
  const count = 'SELECT count(*) AS rows FROM settings';
  const before = getRawDb().prepare(count).get();
  const copyPath = join(dataFolder, 'copy.db');

  // Not awaited on purpose: the second thousand rows are written while the copy is under way, and
  // must not appear in it.
  const copying = getRawDb().backup(copyPath);
  store('meanwhile');
  await copying;

  const copy = new Connection(copyPath);
  expect(copy.prepare(count).get()).toEqual(before);
  expect(copy.pragma('integrity_check')).toEqual([{ integrity_check: 'ok' }]);
  copy.close();
  // A backup that cannot create its target must reject with SQLite's code instead of hanging.
  await expect(getRawDb().backup(join(dataFolder, 'no', 'folder.db'))).rejects.toMatchObject({
    code: 'SQLITE_CANTOPEN',
  });

  // Closing in the middle of a backup must neither wait out the busy timeout of 5000 ms nor leave
  // the promise unsettled.
  const lastBackup = getRawDb().backup(copyPath);
  const start = performance.now();
  closeDatabase();
  expect(performance.now() - start).toBeLessThan(4000);
  await lastBackup;
});

test('a process killed at any moment loses nothing that it had stored', async () => {
  const filePath = newFilePath();
  const program = join(dataFolder, 'writer.mjs');
  // Plain Node runs the child, so the TypeScript client is bundled into one module. The program
  // stores two rows per transaction and reports each number only after the commit.
  buildSync({
    stdin: {
      contents: `
        import { writeSync } from 'node:fs';
        import { getDb, initDatabase, withTransaction } from './client';
        import { settings } from './schema/settings';
        initDatabase({ filePath: process.argv[2] });
        for (let i = 1; ; i++) {
          withTransaction(() => {
            for (const half of ['a', 'b']) {
              getDb().insert(settings, { id: half + i, key: half + i, value: 'x'.repeat(5000) });
            }
          });
          writeSync(1, i + ' ');
        }`,
      resolveDir: import.meta.dirname,
      loader: 'ts',
    },
    bundle: true,
    platform: 'node',
    format: 'esm',
    outfile: program,
  });

  for (const lifetime of [30, 100, 250]) {
    const child = spawn(process.execPath, [program, filePath], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const output = text(child.stdout);
    // The time to live counts from the first report, so a slow start of the process does not use
    // it up.
    child.stdout.once('data', () => setTimeout(() => child.kill('SIGKILL'), lifetime));
    // Output such as "1 2 3 " gives 3, the last transaction known to be committed.
    const reported = Number((await output).trimEnd().split(' ').at(-1));

    initDatabase({ filePath });
    // Two rows make one transaction, so one stored by half would give a fraction such as 12.5 and
    // fail. With 12 reported, 12 or 13 may be stored.
    const stored = storedKeys().length / 2;
    expect(reported).toBeGreaterThan(0);
    // The last transaction may have been stored without being reported.
    expect([reported, reported + 1]).toContain(stored);
    expect(getRawDb().pragma('integrity_check')).toEqual([{ integrity_check: 'ok' }]);
    // The next child counts from 1 again, and rows left over would falsify its total. The
    // migration rows stay.
    getRawDb().exec("DELETE FROM settings WHERE key NOT LIKE 'migration.%'");
    closeDatabase();
  }
  expect(statSync(filePath).size).toBeGreaterThan(0);
});
