import type { Connection } from './connection';

/** Told of the table that a statement writes, when the statement is prepared. It must return at once. */
type Listener = (table: string) => void;

const WRITE_STATEMENT =
  /^\s*(?:(?:INSERT(?:\s+OR\s+[a-z]+)?|REPLACE)\s+INTO|DELETE\s+FROM|UPDATE(?:\s+OR\s+[a-z]+)?)\s+["`[]?([a-z_][a-z0-9_]*)/i;
const PARSE_CACHE_LIMIT = 1000;

const listeners = new Set<Listener>();
const parseCache = new Map<string, string | undefined>();
let suppressionDepth = 0;

/** Calls the listener for every table written from now on, whichever file is open. */
export function onTableWritten(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Runs `work` without telling the listeners what it writes. */
export function withoutWriteNotifications<T>(work: () => T): T {
  suppressionDepth++;
  try {
    return work();
  } finally {
    suppressionDepth--;
  }
}

/** Reports the writes of a connection: of a statement once it is prepared, of a script once it ran. */
export function installWriteObserver(db: Connection): void {
  const prepare = db.prepare.bind(db);
  const exec = db.exec.bind(db);
  db.prepare = (sql) => {
    const statement = prepare(sql);
    notify(writeTargetOf(sql));
    return statement;
  };
  db.exec = (script) => {
    exec(script);
    for (const statement of script.split(';')) notify(writeTargetOf(statement));
  };
}

/** The table that a statement writes, in lower case. */
export function writeTargetOf(sql: string): string | undefined {
  if (parseCache.has(sql)) return parseCache.get(sql);
  const target = WRITE_STATEMENT.exec(sql)?.[1]?.toLowerCase();
  if (parseCache.size === PARSE_CACHE_LIMIT) parseCache.clear();
  parseCache.set(sql, target);
  return target;
}

function notify(table: string | undefined): void {
  if (!table || suppressionDepth > 0) return;
  for (const listener of listeners) {
    try {
      listener(table);
    } catch {
      // A write never fails because of somebody who watches it.
    }
  }
}
