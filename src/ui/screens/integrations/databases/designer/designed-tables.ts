/*
 * Turns a design plan and its result into what the designer shows, matching tables to changes by
 * name.
 */
import type {
  DatabaseDesignPlan,
  DatabaseDesignResult,
  PortableColumn,
} from '#shared/records/database-design';
import { counted } from '#shared/text/counted';

/** A table that a plan creates, or gives new columns. */
export interface DesignedTable {
  readonly name: string;
  readonly description?: string;
  readonly isNew: boolean;
  /** Only those that are added. */
  readonly columns: readonly PortableColumn[];
  readonly sampleRows: number;
}

export function designedTables({ design, changes }: DatabaseDesignPlan): DesignedTable[] {
  return design.tables.flatMap(({ name, description, columns }) => {
    const own = changes.filter(({ table }) => table === name);
    const creation = own.find((change) => change.kind === 'create-table');
    // Other kinds of change put false into the set, which equals no column name.
    const added = new Set(own.map((change) => change.kind === 'add-column' && change.column));
    const shown = creation ? columns : columns.filter((column) => added.has(column.name));
    // A table that the design merely repeats, without any change, is left out.
    if (shown.length === 0) return [];
    const sampleRows = creation?.rows ?? 0;
    return [{ name, description, isNew: Boolean(creation), columns: shown, sampleRows }];
  });
}

/**
 * New tables take precedence: one table plus one added column reads "Created 1 table".
 */
export function doneHeadline({ tablesCreated, columnsAdded }: DatabaseDesignResult): string {
  return tablesCreated.length > 0
    ? `Created ${counted(tablesCreated.length, 'table')}`
    : `Added ${counted(columnsAdded.length, 'column')}`;
}
