/*
 * Turns a structured request into SQL text with quoted names and a list of bound values, in the
 * dialect of the engine. rowStatement builds a single statement; insertStatements checks the
 * records, cuts them into parts that the engine accepts and calls rowStatement for each. Callers
 * ask dependsOnColumnTypes first, and look up the column types only when it says that values
 * depend on them. Within one statement all values go into one shared list, so the order in which
 * clauses are built sets the numbers of their markers.
 */
import { quoteDatabaseIdentifier } from '#shared/data-sources/identifiers';
import type { DatabaseEngine } from '#shared/records/data-source';
import {
  DATABASE_FILTER_OPERATORS,
  normalizeDatabaseFilterOperator,
} from '#shared/steps/database/database-connector';

import type { ColumnType } from '../catalogue';
import { MAX_QUERY_ROWS } from '../run-sql';
import { marker, type CompiledSql } from '../sql/named-parameters';
import {
  assertComparable,
  needsColumnTypes,
  needsNumberCheck,
  placeValue,
  writtenValue,
} from './column-values';
import type { DatabaseFilter, DatabaseOperationRequest, DatabaseValues } from './operation';

/**
 * Also taken when the limit is 0 or not a number, because rowLimit treats both as absent.
 */
const DEFAULT_LIMIT = 500;

/**
 * Holds the operators that take exactly one value. whereClause handles the null checks and the
 * lists itself and looks up the rest here, so a new operator needs either an entry here or a case
 * there.
 */
const COMPARISONS = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'LIKE',
  'not-like': 'NOT LIKE',
} as const;

/** What one INSERT may hold. */
const INSERT_LIMITS: Readonly<Record<DatabaseEngine, { values: number; rows?: number }>> = {
  postgres: { values: 65_535 },
  mysql: { values: 65_535 },
  oracle: { values: 999, rows: 127 },
  // The client needs two of the 2,100 values.
  mssql: { values: 2098, rows: 1000 },
  sqlite: { values: 32_766 },
};

/** By the names of columns in small letters. */
type ColumnTypes = ReadonlyMap<string, ColumnType>;

/**
 * Stands in for a column that the map doesn't hold, also when the caller passed no types, so that
 * typeOf has an answer for every name.
 */
const UNKNOWN: ColumnType = { type: '', required: true };

/** Binds a value of a column, and answers what stands for it in the statement. */
type Bind = (column: string, value: unknown) => string;

/** The statement for all operations but "custom". Values are always bound, and names quoted. */
export function rowStatement(
  engine: DatabaseEngine,
  request: DatabaseOperationRequest,
  types: ColumnTypes = new Map(),
): CompiledSql {
  const name = request.table?.trim();
  if (!name) throw new Error('Choose a table before running this database step.');
  const table = quoteDatabaseIdentifier(engine, name);
  const params: unknown[] = [];
  // The keys of the map are in small letters, so the name is lowered before the lookup. The
  // statement itself keeps the spelling of the request.
  const typeOf = (column: string) => types.get(column.toLowerCase()) ?? UNKNOWN;
  // push returns the new length of the list, which is the number of the marker: the first value
  // gets 1, the next 2. Binding a value and placing its marker must therefore happen in the order
  // of the text.
  const bindAsIs: Bind = (column, value) =>
    placeValue(engine, value, typeOf(column).type, (bound) => marker(engine, params.push(bound)));
  // For new values, which are first written as their column wants them. Filters use bindAsIs and
  // skip that step.
  const bind: Bind = (column, value) => bindAsIs(column, writtenValue(value, typeOf(column)));
  // A function and not a ready string, because building the clause binds its values. An update
  // that sets a = 1 where b = 2 must bind 1 before 2, so this may run only after the changes are
  // built.
  const where = () => {
    // Only updates and deletes check that values can be compared with their columns; a fetch goes
    // on without this check.
    if (changesRows(request)) {
      for (const [column, value] of comparedValues(request)) {
        assertComparable(column, value, typeOf(column));
      }
    }
    return whereClause(engine, request.filters ?? [], bindAsIs);
  };
  const returning = engine === 'postgres' ? ' RETURNING *' : '';
  switch (request.operation) {
    case 'insert':
      return { sql: insertion(engine, table, recordsOf(request), bind) + returning, params };
    case 'update': {
      // An empty list of records gives an empty record here, which then fails below for having no
      // column.
      const [record = {}, ...others] = recordsOf(request);
      if (others.length > 0) {
        throw new Error(
          'Update requires one record of new values, which all chosen rows get. To give each row its own, update them one by one in a loop.',
        );
      }
      const entries = Object.entries(record);
      if (entries.length === 0) throw new Error('Update requires at least one column value.');
      assertChosenRows(request, 'Updating');
      const changes = entries.map(
        ([column, value]) => `${quoteDatabaseIdentifier(engine, column)} = ${bind(column, value)}`,
      );
      return { sql: `UPDATE ${table} SET ${changes.join(', ')}${where()}${returning}`, params };
    }
    case 'delete':
      assertChosenRows(request, 'Deleting');
      return { sql: `DELETE FROM ${table}${where()}${returning}`, params };
    default: {
      // An absent list and an empty one both end up as "*", since joining no names gives an empty
      // string.
      const columns =
        request.columns?.map((column) => quoteDatabaseIdentifier(engine, column)).join(', ') || '*';
      return { sql: selection(engine, columns, table + where(), request.limit), params };
    }
  }
}

