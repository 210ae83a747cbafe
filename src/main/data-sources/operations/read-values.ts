import type { PortableColumn } from '#shared/records/database-design';
import { isRecord, plainText } from '#shared/workflow/json-value';

import type { DatabaseFilter, DatabaseValues } from './operation';

// Reads the structured parts of a request from what people, workflows and models give.

export function recordFrom(value: unknown, label: string): DatabaseValues {
  if (isRecord(value)) return value;
  throw new Error(`${label} must resolve to a JSON object.`);
}

/** One row, or several. */
export function rowsFrom(
  value: unknown,
  label: string,
): DatabaseValues | DatabaseValues[] | undefined {
  if (value === undefined) return undefined;
  return Array.isArray(value)
    ? value.map((row) => recordFrom(row, label))
    : recordFrom(value, label);
}

/** `label` is what one of them is called. */
export function filtersFrom(value: unknown, label: string): DatabaseFilter[] {
  return listFrom(value, `${label}s`).map((item, index) => {
    if (!isRecord(item)) {
      throw new Error(`${label} ${index + 1} must be an object with column, operator and value.`);
    }
    const { column, operator, value: wanted } = item;
    return { column: plainText(column), operator: plainText(operator), value: wanted };
  });
}

/** What is wrong with a column is told when its table is created. */
export const columnsFrom = (value: unknown): PortableColumn[] => listFrom(value, 'Table columns');

function listFrom<Item>(value: unknown, label: string): Item[] {
  if (value === undefined) return [];
  if (Array.isArray(value)) return value;
  throw new Error(`${label} must be a JSON array.`);
}
