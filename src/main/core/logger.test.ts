/*
 * Follows log messages from createLogger through the file on disk to the buffer, and tries LogFile
 * and LogRingBuffer on their own. The first test closes the shared logger for good, so later ones
 * build their own LogFile or buffer. They work in separate subfolders of one temporary log folder.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { buildSync } from 'esbuild';
import { expect, test, vi } from 'vitest';

import { useTemporaryDataFolder } from './data-folder.fixture';
import { logBuffer, LogRingBuffer } from './log-buffer';
import { LogFile } from './log-file';
import { createLogger, flushLogger } from './logger';
import { terminal } from './terminal';

const logs = join(useTemporaryDataFolder(), 'logs');

function readLog(folder = logs): unknown[] {
  // The folder also holds .audit.json, which the ending rules out. With no log file the name
  // 'none' makes the read fail.
  const file = readdirSync(folder).find((name) => name.endsWith('.log'));
  const lines = readFileSync(join(folder, file ?? 'none'), 'utf8').split('\n');
  return lines.filter(Boolean).map((line) => JSON.parse(line));
}

test('every message reaches the file and the buffer; after the end, warnings go to the terminal', async () => {
  const warn = vi.spyOn(terminal, 'warn').mockImplementation(() => {});
  const log = createLogger('git');
  // An object that contains itself makes JSON.stringify throw, which sends the logger to its
  // fallback of logging the details as inspected text.
  const loop: Record<string, unknown> = { name: 'loop' };
  loop['self'] = loop;

  log.info('Two\nlines', { error: new Error('No such branch'), tries: 2 });
  log.trace('Endless', { loop });
  log.debug('Plain');
  await flushLogger();
  const entries = readLog();
  expect(entries).toEqual([
    {
      timestamp: expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/),
      level: 'info',
      message: 'Two\nlines',
      component: 'git',
      meta: { error: 'No such branch', tries: 2 },
    },
    expect.objectContaining({ level: 'trace', message: 'Endless' }),
    { timestamp: expect.any(String), level: 'debug', message: 'Plain', component: 'git' },
  ]);
  expect(logBuffer.all()).toEqual(entries);

  // The log is closed now: info is dropped, while warn goes to the terminal without its details.
  // The file therefore keeps its three lines.
  log.info('Too late');
  log.warn('Still heard', { detail: 1 });
  await flushLogger();
  expect(warn.mock.calls).toEqual([['[git] Still heard']]);
  expect(readLog()).toHaveLength(3);
});

test('nothing is lost when the process ends without closing the log', () => {
  const folder = join(logs, 'ended');
  // The flush takes the first 1000 lines into a write under way, and '1000' is left waiting. The
  // process then exits before that write is awaited, so the exit handler has to write both parts.
  const script = `
    import { LogFile } from './log-file';
    const file = new LogFile(${JSON.stringify(folder)});
    for (let line = 0; line < 1000; line++) file.append(String(line));
    file.flush();
    file.append('1000');
    process.exit(0);`;
  const { outputFiles } = buildSync({
    stdin: { contents: script, resolveDir: import.meta.dirname },
    bundle: true,
    platform: 'node',
    write: false,
  });
  execFileSync(process.execPath, ['--eval', outputFiles[0]!.text]);
  // The write under way may still have reached the file before the exit handler repeats its lines.
  // The Set ignores such repeats and counts the numbers 0 to 1000.
  expect(new Set(readLog(folder)).size).toBe(1001);
});

test('the log goes on when somebody clears its folder away', async () => {
  const folder = join(logs, 'cleared');
  const file = new LogFile(folder);
  file.append('1');
  await file.flush();
  rmSync(folder, { recursive: true });
  // The day has not changed, so this passes only because the folder is created again before each
  // write, not just on a new day.
  file.append('2');
  await file.flush();
  expect(readLog(folder)).toEqual([2]);
});

test('a new day has its own file, and files of more than 90 days go', async () => {
  // Only Date is faked: the writes still need real timers and real file access. Ninety days before
  // 31 May is 2 March, so the file of 1 March goes and that of 2 March stays.
  vi.useFakeTimers({ now: new Date(2025, 4, 31, 23, 59), toFake: ['Date'] });
  const folder = join(logs, 'days');
  mkdirSync(folder);
  for (const day of ['2025-03-01', '2025-03-02', '2025-03-03']) {
    writeFileSync(join(folder, `orvane-${day}.log`), '');
  }
  // There is no .audit.json yet, so the first write learns of the old files by listing the folder.
  // The write after midnight relies on the record left by the first.
  const file = new LogFile(folder);
  file.append('1');
  await file.flush();
  expect(existsSync(join(folder, 'orvane-2025-03-01.log'))).toBe(false);
  expect(existsSync(join(folder, 'orvane-2025-03-02.log'))).toBe(true);

  // The limit moves to 3 March, which now removes the file of 2 March.
  vi.setSystemTime(new Date(2025, 5, 1, 0, 1));
  file.append('2');
  await file.flush();
  vi.useRealTimers();
  expect(readdirSync(folder).toSorted()).toEqual([
    '.audit.json',
    'orvane-2025-03-03.log',
    'orvane-2025-05-31.log',
    'orvane-2025-06-01.log',
  ]);
  expect(readFileSync(join(folder, 'orvane-2025-06-01.log'), 'utf8')).toBe('2\n');
});

test('the buffer keeps the newest 5000 entries and tells its listeners of each', () => {
  const buffer = new LogRingBuffer();
  const heard: string[] = [];
  const entry = (message: string) => ({ timestamp: '', level: 'info', message }) as const;
  const remove = buffer.onAppend(({ message }) => heard.push(message));
  for (let count = 1; count <= 5001; count++) buffer.push(entry(String(count)));
  remove();
  // A second removal must do no harm.
  remove();
  buffer.push(entry('5002'));
  expect(heard.at(-1)).toBe('5001');
  // Entry 5001 overwrote 1 and 5002 overwrote 2, so the oldest is now 3. Index 0 gives 3 and index
  // 4999 gives 5002.
  expect(buffer.all().map(({ message }) => Number(message))).toEqual(
    Array.from({ length: 5000 }, (_, index) => index + 3),
  );
});
