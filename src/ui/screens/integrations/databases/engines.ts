import type { DatabaseEngine, DatabaseTlsMode } from '#shared/records/data-source';

/** In the order in which they are offered. */
export const DATABASE_ENGINE_LABELS: Readonly<Record<DatabaseEngine, string>> = {
  postgres: 'PostgreSQL',
  mysql: 'MySQL / MariaDB',
  mssql: 'SQL Server',
  oracle: 'Oracle Database',
  sqlite: 'SQLite file',
};

/** A file has none. */
export const DATABASE_DEFAULT_PORTS: Readonly<Partial<Record<DatabaseEngine, number>>> = {
  postgres: 5432,
  mysql: 3306,
  mssql: 1433,
  oracle: 1521,
};

/** What the engine calls the database of a connection. */
export const databaseNameLabel = (engine: DatabaseEngine): string =>
  engine === 'oracle' ? 'Service name' : 'Database';

export const ENGINE_CHOICES = Object.entries(DATABASE_ENGINE_LABELS).map(([key, label]) => {
  const engine = key as DatabaseEngine;
  const port = DATABASE_DEFAULT_PORTS[engine];
  return { engine, label, hint: port ? `Server · port ${port}` : 'A file on this computer' };
});

export const TLS_CHOICES: readonly { readonly value: DatabaseTlsMode; readonly label: string }[] = [
  { value: 'disable', label: 'Off — local or trusted network only' },
  { value: 'require', label: 'On, without checking the certificate' },
  { value: 'verify-full', label: 'On, and verify the certificate' },
];

/** Servers on this machine rarely speak TLS, and others should. */
export function defaultSslModeForHost(host: string): DatabaseTlsMode {
  const name = host.trim().toLowerCase();
  const isLocal = ['localhost', '::1', '[::1]'].includes(name) || name.startsWith('127.');
  return isLocal ? 'disable' : 'require';
}
