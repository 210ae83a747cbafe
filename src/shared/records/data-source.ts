export const DATABASE_ENGINES = ['postgres', 'mysql', 'oracle', 'mssql', 'sqlite'] as const;
export type DatabaseEngine = (typeof DATABASE_ENGINES)[number];

export const DATABASE_TLS_MODES = ['disable', 'require', 'verify-full'] as const;
export type DatabaseTlsMode = (typeof DATABASE_TLS_MODES)[number];

/** A saved connection to a database, without its password. */
export interface DatabaseConnection {
  readonly id: string;
  readonly name: string;
  readonly engine: DatabaseEngine;
  readonly host?: string;
  /** The engine's usual port when absent. */
  readonly port?: number;
  /** Of Oracle, the name of the service. */
  readonly database?: string;
  readonly username?: string;
  readonly hasPassword: boolean;
  readonly sslMode?: DatabaseTlsMode;
  /** Of an SQLite database. */
  readonly filePath?: string;
  /** A connection may write only when this is false. */
  readonly readOnly?: boolean;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** What is entered to save a connection, or to test it first. */
export interface DatabaseConnectionInput extends Partial<
  Omit<DatabaseConnection, 'name' | 'engine' | 'hasPassword' | 'createdAt' | 'updatedAt'>
> {
  readonly name: string;
  readonly engine: DatabaseEngine;
  /** Left out or empty, the saved password stays. */
  readonly password?: string;
}

export type DatabaseTest =
  | { readonly ok: true; readonly serverVersion: string; readonly latencyMs: number }
  | { readonly ok: false; readonly error: string; readonly latencyMs: number };

export interface DatabaseQueryResult {
  readonly columns: readonly string[];
  readonly rows: readonly Readonly<Record<string, unknown>>[];
  readonly rowCount: number;
  /** There were more rows, which were left out. */
  readonly truncated: boolean;
  /** Of a statement that writes. */
  readonly affectedRows?: number;
}

export interface DatabaseColumn {
  readonly name: string;
  readonly dataType: string;
  readonly nullable: boolean;
  readonly primaryKey: boolean;
  /** The database makes its values. SQLite does not tell. */
  readonly generated?: boolean;
}

/** A table or a view that a connection offers. */
export interface DatabaseTable {
  readonly schema?: string;
  readonly table: string;
  readonly type?: 'table';
  readonly columns: readonly DatabaseColumn[];
}
