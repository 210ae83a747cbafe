import type { DatabaseConnection } from '#shared/records/data-source';

/** Where a connection leads, with its password in the clear: for this process alone. */
export interface ResolvedDatabaseConnection extends Pick<
  DatabaseConnection,
  'engine' | 'host' | 'port' | 'database' | 'username' | 'sslMode' | 'filePath'
> {
  readonly password?: string;
}
