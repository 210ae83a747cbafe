import type { DatabaseTable } from '#shared/records/data-source';

import { qualifiedName } from './identifiers';

/** A table with its columns, in one line for a model. */
export function tableLine(table: DatabaseTable): string {
  const columns = table.columns.map(({ name, dataType }) => `${name} ${dataType}`);
  return `- ${qualifiedName(table)} (${columns.join(', ')})`;
}
