import type { DatabaseTable } from '#shared/records/data-source';

import { qualifiedName } from './identifiers';

/** A table with its columns, in one line for a model. */
export function tableLine(table: DatabaseTable): string {
  const columns = table.columns.map(({ name, dataType }) => `${name} ${dataType}`);
  return `- ${qualifiedName(table)} (${columns.join(', ')})`;
}

/** A database may have thousands of tables, and a model reads only so much. */
const LONGEST_DESCRIPTION = 60_000;

export function describeTables(
  tables: readonly DatabaseTable[],
  longest = LONGEST_DESCRIPTION,
): string {
  let length = 0;
  return tables
    .map(tableLine)
    .filter((line) => (length += line.length) <= longest)
    .join('\n');
}
