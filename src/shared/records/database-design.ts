import type { DatabaseConnection } from './data-source';

export const PORTABLE_COLUMN_TYPES = [
  'string',
  'text',
  'integer',
  'bigint',
  'decimal',
  'boolean',
  'date',
  'timestamp',
  'json',
  'uuid',
  'binary',
] as const;
export type PortableColumnType = (typeof PORTABLE_COLUMN_TYPES)[number];

/** A column as it is described for any engine. */
export interface PortableColumn {
  readonly name: string;
  readonly type: PortableColumnType;
  readonly nullable?: boolean;
  readonly primaryKey?: boolean;
  /** The database counts up. */
  readonly autoIncrement?: boolean;
  readonly references?: { readonly table: string; readonly column: string };
  readonly description?: string;
}

export type SampleValue = string | number | boolean | null;
export type SampleRow = Readonly<Record<string, SampleValue>>;

export interface DesignTable {
  readonly name: string;
  readonly description?: string;
  /** Exactly one of them is the primary key. */
  readonly columns: readonly PortableColumn[];
}

/** What a model proposes for a database: new tables, and new columns of those that exist. */
export interface DatabaseDesign {
  readonly summary: string;
  readonly tables: readonly DesignTable[];
  /** By the table's name, the rows that a new table begins with. */
  readonly sampleRows: Readonly<Record<string, readonly SampleRow[]>>;
}

export type DatabaseDesignChange =
  | {
      readonly kind: 'create-table';
      readonly table: string;
      readonly columns: number;
      /** Sample rows that come with the design. */
      readonly rows: number;
    }
  | { readonly kind: 'unchanged-table'; readonly table: string }
  | {
      readonly kind: 'add-column';
      readonly table: string;
      readonly column: string;
      readonly type: PortableColumnType;
    };

/** What a design would change, in its order. */
export interface DatabaseDesignPlan {
  readonly design: DatabaseDesign;
  readonly changes: readonly DatabaseDesignChange[];
  readonly notes: readonly string[];
  /** The connection that it was made for. */
  readonly connection?: DatabaseConnection;
}

export interface DatabaseDesignResult {
  readonly tablesCreated: readonly string[];
  /** Each as "table.column". */
  readonly columnsAdded: readonly string[];
  readonly rowsInserted: number;
}
