/** A saved connection to a database, without its password. */
export interface DatabaseConnection {
  readonly id: string;
  readonly name: string;
  readonly engine: 'postgres' | 'mysql' | 'oracle' | 'mssql' | 'sqlite';
  readonly host?: string;
  /** Of an SQLite database. */
  readonly filePath?: string;
  /** A connection may write only when this is false. */
  readonly readOnly?: boolean;
}

/** A table or a view that a connection offers. */
export interface DatabaseTable {
  readonly schema?: string;
  readonly table: string;
  readonly columns: readonly { readonly name: string }[];
}
