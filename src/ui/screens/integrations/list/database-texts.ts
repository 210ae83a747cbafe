import type { DatabaseConnection } from '#shared/records/data-source';

/** Where a connection leads: a file, or a database on a server. */
export function databaseTarget(connection: DatabaseConnection): string {
  const { engine, filePath = '', host = '', port, database } = connection;
  if (engine === 'sqlite') return filePath;
  const server = port ? `${host}:${port}` : host;
  return database ? `${server}/${database}` : server;
}
