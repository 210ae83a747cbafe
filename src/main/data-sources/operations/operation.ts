import type { DatabaseEngine, DatabaseQueryResult } from '#shared/records/data-source';
import type { PortableColumn } from '#shared/records/database-design';

export interface DatabaseFilter {
  readonly column: string;
  /** "eq" when absent. */
  readonly operator?: string;
  /** A list for "in" and "not-in". */
  readonly value?: unknown;
}

export type DatabaseValues = Readonly<Record<string, unknown>>;

/** One request to read or change data of a saved connection. */
export interface DatabaseOperationRequest {
  /** Its id, the id of its connector, or a name that no other connection has. */
  readonly connectionId: string;
  readonly operation: 'fetch' | 'insert' | 'update' | 'delete' | 'custom';
  readonly table?: string;
  /** To fetch; all when there are none. */
  readonly columns?: readonly string[];
  /** An insert takes several, and an update one. */
  readonly values?: DatabaseValues | readonly DatabaseValues[];
  /** All of them must hold. */
  readonly filters?: readonly DatabaseFilter[];
  readonly limit?: number;
  /** A statement with `:name` placeholders. */
  readonly sql?: string;
  readonly parameters?: DatabaseValues;
  /** An update or a delete may go without filters. */
  readonly allowAllRows?: boolean;
  readonly allowSchemaChanges?: boolean;
  readonly schemaAction?: 'sql' | 'create-table';
  readonly schemaColumns?: readonly PortableColumn[];
  readonly ifNotExists?: boolean;
  /** The statement must read. */
  readonly readOnlyStatement?: boolean;
}

export interface DatabaseOperationResult extends DatabaseQueryResult {
  readonly affectedRows: number;
  readonly operation: DatabaseOperationRequest['operation'];
  readonly executionMs: number;
  readonly connectionId: string;
  readonly engine: DatabaseEngine;
  readonly table?: string;
}
