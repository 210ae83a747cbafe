import type { DatabaseEngine } from '#shared/records/data-source';
import { messageOf } from '#shared/errors';

import { executableSqlMask, withoutEnd } from './lexer';

/** `into` writes files and tables. */
const FORBIDDEN =
  /\b(?:insert|update|delete|drop|truncate|alter|create|grant|revoke|attach|detach|vacuum|merge|call|execute|exec|into)\b/i;
/** SQL Server has no read-only sessions, and takes several statements without a semicolon. */
const FORBIDDEN_THERE = /\b(?:shutdown|kill|backup|restore|deny|dbcc|use)\b/i;

/** Fails with the reason unless the text is one statement that only reads. */
export function assertReadOnlyQuery(sql: string, engine: DatabaseEngine = 'postgres'): void {
  const statement = withoutEnd(sql);
  if (!statement) throw new Error('Enter a SQL query.');
  const mask = executableSqlMask(engine, statement);
  if (mask.includes(';')) {
    throw new Error('Run one statement at a time — multiple statements are not allowed.');
  }
  // Some servers run these comments and others skip them, so nobody can say what is in them.
  if (engine === 'mysql' && mask.includes('/*')) {
    throw new Error(
      'Only read-only queries are allowed, and this one has a comment that the server may run: /*! … */. Remove it.',
    );
  }
  const word =
    FORBIDDEN.exec(mask)?.[0] ?? (engine === 'mssql' ? FORBIDDEN_THERE.exec(mask)?.[0] : undefined);
  if (word) {
    throw new Error(
      `Only read-only queries are allowed, and this one contains ${word.toUpperCase()}. Use SELECT (or WITH … SELECT).`,
    );
  }
  const start =
    engine === 'sqlite' ? /^\s*(?:select|with|values|explain)\b/i : /^\s*(?:select|with)\b/i;
  if (!start.test(mask)) {
    throw new Error('A data source query must start with SELECT or WITH.');
  }
}

/** Why a text is no such statement, or undefined when it is one. */
export function readRefusal(sql: string, engine?: DatabaseEngine): string | undefined {
  try {
    assertReadOnlyQuery(sql, engine);
    return undefined;
  } catch (error) {
    return messageOf(error);
  }
}
