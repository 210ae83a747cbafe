/*
 * Tests the logs service on real files in a temporary data folder: queries, exports, reading
 * exports back and opening them. `writeLog` lays out the files, `entry` makes entries dated in
 * minutes from the start of 2030, and `messages` reduces an answer to its texts. The logs folder
 * is removed after each test, but nothing here empties `logBuffer`. Many queries therefore start
 * at a time later than the entries of the tests before them.
 */
import { mkdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { afterEach, expect, test } from 'vitest';

import type { LogEntry } from '#shared/log-entry';

import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { logBuffer } from '../core/log-buffer';
import { getAppPaths } from '../core/paths';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { logsService } from './logs-service';

const folder = useTemporaryDataFolder();
const desktop = useWorkerPrograms(folder, { logs: './logs/entry.ts' });

// `force` keeps this from failing when the folder does not exist.
afterEach(() => rmSync(getAppPaths().logs, { recursive: true, force: true }));

/**
 * Minutes may be negative or run past the hour, since `Date.UTC` carries them over: 90,000 minutes
 * are 62.5 days and give noon on 4 March 2030.
 */
const entry = (minute: number, message: string, fields: Partial<LogEntry> = {}): LogEntry => ({
  timestamp: new Date(Date.UTC(2030, 0, 1, 0, minute)).toISOString(),
  level: 'info',
  message,
  ...fields,
});

function writeLog(name: string, lines: readonly (LogEntry | string)[]): string {
  mkdirSync(getAppPaths().logs, { recursive: true });
  const path = join(getAppPaths().logs, name);
  // Strings are written as they stand, which lets a test put in lines that are no valid entries.
  const text = lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line)));
  writeFileSync(path, `${text.join('\r\n')}\r\n`);
  return path;
}

const messages = async (query?: Parameters<typeof logsService.query>[0]) =>
  (await logsService.query(query)).map(({ message }) => message);

test('answers the newest entries of files and memory first, each once', async () => {
  const both = entry(4, 'in both');
  // `both` also goes into the buffer below and must be answered once. The last three lines are to
  // be skipped: no JSON, JSON without the needed fields, and an empty line.
  writeLog('orvane-2030-01-01.log', [entry(3, 'today'), both, 'no JSON', '{"level":"info"}', '']);
  writeLog('orvane-2029-12-31.log', [entry(1, 'first'), entry(2, 'second')]);
  // Minute 9 would make this the newest entry, so its absence shows that the file is not read as a
  // log.
  writeLog('.audit.json', [entry(9, 'no log')]);
  logBuffer.push(both);
  logBuffer.push(entry(5, 'in memory'));
  expect(await messages({ from: entry(0, '').timestamp })).toEqual([
    'in memory',
    'in both',
    'today',
    'second',
    'first',
  ]);
  // Both bounds are inclusive: the entries of minutes 2 and 3 are the bounds themselves.
  expect(await messages({ from: entry(2, '').timestamp, to: entry(3, '').timestamp })).toEqual([
    'today',
    'second',
  ]);
});

test('filters by level, text and component', async () => {
  writeLog('orvane-2030-01-01.log', [
    entry(11, 'Cannot reach the Mail server', { level: 'error', component: 'email' }),
    entry(12, 'Slow answer', { level: 'warn', component: 'Mailbox' }),
    entry(13, 'Ready', { level: 'trace' }),
    JSON.stringify({ ...entry(14, 'Odd'), level: 'fatal' }),
  ]);
  const from = entry(11, '').timestamp;
  // The level is a threshold: `warn` also brings `error`, but not `trace`.
  expect(await messages({ from, level: 'warn' })).toEqual([
    'Slow answer',
    'Cannot reach the Mail server',
  ]);
  expect(await messages({ from, level: 'trace' })).toHaveLength(3);
  expect(await messages({ from, level: 'fatal' })).toEqual([]);
  // Search ignores case and covers the component too: `Slow answer` matches only through
  // `Mailbox`.
  expect(await messages({ from, search: 'MAIL' })).toHaveLength(2);
  // A component has to match as a whole, apart from case, so `mail` finds neither `email` nor
  // `Mailbox`.
  expect(await messages({ from, component: 'mail' })).toEqual([]);
  expect(await messages({ from, component: 'mailBOX' })).toEqual(['Slow answer']);
  expect(await messages({ from, limit: 1 })).toEqual(['Odd']);
});

