import { isRecord } from '#shared/workflow/json-value';

/**
 * The JSON text of a value, the same however its objects were put together. Keys stand in the order
 * of their code units: an order by language would differ from one computer to the next, and objects
 * themselves put keys that are numbers first.
 */
export function stableJson(value: unknown): string {
  if (Array.isArray(value)) {
    return `[${value.map((item) => stableJson(item) ?? 'null').join(',')}]`;
  }
  if (!isRecord(value) || typeof value.toJSON === 'function') return JSON.stringify(value);
  const members = Object.keys(value)
    .sort()
    .flatMap((key) => {
      const member = stableJson(value[key]);
      return member === undefined ? [] : `${JSON.stringify(key)}:${member}`;
    });
  return `{${members.join(',')}}`;
}
