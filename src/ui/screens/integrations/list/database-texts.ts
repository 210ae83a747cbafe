import type { DatabaseConnection, DatabaseEngine } from '#shared/records/data-source';

export const ENGINE_LABELS: Readonly<Record<DatabaseEngine, string>> = {
  postgres: 'PostgreSQL',
  mysql: 'MySQL / MariaDB',
  oracle: 'Oracle',
  mssql: 'SQL Server',
  sqlite: 'SQLite',
};

/** Where a connection leads: a file, or a database on a server. */
export function databaseTarget(connection: DatabaseConnection): string {
  const { engine, filePath = '', host = '', port, database } = connection;
  if (engine === 'sqlite') return filePath;
  const server = port ? `${host}:${port}` : host;
  return database ? `${server}/${database}` : server;
}
