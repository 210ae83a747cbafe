/*
 * Reads the structure of a user's database from the engine's own catalogue, in three separate
 * ways: all tables with their columns, whether one table exists, and the column types of one
 * table. Each way picks the SQL for the connection's engine from a constant record and runs it
 * through `readSql`. The queries name their result columns alike, so the same code reads the rows
 * of every engine. Names that a caller gives are taken apart or quoted first and then passed as
 * bound values.
 */
import { quoteDatabaseIdentifier } from '#shared/data-sources/identifiers';
import type { DatabaseColumn, DatabaseEngine, DatabaseTable } from '#shared/records/data-source';

import type { ResolvedDatabaseConnection } from './resolved-connection';
import { readSql } from './run-sql';
import { marker } from './sql/named-parameters';

/**
 * One row for each column of the user's own tables and views, in order: `sch`, `tbl`, `col`, `typ`,
 * `nul`, `pk`, and `gen` where the engine tells that it makes the values.
 */
const COLUMNS: Readonly<Record<DatabaseEngine, string>> = {
  // `information_schema` shows primary keys only to those who may also change the table.
  postgres: `SELECT n.nspname AS sch, c.relname AS tbl, a.attname AS col,
      format_type(a.atttypid, NULL) AS typ,
      CASE WHEN a.attnotnull THEN 'NO' ELSE 'YES' END AS nul,
      CASE WHEN EXISTS (SELECT 1 FROM pg_catalog.pg_index i
        WHERE i.indrelid = c.oid AND i.indisprimary AND a.attnum = ANY (i.indkey))
        THEN 1 ELSE 0 END AS pk
    FROM pg_catalog.pg_class c
    JOIN pg_catalog.pg_namespace n ON n.oid = c.relnamespace
    JOIN pg_catalog.pg_attribute a ON a.attrelid = c.oid AND a.attnum > 0 AND NOT a.attisdropped
    WHERE c.relkind IN ('r', 'p', 'v', 'm', 'f')
      AND n.nspname <> 'information_schema' AND n.nspname NOT LIKE 'pg\\_%'
      AND has_any_column_privilege(c.oid, 'SELECT, INSERT, UPDATE')
    ORDER BY n.nspname, c.relname, a.attnum`,
  mysql: `SELECT table_schema AS sch, table_name AS tbl, column_name AS col, data_type AS typ,
      is_nullable AS nul, CASE WHEN column_key = 'PRI' THEN 1 ELSE 0 END AS pk,
      CASE WHEN extra LIKE '%auto_increment%' OR extra LIKE '%GENERATED%' THEN 1 ELSE 0 END AS gen
    FROM information_schema.columns
    WHERE table_schema = DATABASE()
    ORDER BY table_name, ordinal_position`,
  mssql: `SELECT c.table_schema AS sch, c.table_name AS tbl, c.column_name AS col,
      c.data_type AS typ, c.is_nullable AS nul,
      CASE WHEN EXISTS (SELECT 1 FROM information_schema.table_constraints t
        JOIN information_schema.key_column_usage k
          ON k.constraint_schema = t.constraint_schema AND k.constraint_name = t.constraint_name
        WHERE t.constraint_type = 'PRIMARY KEY' AND k.table_schema = c.table_schema
          AND k.table_name = c.table_name AND k.column_name = c.column_name)
        THEN 1 ELSE 0 END AS pk
    FROM information_schema.columns c
    ORDER BY c.table_schema, c.table_name, c.ordinal_position`,
  oracle: `SELECT USER AS "sch", c.table_name AS "tbl", c.column_name AS "col",
      c.data_type AS "typ", c.nullable AS "nul",
      CASE WHEN EXISTS (SELECT 1 FROM user_constraints t
        JOIN user_cons_columns k ON k.constraint_name = t.constraint_name
        WHERE t.constraint_type = 'P' AND k.table_name = c.table_name
          AND k.column_name = c.column_name)
        THEN 1 ELSE 0 END AS "pk"
    FROM user_tab_columns c
    ORDER BY c.table_name, c.column_id`,
  sqlite: `SELECT m.name AS tbl, c.name AS col, c.type AS typ,
      CASE WHEN c."notnull" = 1 THEN 'NO' ELSE 'YES' END AS nul,
      CASE WHEN c.pk > 0 THEN 1 ELSE 0 END AS pk
    FROM sqlite_master m JOIN pragma_table_info(m.name) c
    WHERE m.type IN ('table', 'view') AND m.name NOT LIKE 'sqlite\\_%' ESCAPE '\\'
    ORDER BY m.name, c.cid`,
};

