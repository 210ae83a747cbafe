import type { DatabaseConnectionInput, DatabaseEngine } from '#shared/records/data-source';

export type ConnectionField = 'name' | 'filePath' | 'host' | 'database' | 'port' | 'username';

/** What an editor has in its fields: any of them may be empty still. */
export type ConnectionFields = Partial<Pick<DatabaseConnectionInput, ConnectionField>> & {
  readonly engine: DatabaseEngine;
};

/** What is wrong with a connection, by field, in the order of the form. */
export function validateDatabaseConnectionFields(
  fields: ConnectionFields,
): Partial<Record<ConnectionField, string>> {
  const problems: Partial<Record<ConnectionField, string>> = {};
  const missing = (field: Exclude<ConnectionField, 'port'>) => !fields[field]?.trim();
  if (missing('name')) problems.name = 'Give the connection a name.';
  if (fields.engine === 'sqlite') {
    if (missing('filePath')) problems.filePath = 'Choose the SQLite file to read.';
    return problems;
  }
  const host = fields.host?.trim();
  if (!host) problems.host = 'Enter the database host.';
  else if (/\s/.test(host)) problems.host = 'A host cannot contain spaces.';
  else if (/^[a-z]+:\/\//i.test(host)) {
    problems.host = 'Enter just the host name, without a scheme like postgres://.';
  }
  if (missing('database')) {
    problems.database =
      fields.engine === 'oracle' ? 'Enter the Oracle service name.' : 'Enter the database name.';
  }
  const { port } = fields;
  // An empty number field holds no number, and means the usual port.
  if (typeof port === 'number' && !Number.isNaN(port)) {
    if (!Number.isInteger(port) || port < 1 || port > 65_535) {
      problems.port = 'Port must be a whole number between 1 and 65535.';
    }
  }
  if (missing('username')) problems.username = 'Enter the username to connect with.';
  return problems;
}

export const validateDatabaseConnection = (fields: ConnectionFields): string[] =>
  Object.values(validateDatabaseConnectionFields(fields));