test('reads the end of a large file, and fills up with older ones; restored files come last', async () => {
  const line = (_: unknown, minute: number) => entry(minute, `${minute} ${'x'.repeat(1000)}`);
  writeLog('orvane-2030-01-02.log', Array.from({ length: 12_000 }, line));
  // These run from minute -20,000 to -8,001, so all of them are older than the large file's
  // entries.
  const old = Array.from({ length: 12_000 }, (_, at) => entry(-20_000 + at, `old ${at}`));
  writeLog('orvane-2029-12-01.log', old);
  writeLog('restored-2031-01-01.log', [entry(99_999, 'restored')]);
  // The bound at minute 50,000 leaves out the restored entry at 99,999. The other two files hold
  // 24,000 entries, fewer than the limit asked for, so the missing `old 0` is due to a bound of
  // the service itself.
  const all = await messages({ limit: 30_000, to: entry(50_000, '').timestamp });
  expect(all[0]).toMatch(/^11999 /);
  const large = all.filter((message) => message.endsWith('x'));
  // Ten mebibytes of lines that are a little longer than 1,080 bytes.
  expect(large.length).toBeGreaterThan(9000);
  expect(large.length).toBeLessThan(9800);
  expect(all).toContain('old 11999');
  expect(all).not.toContain('old 0');
  // The restored entry has the newest time of all and is still not found, because its file's turn
  // comes after the others.
  expect(await messages({ search: 'restored' })).toEqual([]);
});

test('reads files again only when one has changed', async () => {
  const path = writeLog('orvane-2030-02-01.log', [entry(50_000, 'one')]);
  // `one` and `two` are equally long, so with the time set back the file looks unchanged and the
  // earlier answer must come again. Moving the time alone then has to bring the new text.
  const same = new Date(1_000_000);
  utimesSync(path, same, same);
  const from = entry(50_000, '').timestamp;
  expect(await messages({ from })).toEqual(['one']);
  writeLog('orvane-2030-02-01.log', [entry(50_000, 'two')]);
  utimesSync(path, same, same);
  expect(await messages({ from })).toEqual(['one']);
  utimesSync(path, same, new Date());
  expect(await messages({ from })).toEqual(['two']);
});

test('exports what matches without credentials, and reads it back', async () => {
  writeLog('orvane-2030-03-01.log', [
    entry(90_000, 'Authorization: Bearer abc.def', { meta: { password: 'hunter2', tries: 2 } }),
    entry(90_001, 'one more'),
  ]);
  const file = await logsService.export({ from: entry(90_000, '').timestamp });
  const text = await readFile(file.path, 'utf8');
  expect(text).toContain('Bearer [REDACTED_TOKEN]');
  // The password must be gone from the nested `meta` as well, and the last line ends without a
  // line feed.
  expect(text).not.toMatch(/hunter2|\n$/);
  expect(file).toEqual({
    path: join(getAppPaths().logs, 'exports', file.fileName),
    fileName: expect.stringMatching(/^logs-\d{13}\.jsonl$/),
    directory: join(getAppPaths().logs, 'exports'),
    bytes: Buffer.byteLength(text),
    entries: 2,
  });
  // A limit of 1 keeps the last entry of the file, while `total` still counts both.
  expect(await logsService.readExport(file.fileName, 1)).toEqual({
    entries: [entry(90_001, 'one more')],
    total: 2,
    bytes: file.bytes,
  });
  const empty = await logsService.export({ search: 'in no entry' });
  expect(empty).toMatchObject({ bytes: 0, entries: 0 });
  // An export without entries still makes a file, and its full path is accepted as well as its
  // bare name.
  expect(await logsService.readExport(empty.path)).toEqual({ entries: [], total: 0, bytes: 0 });
});

test('opens exports only', async () => {
  const { path, directory } = await logsService.export({ search: 'nothing' });
  await logsService.openExport(path, 'reveal');
  await logsService.openExport(path, 'open');
  expect(desktop.system).toMatchObject({ revealed: [path], openedPaths: [path] });

  writeFileSync(join(folder, 'secret.txt'), 'secret');
  // The link itself lies in the exports folder, so only following it to its target shows that it
  // leads outside.
  symlinkSync(join(folder, 'secret.txt'), join(directory, 'link.jsonl'));
  for (const outside of ['../../secret.txt', join(folder, 'secret.txt'), 'link.jsonl']) {
    await expect(logsService.readExport(outside)).rejects.toThrow('the allowed root');
  }
  rmSync(path);
  // The folder still exists, but it is not an export file and gets the same answer as the removed
  // one.
  for (const gone of [path, directory]) {
    await expect(logsService.openExport(gone, 'open')).rejects.toThrow('no longer exists');
  }
});
