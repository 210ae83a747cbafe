import { isRecord } from '#shared/workflow/json-value';

/**
 * The JSON text of a value, the same however its objects were put together. Keys stand in the order
 * of their code units: an order by language would differ from one computer to the next.
 */
export function stableJson(value: unknown): string {
  return JSON.stringify(value, (_key, field: unknown) =>
    isRecord(field)
      ? Object.fromEntries(Object.entries(field).sort(([a], [b]) => (a < b ? -1 : 1)))
      : field,
  );
}