/** The statements that together add all records: one, unless the engine takes no such long one. */
export function insertStatements(
  engine: DatabaseEngine,
  request: DatabaseOperationRequest,
  types?: ColumnTypes,
): CompiledSql[] {
  const records = recordsOf(request);
  const names = Object.keys(records[0] ?? {});
  if (names.length === 0) throw new Error('Insert requires at least one column value.');
  // With the same number of keys and every name present, the sets are equal. The order of keys may
  // differ between records, because insertion reads values by name.
  const sameColumns = (record: DatabaseValues) =>
    Object.keys(record).length === names.length &&
    names.every((name) => Object.hasOwn(record, name));
  if (!records.every(sameColumns)) {
    throw new Error('Every inserted record must use the same columns.');
  }
  // An engine without a row limit gets its value limit instead, which never decides, as each row
  // holds at least one value.
  const { values, rows = values } = INSERT_LIMITS[engine];
  // Oracle with 10 columns has room for 99 rows (999 / 10, rounded down), and with 1 column stops
  // at 127. A record with more columns than the engine takes values would give 0, so at least one
  // row is kept and the loop below can still divide.
  const size = Math.max(Math.min(Math.floor(values / names.length), rows), 1);
  return Array.from({ length: Math.ceil(records.length / size) }, (_, index) => {
    const part = records.slice(index * size, (index + 1) * size);
    // Each part starts with its own empty list of values, so the markers begin at 1 again in every
    // statement.
    return rowStatement(engine, { ...request, values: part }, types);
  });
}

/** Whether some of its values are written as the types of their columns want it. */
export function dependsOnColumnTypes(
  engine: DatabaseEngine,
  request: DatabaseOperationRequest,
): boolean {
  const written = recordsOf(request).flatMap((record) => Object.values(record));
  // flatMap opens the lists of "in" and "not-in", so their items are looked at one by one like
  // single values.
  const compared = request.filters?.flatMap(({ value }) => value) ?? [];
  return (
    needsColumnTypes(engine, written, compared) ||
    (changesRows(request) &&
      comparedValues(request).some(([, value]) => needsNumberCheck(engine, value)))
  );
}

const changesRows = ({ operation }: DatabaseOperationRequest): boolean =>
  operation === 'update' || operation === 'delete';

/** What the conditions compare columns with as values, and not as patterns. */
const comparedValues = ({ filters = [] }: DatabaseOperationRequest): [string, unknown][] =>
  filters
    .filter(({ operator }) => !/like|null/.test(normalizeDatabaseFilterOperator(operator) ?? ''))
    .flatMap(({ column, value }) => [value].flat().map((one): [string, unknown] => [column, one]));

/**
 * Without values this gives one empty record and not an empty list, so inserts and updates fail
 * for lack of a column.
 */
function recordsOf({ values = {} }: DatabaseOperationRequest): readonly DatabaseValues[] {
  return isList(values) ? values : [values];
}

/**
 * Array.isArray alone doesn't rule out a readonly array in the other branch, so the type of this
 * wrapper says it.
 */
