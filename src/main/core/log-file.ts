import {
  appendFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';

import { RETENTION } from '#shared/engine-defaults';

import { terminal } from './terminal';

const WRITE_DELAY_MS = 100;
const FOR_THE_USER = { mode: 0o600 };
const FILE_NAME = /^orvane-\d{4}-\d{2}-\d{2}\.log$/;

/**
 * The log on disk: one file a day. Lines wait a moment and are written together, without holding
 * up whoever logs. What still waits when the process ends is written then.
 */
export class LogFile {
  readonly #folder: string;
  #day: string | undefined;
  /** Lines that no write has taken yet, and those of the write under way. */
  #waiting = '';
  #underWay = '';
  #writing: Promise<void> | undefined;
  #timer: NodeJS.Timeout | undefined;

  constructor(folder: string) {
    this.#folder = folder;
    process.once('exit', this.#writeRest);
  }

  append(line: string): void {
    this.#waiting += `${line}\n`;
    this.#timer ??= setTimeout(() => void this.flush(), WRITE_DELAY_MS).unref();
  }

  /** Resolves once everything that was appended is in the file. Never fails. */
  flush(): Promise<void> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#writing ??= this.#writeAll().finally(() => (this.#writing = undefined));
    return this.#writing;
  }

  async #writeAll(): Promise<void> {
    while (this.#waiting) {
      this.#underWay = this.#waiting;
      this.#waiting = '';
      try {
        await appendFile(this.#openDay(), this.#underWay, FOR_THE_USER);
      } catch (error) {
        terminal.warn('[logger] Could not write the log file:', error);
      }
      this.#underWay = '';
    }
  }

  /** A write under way may not finish any more. Its lines are better written twice than never. */
  readonly #writeRest = (): void => {
    const rest = this.#underWay + this.#waiting;
    if (!rest) return;
    try {
      appendFileSync(this.#openDay(), rest, FOR_THE_USER);
    } catch (error) {
      terminal.warn('[logger] Could not write the end of the log file:', error);
    }
  };

  /** The path of today's file. On a new day, files past their time go. */
  #openDay(): string {
    const now = new Date();
    const today = fileName(now);
    // Somebody may clear the folder away while Orvane runs.
    mkdirSync(this.#folder, { recursive: true });
    if (today !== this.#day) {
      now.setDate(now.getDate() - RETENTION.logsDays);
      this.#forgetBefore(fileName(now), today);
      this.#day = today;
    }
    return join(this.#folder, today);
  }

  #forgetBefore(oldest: string, today: string): void {
    const record = join(this.#folder, '.audit.json');
    const known = new Set([...readRecord(record, this.#folder), today]);
    for (const name of known) {
      if (name >= oldest) continue;
      rmSync(join(this.#folder, name), { force: true });
      known.delete(name);
    }
    writeFileSync(record, JSON.stringify([...known]), FOR_THE_USER);
  }
}

/** Names of the log files that were created; without a usable record, those that are there. */
function readRecord(record: string, folder: string): string[] {
  let names: unknown;
  try {
    names = JSON.parse(readFileSync(record, 'utf8'));
  } catch {
    // The first start, or a damaged record.
  }
  const known: unknown[] = Array.isArray(names) ? names : readdirSync(folder);
  return known.filter((name) => typeof name === 'string').filter((name) => FILE_NAME.test(name));
}

/** Dates sort as text, and so do the names. */
function fileName(date: Date): string {
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return `orvane-${day.map((part) => String(part).padStart(2, '0')).join('-')}.log`;
}
