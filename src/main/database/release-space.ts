import { createLogger } from '../core/logger';
import { getRawDb } from './client';
import type { Connection } from './connection';

const CHECK_MS = 15_000;
const PAUSE_MS = 50;
/** Free pages that stay: what is written next needs them again. */
const RESERVE_PAGES = 1024;
const FIRST_STEP_PAGES = 64;
/** So long may one step hold up the main loop. */
const STEP_MS = 10;

const log = createLogger('database');

let timer: NodeJS.Timeout | undefined;

/**
 * Gives the space of deleted records back to the system, in small steps, while nobody writes.
 * `stopReleasingSpace` ends it.
 */
export function startReleasingSpace(): void {
  stopReleasingSpace();
  let seen = -1;
  let pages = FIRST_STEP_PAGES;
  const step = (): void => {
    let pause = CHECK_MS;
    try {
      const db = getRawDb();
      const changes = numberOf(db, 'SELECT total_changes() AS n');
      if (changes === seen && freePages(db) > RESERVE_PAGES) {
        const started = performance.now();
        db.pragma(`incremental_vacuum(${pages})`);
        const share = STEP_MS / Math.max(performance.now() - started, 1);
        pages = Math.max(1, Math.round(pages * Math.min(share, 2)));
        pause = PAUSE_MS;
      }
      seen = changes;
    } catch (error) {
      log.debug('Free space of the database could not be released now', { error });
    }
    timer = setTimeout(step, pause).unref();
  };
  timer = setTimeout(step, CHECK_MS).unref();
}

export const stopReleasingSpace = (): void => clearTimeout(timer);

const freePages = (db: Connection): number =>
  Number(db.pragma('freelist_count')[0]?.['freelist_count']);

const numberOf = (db: Connection, sql: string): number => Number(db.prepare(sql).get()?.['n']);
