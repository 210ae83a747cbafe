/*
 * Brings a database up to a design by creating missing tables, adding missing columns and filling
 * the new tables with sample rows. `applyDatabaseDesign` checks that the connection may be written
 * to, reads the tables that are there and normalizes the raw design against them. `DesignBuilding`
 * then works through tables, columns and rows in that order, sending each change through
 * `sources.operate` and noting it once it has succeeded. Those notes make up the result, and after
 * a failure they tell what stays.
 */
import { messageOf } from '#shared/errors';
import type { DatabaseConnection, DatabaseTable } from '#shared/records/data-source';
import type {
  DatabaseDesign,
  DatabaseDesignResult,
  DesignTable,
  PortableColumn,
  SampleValue,
} from '#shared/records/database-design';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { databaseSourceService as sources } from '../database-source-service';
import type { DatabaseOperationRequest } from '../operations/operation';
import { addColumnStatement } from '../operations/table-statements';
import { normalizeDatabaseDesign } from './normalize-design';
import {
  findTable,
  nameInStatements,
  planDatabaseDesign,
  sampleRowsOf,
  tablesInDependencyOrder,
  takesSampleRows,
} from './plan-design';
import { withSampleRowsToppedUp } from './sample-rows';

/**
 * Sixty rows, for example, go in as inserts of 25, 25 and 10.
 */
const INSERT_BATCH = 25;

const log = createLogger('database-design');

/**
 * Adds what a design has and the database lacks. Each statement stands for itself, so a failure
 * says what was done before it.
 */
export async function applyDatabaseDesign(
  connectionId: string,
  raw: unknown,
): Promise<DatabaseDesignResult> {
  const connection = sources.find(connectionId);
  // Only an explicit `false` allows changes; a connection without the setting counts as read-only.
  if (connection.readOnly !== false) {
    throw new Error(
      `"${connection.name}" is read-only. Switch it to "Read and write" in its connection settings to let Orvane create tables.`,
    );
  }
  // Taken once and not refreshed, so `#existing` means "there before this run" throughout. Tables
  // made since are found in `#created`.
  const existing = await sources.introspect(connection.id);
  const building = new DesignBuilding(connection, existing, normalizeDatabaseDesign(raw, existing));
  await building.run();
  const { result } = building;
  // Reached only when the whole run went through; after a failure the caller gets the error
  // instead.
  recordAudit({
    action: 'Database Design Applied',
    newValue: { connectionId: connection.id, ...result },
  });
  log.info('Database design applied', {
    connectionId: connection.id,
    tables: result.tablesCreated.length,
    columns: result.columnsAdded.length,
    rows: result.rowsInserted,
  });
  return result;
}

class DesignBuilding {
  readonly #connection: DatabaseConnection;
  readonly #existing: readonly DatabaseTable[];
  readonly #design: DatabaseDesign;
  /** As they were created: without the references that the database could not keep. */
  readonly #created = new Map<string, DesignTable>();
  readonly #columnsAdded: string[] = [];
  #rowsInserted = 0;

  constructor(
    connection: DatabaseConnection,
    existing: readonly DatabaseTable[],
    design: DatabaseDesign,
  ) {
    this.#connection = connection;
    this.#existing = existing;
    this.#design = design;
  }