/** The user's own tables and views, with their columns. */
export async function introspectTables(
  connection: ResolvedDatabaseConnection,
  signal?: AbortSignal,
): Promise<DatabaseTable[]> {
  const { engine } = connection;
  const { rows } = await readSql(connection, COLUMNS[engine], [], { maxRows: null, signal });
  const tables = new Map<string, DatabaseTable & { columns: DatabaseColumn[] }>();
  for (const { sch, tbl, col, typ, nul, pk, gen } of rows) {
    // The pair as JSON keeps names with dots apart: schema `a` with table `b.c` gives
    // `["a","b.c"]`, and schema `a.b` with table `c` gives `["a.b","c"]`. SQLite rows have no
    // `sch`, which becomes null in the key.
    const key = JSON.stringify([sch, tbl]);
    let table = tables.get(key);
    if (!table) {
      table = {
        table: String(tbl),
        ...(sch ? { schema: String(sch) } : {}),
        ...(engine !== 'sqlite' && { type: 'table' }),
        columns: [],
      };
      tables.set(key, table);
    }
    // Oracle answers Y or N and the others YES or NO, so the first letter decides `nullable`. `pk`
    // and `gen` must be the number 1; the text "1" would count as no. Only the mysql query selects
    // `gen`: for postgres, mssql and oracle `generated` is therefore false, and for sqlite it is
    // left out.
    table.columns.push({
      name: String(col),
      dataType: String(typ ?? ''),
      nullable: /^y/i.test(String(nul)),
      primaryKey: pk === 1,
      ...(engine !== 'sqlite' && { generated: gen === 1 }),
    });
  }
  // A map keeps the order of insertion, so the tables leave in the order of the query's ORDER BY.
  return [...tables.values()];
}