const isList = (
  values: DatabaseValues | readonly DatabaseValues[],
): values is readonly DatabaseValues[] => Array.isArray(values);

/**
 * An empty list of filters counts as none. This must run before the statement is returned, because
 * whereClause answers nothing for such a list and the statement would then reach every row.
 */
function assertChosenRows(request: DatabaseOperationRequest, what: string): void {
  if (request.allowAllRows || (request.filters && request.filters.length > 0)) return;
  throw new Error(`${what} every row requires explicit approval on this step.`);
}

/** How many rows a request wants at most. */
export const rowLimit = (limit: number | undefined): number =>
  Math.min(Math.max(Math.trunc(Number(limit) || DEFAULT_LIMIT), 1), MAX_QUERY_ROWS);

function selection(
  engine: DatabaseEngine,
  columns: string,
  source: string,
  limit: number | undefined,
): string {
  // One row more shows whether there are more.
  const rows = rowLimit(limit) + 1;
  if (engine === 'mssql') return `SELECT TOP (${rows}) ${columns} FROM ${source}`;
  const all = `SELECT ${columns} FROM ${source}`;
  // Oracle counts ROWNUM outside the finished selection, so the limit applies to its result and
  // needs no LIMIT clause.
  return engine === 'oracle'
    ? `SELECT * FROM (${all}) WHERE ROWNUM <= ${rows}`
    : `${all} LIMIT ${rows}`;
}

function insertion(
  engine: DatabaseEngine,
  table: string,
  records: readonly DatabaseValues[],
  bind: Bind,
): string {
  const names = Object.keys(records[0] ?? {});
  const columns = names.map((name) => quoteDatabaseIdentifier(engine, name)).join(', ');
  // Binds row after row in the column order of the first record: two records of a and b get the
  // markers 1 and 2, then 3 and 4.
  const rows = records.map((record) => {
    const markers = names.map((name) => bind(name, record[name]));
    return `(${markers.join(', ')})`;
  });
  // Older versions of Oracle take several rows only this way. They number what the subquery gives, so
  // without a row of its own there, each record would get the same new id.
  if (engine === 'oracle' && rows.length > 1) {
    // LEVEL starts at 1 and the index at 0, hence the added 1. The subquery gives as many rows as
    // there are records, and each meets exactly one WHEN, so each record is added once.
    const parts = rows.map(
      (row, index) => `WHEN n = ${index + 1} THEN INTO ${table} (${columns}) VALUES ${row}`,
    );
    return `INSERT ALL ${parts.join(' ')} SELECT LEVEL AS n FROM dual CONNECT BY LEVEL <= ${rows.length}`;
  }
  return `INSERT INTO ${table} (${columns}) VALUES ${rows.join(', ')}`;
}

/** " WHERE …" for the filters, or nothing. */
function whereClause(
  engine: DatabaseEngine,
  filters: readonly DatabaseFilter[],
  bindValue: Bind,
): string {
  if (filters.length === 0) return '';
  const conditions = filters.map(({ column: name, operator: raw, value }) => {
    const column = quoteDatabaseIdentifier(engine, name);
    const operator = normalizeDatabaseFilterOperator(raw);
    const bind = (bound: unknown) => bindValue(name, bound);
    switch (operator) {
      case undefined:
        throw new Error(
          `Unsupported filter operator "${raw}" on ${name}. Use one of: ${DATABASE_FILTER_OPERATORS.join(', ')}.`,
        );
      case 'is-null':
        return `${column} IS NULL`;
      case 'is-not-null':
        return `${column} IS NOT NULL`;
      case 'in':
      case 'not-in': {
        // A single value that is no list counts as empty and is refused, since "IN ()" without
        // values isn't valid in most engines.
        const values: readonly unknown[] = Array.isArray(value) ? value : [];
        if (values.length === 0) {
          const word = operator.toUpperCase();
          throw new Error(`${word} filter on ${name} requires at least one value.`);
        }
        const word = operator === 'in' ? 'IN' : 'NOT IN';
        return `${column} ${word} (${values.map(bind).join(', ')})`;
      }
      default:
        return `${column} ${COMPARISONS[operator]} ${bind(value)}`;
    }
  });
  return ` WHERE ${conditions.join(' AND ')}`;
}
