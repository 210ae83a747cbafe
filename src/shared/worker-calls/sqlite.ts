/** What a process that works on SQLite files is asked, one statement at a time. */
export interface SqliteRequest {
  readonly filePath: string;
  readonly sql: string;
  readonly values: readonly unknown[];
  /** The most rows to collect, or null for all. */
  readonly limit: number | null;
  readonly writes: boolean;
}

export type SqliteReply =
  | {
      readonly ok: true;
      readonly columns: readonly string[];
      readonly rows: readonly Record<string, unknown>[];
      readonly affectedRows: number;
    }
  | {
      readonly ok: false;
      readonly message: string;
      /** SQLite's own name of the failure. */
      readonly code?: string;
    };