/** A name of a statement as its schema, when it has one, and the bare name. */
export function splitTableName(qualified: string): { schema?: string; table: string } {
  // The last dot divides, so `shop.public.orders` gives the schema `shop.public` and the table
  // `orders`.
  const dot = qualified.lastIndexOf('.');
  // Trims before it strips, since the pattern looks for a quote only at the very ends: ` [orders]
  // ` becomes `orders`. One mark goes from each end, and marks inside the name stay.
  const bare = (name: string) => name.trim().replace(/^["`[]|["`\]]$/g, '');
  const table = bare(qualified.slice(dot + 1));
  return dot === -1 ? { table } : { schema: bare(qualified.slice(0, dot)), table };
}

/** Where an engine lists its tables: the columns of their names and schemas, and what holds without a schema. */
const TABLES: Readonly<
  Record<DatabaseEngine, { from: string; name: string; schema?: string; own?: string }>
> = {
  postgres: {
    from: 'information_schema.tables',
    name: 'table_name',
    schema: 'table_schema',
    own: "table_schema NOT IN ('pg_catalog', 'information_schema')",
  },
  mysql: {
    from: 'information_schema.tables',
    name: 'table_name',
    schema: 'table_schema',
    own: 'table_schema = DATABASE()',
  },
  mssql: { from: 'information_schema.tables', name: 'table_name', schema: 'table_schema' },
  oracle: {
    from: "(SELECT owner, object_name FROM all_objects WHERE object_type IN ('TABLE', 'VIEW'))",
    name: 'object_name',
    schema: 'owner',
    own: 'owner = USER',
  },
  sqlite: {
    from: "(SELECT name FROM sqlite_master WHERE type IN ('table', 'view')) found",
    name: 'name',
  },
};

/** Whether there is a table or a view of that name, in any case. */
export async function tableExists(
  connection: ResolvedDatabaseConnection,
  qualifiedName: string,
): Promise<boolean> {
  const { engine } = connection;
  const { schema, table } = splitTableName(qualifiedName);
  // A name such as `public.` has nothing after its dot and needs no query.
  if (!table) return false;
  const { from, name, schema: schemaColumn, own } = TABLES[engine];
  const values = [table];
  const conditions = [`lower(${name}) = lower(${marker(engine, 1)})`];
  // SQLite has no schema column here, so for `main.orders` it looks for `orders` alone. Without a
  // schema in the name, `own` narrows the search; mssql has none and looks through every schema
  // that its view lists.
  if (schema && schemaColumn) {
    // The schema must be the second value, since its marker below is number 2.
    values.push(schema);
    conditions.push(`lower(${schemaColumn}) = lower(${marker(engine, 2)})`);
  } else if (own) conditions.push(own);
  const sql = `SELECT 1 AS found FROM ${from} WHERE ${conditions.join(' AND ')}`;
  return (await readSql(connection, sql, values, { maxRows: 1 })).rowCount > 0;
}

/** One row for each column of a table: `col` in small letters, `typ`, and whether it must be filled. */
const COLUMN_TYPES: Readonly<Record<DatabaseEngine, string>> = {
  postgres: `SELECT lower(attname) AS col, format_type(atttypid, NULL) AS typ,
      CASE WHEN attnotnull THEN 1 ELSE 0 END AS req
    FROM pg_catalog.pg_attribute WHERE attrelid = to_regclass($1) AND attnum > 0`,
  mysql: `SELECT lower(column_name) AS col, data_type AS typ,
      CASE WHEN is_nullable = 'NO' THEN 1 ELSE 0 END AS req FROM information_schema.columns
    WHERE lower(table_name) = lower(?) AND table_schema = COALESCE(?, DATABASE())`,
  mssql: `SELECT lower(column_name) AS col, data_type AS typ,
      CASE WHEN is_nullable = 'NO' THEN 1 ELSE 0 END AS req FROM information_schema.columns
    WHERE table_name = @p1 AND table_schema = COALESCE(@p2, SCHEMA_NAME())`,
  oracle: `SELECT lower(column_name) AS "col", data_type AS "typ",
      CASE WHEN nullable = 'N' THEN 1 ELSE 0 END AS "req" FROM all_tab_columns
    WHERE table_name = :1 AND owner = COALESCE(:2, USER)`,
  sqlite: `SELECT lower(name) AS col, type AS typ, "notnull" AS req
    FROM pragma_table_info(?1, COALESCE(?2, 'main'))`,
};

export interface ColumnType {
  /**
   * The engine's own name for the type. The postgres query passes NULL as the modifier, so a
   * `varchar(40)` comes as `character varying`, without its length.
   */
  readonly type: string;
  /** It takes no NULL. */
  readonly required: boolean;
}

/** The types of a table's columns by their names in small letters. */
export async function columnTypes(
  connection: ResolvedDatabaseConnection,
  qualifiedName: string,
): Promise<ReadonlyMap<string, ColumnType>> {
  const { engine } = connection;
  // A missing schema is bound as null, because the queries with a second parameter fall back to
  // the current or main schema through COALESCE.
  const { schema = null, table } = splitTableName(qualifiedName);
  // The postgres query has one parameter, which `to_regclass` reads as an identifier, so the name
  // goes in whole and quoted. The other engines take the bare table and then the schema.
  const name =
    engine === 'postgres' ? [quoteDatabaseIdentifier(engine, qualifiedName)] : [table, schema];
  const { rows } = await readSql(connection, COLUMN_TYPES[engine], name);
  // A table that the catalogue does not find gives no rows and so an empty map, not an error. The
  // queries lower the column names, so a lookup must lower its name too.
  return new Map(
    rows.map(({ col, typ, req }) => [String(col), { type: String(typ), required: req === 1 }]),
  );
}
