import type { DatabaseEngine, DatabaseTable } from '#shared/records/data-source';
import type {
  DatabaseDesign,
  DatabaseDesignChange,
  DatabaseDesignPlan,
  DesignTable,
  SampleRow,
} from '#shared/records/database-design';

/** Those whose new tables begin with sample rows. */
const ENGINES_WITH_SAMPLE_ROWS: readonly DatabaseEngine[] = ['sqlite', 'mysql'];

/** Schemas whose tables need no schema before their name. */
const USUAL_SCHEMAS = ['public', 'dbo'];

export const takesSampleRows = (engine: DatabaseEngine): boolean =>
  ENGINES_WITH_SAMPLE_ROWS.includes(engine);

export const sampleRowsOf = (
  { sampleRows }: DatabaseDesign,
  table: string,
): readonly SampleRow[] => (Object.hasOwn(sampleRows, table) ? (sampleRows[table] ?? []) : []);

/** What the design adds to the tables that are there. It never changes or removes anything. */
export function planDatabaseDesign(
  design: DatabaseDesign,
  existing: readonly DatabaseTable[],
  engine: DatabaseEngine,
): Pick<DatabaseDesignPlan, 'changes' | 'notes'> {
  const fills = takesSampleRows(engine);
  const changes = design.tables.flatMap(({ name: table, columns }): DatabaseDesignChange[] => {
    const found = findTable(existing, table);
    if (!found) {
      const rows = fills ? sampleRowsOf(design, table).length : 0;
      return [{ kind: 'create-table', table, columns: columns.length, rows }];
    }
    const known = new Set(found.columns.map(({ name }) => name.toLowerCase()));
    const added = columns
      // A table that exists keeps the key that it has.
      .filter(({ name, primaryKey }) => !primaryKey && !known.has(name))
      .map(({ name, type }) => ({ kind: 'add-column', table, column: name, type }) as const);
    return added.length > 0 ? added : [{ kind: 'unchanged-table', table }];
  });
  const offersRows = design.tables.some(({ name }) => sampleRowsOf(design, name).length > 0);
  const notes = [
    !fills &&
      offersRows &&
      'Sample rows are added on SQLite and MySQL only; on this database the tables are created empty.',
    changes.some(({ kind }) => kind === 'add-column') &&
      'New columns on existing tables are optional (nullable), so rows already there stay valid.',
  ];
  return { changes, notes: notes.filter((note) => note !== false) };
}

/** The existing table that a name of a design means: one of the usual schema, if there are several. */
export function findTable(
  existing: readonly DatabaseTable[],
  name: string,
): DatabaseTable | undefined {
  const found = existing.filter(({ table }) => table.toLowerCase() === name);
  return found.find(({ schema = '' }) => USUAL_SCHEMAS.includes(schema)) ?? found[0];
}

/** A table as statements name it, in its own spelling. */
export function nameInStatements(engine: DatabaseEngine, { schema, table }: DatabaseTable): string {
  const isOpen = engine === 'postgres' || engine === 'mssql';
  return isOpen && schema && !USUAL_SCHEMAS.includes(schema) ? `${schema}.${table}` : table;
}

/** Each table after those that it refers to. Where they refer to each other, one must come first. */
export function tablesInDependencyOrder(tables: readonly DesignTable[]): DesignTable[] {
  const seen = new Set<DesignTable>();
  const ordered: DesignTable[] = [];
  const place = (table: DesignTable): void => {
    if (seen.has(table)) return;
    seen.add(table);
    for (const { references } of table.columns) {
      const target = tables.find(({ name }) => name === references?.table);
      if (target) place(target);
    }
    ordered.push(table);
  };
  tables.forEach(place);
  return ordered;
}
