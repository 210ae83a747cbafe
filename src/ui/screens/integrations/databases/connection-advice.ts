/*
 * Turns the raw error of a failed database connection into a sentence for the user, and for two
 * TLS faults also into a mode to switch to. The error is lower-cased and held against a table of
 * patterns in order; the row that fits builds its advice from the host, port and database that
 * were tried. Errors that fit no row are passed on as they came.
 */
import type { DatabaseConnectionInput, DatabaseTlsMode } from '#shared/records/data-source';

/** Why a connection failed, in words for the user, and what would mend it. */
export interface ConnectionFailureAdvice {
  readonly message: string;
  /**
   * Set together with suggestionLabel, so that an offer has both the mode and the words for it.
   */
  readonly suggestedSslMode?: DatabaseTlsMode;
  readonly suggestionLabel?: string;
}

type Target = Pick<DatabaseConnectionInput, 'host' | 'port' | 'database'> &
  Partial<Pick<DatabaseConnectionInput, 'engine'>>;

/** The first row that fits holds: faults of TLS hide those behind them. */
const ADVICE: readonly (readonly [
  failure: RegExp,
  advise: (connection: Target) => ConnectionFailureAdvice | string,
])[] = [
  [
    /does not support ssl/,
    ({ host }) => ({
      message: `${host || 'This server'} is not configured for TLS, but this connection requires it.`,
      suggestedSslMode: 'disable',
      suggestionLabel: 'Turn TLS off for this connection',
    }),
  ],
  [
    /self[- ]signed certificate|unable to verify|altnames/,
    () => ({
      message: 'The server presented a certificate this machine cannot verify.',
      suggestedSslMode: 'require',
      suggestionLabel: 'Keep TLS but skip the certificate check',
    }),
  ],
  [
    /password authentication failed|28p01|access[ _]denied|login failed|er_not_supported_auth_mode/,
    () => 'That username and password were refused by the server.',
  ],
  [
    /enotfound|eai_again|getaddrinfo/,
    ({ host }) => `No server was found at ${host || 'that host'}. Check the host name.`,
  ],
  [
    /econnrefused/,
    (connection) =>
      `Nothing accepted a connection on ${addressOf(connection)}. Check the port, and that the database is running.`,
  ],
  [
    /etimedout|timeout|timed out/,
    (connection) =>
      `${addressOf(connection)} did not answer in time. It may be unreachable from this machine, or behind a firewall.`,
  ],
  [
    /database.*does not exist|does not exist.*database/s,
    ({ database = '' }) => `The database "${database}" does not exist on this server.`,
  ],
  [/too many clients|connection limit/, () => 'The server has no connection slots free right now.'],
];

export function explainDatabaseConnectionError(
  error: string,
  connection: Target,
): ConnectionFailureAdvice {
  // The patterns are written in lower case: "ECONNREFUSED" fits only once lowered. With host
  // db.local and port 5432 it becomes "Nothing accepted a connection on db.local:5432."
  const text = error.toLowerCase();
  // A file has no server that could refuse anything.
  const rows = connection.engine === 'sqlite' ? [] : ADVICE;
  const advice = rows.find(([failure]) => failure.test(text))?.[1](connection);
  if (typeof advice === 'object') return advice;
  // A row may give just a sentence. Without any row the error itself is the message, in its own
  // case, and an empty error gets the general sentence.
  return { message: advice ?? (error || 'The connection could not be established.') };
}

const addressOf = ({ host, port }: Target): string =>
  (host || 'the server') + (port ? `:${port}` : '');
