import {
  backup,
  DatabaseSync,
  type DatabaseSyncOptions,
  type SQLInputValue,
  type SQLOutputValue,
} from 'node:sqlite';

import { isCorruptionError } from './quarantine';
import { toSqliteError, withSqliteErrors } from './sqlite-error';

/** A row as SQLite returns it: column names to stored values. */
export type Row = Record<string, SQLOutputValue>;

/** Values for a statement's `?` in order, or one record for its `:name` parameters. */
export type Values = SQLInputValue[] | [Record<string, SQLInputValue>];

export interface Statement {
  /** Runs the statement and tells how many rows it changed. */
  run(...values: Values): { changes: number };
  /** The first row, or nothing. */
  get(...values: Values): Row | undefined;
  all(...values: Values): Row[];
}

/** One open SQLite file. Everything but `backup` is done when the call returns. */
export class Connection {
  readonly filePath: string;
  readonly #database: DatabaseSync;
  #damaged = false;

  constructor(filePath: string, options: DatabaseSyncOptions = {}) {
    this.filePath = filePath;
    this.#database = withSqliteErrors(() => new DatabaseSync(filePath, options));
  }

  /** Whether some of the file turned out to be unreadable. The rest may still work. */
  get isDamaged(): boolean {
    return this.#damaged;
  }

  prepare(sql: string): Statement {
    const statement = this.#run(() => this.#database.prepare(sql));
    return {
      run: (...values) =>
        this.#run(() => ({ changes: Number(statement.run(...bound(values)).changes) })),
      get: (...values) => this.#run(() => statement.get(...bound(values))),
      all: (...values) => this.#run(() => statement.all(...bound(values))),
    };
  }

  /** Runs a script of any number of statements. */
  exec(script: string): void {
    this.#run(() => this.#database.exec(script));
  }

  /** Sets or reads a pragma, such as `journal_mode = WAL`, and gives its result rows. */
  pragma(text: string): Row[] {
    return this.#run(() => this.#database.prepare(`PRAGMA ${text}`).all());
  }

  /**
   * Runs `work` as one transaction: all of its writes stay, or none when it throws. Inside another
   * transaction, an error undoes only the inner writes, and the outer one decides about the rest.
   */
  transaction<T>(work: () => T): T {
    const nested = this.#database.isTransaction;
    this.exec(nested ? 'SAVEPOINT inner_work' : 'BEGIN');
    try {
      const result = work();
      if (result instanceof Promise) {
        throw new Error('A transaction cannot wait for asynchronous work.');
      }
      this.exec(nested ? 'RELEASE inner_work' : 'COMMIT');
      return result;
    } catch (error) {
      // SQLite itself ends the transaction on some failures, such as a full disk.
      if (this.#database.isTransaction) {
        this.exec(nested ? 'ROLLBACK TO inner_work; RELEASE inner_work' : 'ROLLBACK');
      }
      throw error;
    }
  }

  /** Copies the database as it is now into a new file, while other work goes on. */
  async backup(filePath: string): Promise<void> {
    // A reader of its own: a copy made through this connection fails when it meets a write.
    const source = withSqliteErrors(() => new DatabaseSync(this.filePath, { readOnly: true }));
    try {
      source.exec('BEGIN; SELECT count(*) FROM sqlite_schema');
      await backup(source, filePath);
    } catch (error) {
      throw toSqliteError(error);
    } finally {
      source.close();
    }
  }

  close(): void {
    withSqliteErrors(() => this.#database.close());
  }

  #run<T>(work: () => T): T {
    try {
      return withSqliteErrors(work);
    } catch (error) {
      this.#damaged ||= isCorruptionError(error);
      throw error;
    }
  }
}

/** In the one form that SQLite's interface takes for both kinds. */
function bound(values: Values): [Record<string, SQLInputValue>, ...SQLInputValue[]] {
  return isNamed(values) ? values : [{}, ...values];
}

function isNamed(values: Values): values is [Record<string, SQLInputValue>] {
  const [first] = values;
  return typeof first === 'object' && first !== null && !ArrayBuffer.isView(first);
}