  get result(): DatabaseDesignResult {
    return {
      tablesCreated: [...this.#created.keys()],
      columnsAdded: this.#columnsAdded,
      rowsInserted: this.#rowsInserted,
    };
  }

  async run(): Promise<void> {
    const { engine } = this.#connection;
    // Planned outside the `try`, as an error here comes before any change and needs no list of
    // what stays.
    const { changes } = planDatabaseDesign(this.#design, this.#existing, engine);
    try {
      // A table that others refer to has to exist first. Tables already there are skipped and can
      // only gain columns.
      for (const table of tablesInDependencyOrder(this.#design.tables)) {
        if (!findTable(this.#existing, table.name)) await this.#createTable(table);
      }
      for (const change of changes) {
        if (change.kind === 'add-column') await this.#addColumn(change.table, change.column);
      }
      if (takesSampleRows(engine)) await this.#addRows();
    } catch (error) {
      // With table `a` created and column `b.c` added, the message ends in "What was created
      // before that stays: a, b.c."
      const done = [...this.#created.keys(), ...this.#columnsAdded];
      const stays =
        done.length > 0 ? ` What was created before that stays: ${done.join(', ')}.` : '';
      throw new Error(messageOf(error) + stays, { cause: error });
    }
  }

  async #createTable(table: DesignTable): Promise<void> {
    // A table may refer to itself, or to one that this run has already created.
    const isBuilt = ({ references }: PortableColumn) =>
      references?.table === table.name || this.#created.has(references?.table ?? '');
    const isThere = ({ references }: PortableColumn) =>
      findTable(this.#existing, references?.table ?? '') !== undefined;
    // Of tables that refer to each other, the first one cannot.
    const whole = keepReferences(table, (column) => isBuilt(column) || isThere(column));
    let created = whole;
    try {
      await this.#create(whole);
    } catch (error) {
      // Without a reference to an existing table there is nothing to drop, and the same statement
      // would only fail again.
      if (!whole.columns.some(isThere)) throw error;
      // The key of a table that was there before may be of a type of its own.
      log.info('A table refers to no existing one', { table: table.name, error: messageOf(error) });
      // References within the design stay and those to older tables go. If this attempt fails too,
      // its error goes up to `run`.
      created = keepReferences(table, isBuilt);
      await this.#create(created);
    }
    // Stores the form that the database accepted, since `#addRows` follows the references found
    // here.
    this.#created.set(table.name, created);
  }

  #create({ name, columns }: DesignTable) {
    return this.#change({
      schemaAction: 'create-table',
      table: name,
      schemaColumns: columns.map((column) => ({
        ...column,
        references: column.references && this.#inStatements(column.references),
      })),
      ifNotExists: true,
    });
  }

  #addColumn(table: string, name: string): Promise<unknown> {
    const { engine } = this.#connection;
    const found = findTable(this.#existing, table);
    const column = this.#design.tables
      .find((designed) => designed.name === table)
      ?.columns.find((designed) => designed.name === name);
    if (!found || !column) throw new Error(`The design has no column "${table}.${name}".`);
    // Nullable whatever the design says, because rows already in the table have no value for the
    // new column.
    const sql = addColumnStatement(engine, nameInStatements(engine, found), {
      name,
      type: column.type,
      nullable: true,
    });
    return this.#change({ sql }).then(() => this.#columnsAdded.push(`${table}.${name}`));
  }

  async #addRows(): Promise<void> {
    // Per table, the key values that new rows may refer to. Tables come in the order of their
    // creation, so the keys of one made earlier are known when a later one needs them.
    const keys = new Map<string, readonly SampleValue[]>();
    for (const table of this.#created.values()) {
      for (const { references } of table.columns) {
        // Keys are fetched once per table, however many columns refer to it.
        if (!references || keys.has(references.table)) continue;
        if (findTable(this.#existing, references.table)) {
          keys.set(references.table, await this.#keysOf(references));
        }
      }
      const rows = withSampleRowsToppedUp(table, sampleRowsOf(this.#design, table.name), keys);
      const key = table.columns.find(({ primaryKey }) => primaryKey)?.name ?? '';
      keys.set(
        table.name,
        rows.map((row) => row[key] ?? null),
      );
      for (let start = 0; start < rows.length; start += INSERT_BATCH) {
        const values = rows.slice(start, start + INSERT_BATCH);
        await sources.operate({
          connectionId: this.#connection.id,
          operation: 'insert',
          table: table.name,
          values,
        });
        // Counted after each batch, so a failed one adds nothing.
        this.#rowsInserted += values.length;
      }
    }
  }

  /** The keys of rows that were there before, for new rows to refer to. */
  async #keysOf(target: { readonly table: string; readonly column: string }) {
    const { table, column } = this.#inStatements(target);
    const { rows } = await sources.operate({
      connectionId: this.#connection.id,
      operation: 'fetch',
      table,
      columns: [column],
    });
    // A key that is neither number nor text becomes null, as a sample row could not carry it.
    return rows.map((row): SampleValue => {
      const key = row[column];
      return typeof key === 'number' || typeof key === 'string' ? key : null;
    });
  }

  /** A table that exists may be spelled otherwise than the design does. */
  #inStatements(target: { readonly table: string; readonly column: string }) {
    const found = findTable(this.#existing, target.table);
    // Only the name from the database is lowered, so `ID` there matches `id`, and the design has
    // to bring its column names in lower case.
    const column = found?.columns.find(({ name }) => name.toLowerCase() === target.column);
    // Tables made in this run are not in `#existing` and keep the spelling of the design.
    if (!found || !column) return target;
    return { table: nameInStatements(this.#connection.engine, found), column: column.name };
  }

  /**
   * The fixed fields follow the spread, so a request cannot replace the connection or the
   * operation.
   */
  #change(request: Partial<DatabaseOperationRequest>): Promise<unknown> {
    return sources.operate({
      ...request,
      connectionId: this.#connection.id,
      operation: 'custom',
      allowSchemaChanges: true,
    });
  }
}

/**
 * Works on a copy: a column whose reference is not kept loses only `references`, and the design
 * itself stays unchanged for a second attempt.
 */
function keepReferences(
  table: DesignTable,
  keeps: (column: PortableColumn) => boolean,
): DesignTable {
  return {
    ...table,
    columns: table.columns.map((column) => {
      if (!column.references || keeps(column)) return column;
      const { references: _, ...plain } = column;
      return plain;
    }),
  };
}
