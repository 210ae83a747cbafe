import type { ResolvedDatabaseConnection } from '../resolved-connection';

export interface Rows {
  readonly columns: readonly string[];
  readonly rows: readonly Readonly<Record<string, unknown>>[];
}

export interface WrittenRows extends Rows {
  readonly affectedRows: number;
}

/**
 * One session with a database, used by one caller at a time. Whatever fails, the pool ends the
 * session: none of this has to clean up after a failure.
 */
export interface DatabaseSession {
  /** Reads up to `limit` rows, or all. The database itself refuses changes, where it can. */
  read(sql: string, values: readonly unknown[], limit: number | null): Promise<Rows>;
  /** Runs one statement and commits it, unless a transaction has begun. */
  write(sql: string, values: readonly unknown[]): Promise<WrittenRows>;
  begin(): Promise<unknown>;
  commit(): Promise<unknown>;
  /** Asks the server to stop the statement that runs. */
  cancel(): Promise<void>;
  close(): void;
  /** The connection is gone. */
  readonly ended: boolean;
}

/** All that is special to one kind of database. */
export interface DatabaseDriver {
  /** As people write it. */
  readonly label: string;
  connect(connection: ResolvedDatabaseConnection): Promise<DatabaseSession>;
  /** A query for one text: the server's name and version. */
  readonly versionQuery: string;
  /** Whether a read failed because it tried to change data. */
  refusedWrite(error: unknown): boolean;
}
