import type { WorkflowContractField } from '#shared/workflow/definition';
import { isLongNumber, isRecord, type JsonRecord, parseJson } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/** What a workflow takes from its caller and gives back. */

/** A mapping is a record, or the JSON text of one. */
export function parseSubWorkflowMapping(written: unknown): JsonRecord {
  if (written == null || written === '') return {};
  const mapping = typeof written === 'string' ? parseJson(written) : written;
  if (!isRecord(mapping)) throw new Error('Sub-workflow mapping must be a JSON object.');
  return mapping;
}

export function validateContractValues(
  fields: readonly WorkflowContractField[],
  values: JsonRecord,
  side: 'input' | 'output',
): void {
  for (const { key, type, required } of fields) {
    const value = lookupOwnPath(values, key);
    if (required && (value == null || value === '')) {
      throw new Error(`Sub-workflow ${side} "${key}" is required.`);
    }
    if (value == null || type === 'any') continue;
    if (type === 'number' && isLongNumber(value)) continue;
    if ((Array.isArray(value) ? 'array' : typeof value) !== type) {
      throw new Error(`Sub-workflow ${side} "${key}" must be ${type}.`);
    }
  }
}

/** The entry of that whole name, or else the value that the path leads to. */
export function lookupOwnPath(source: JsonRecord, path: string): unknown {
  if (Object.hasOwn(source, path)) return source[path];
  return path
    .split('.')
    .reduce<unknown>(
      (value, segment) =>
        isRecord(value) && !unsafeVariableKeys.has(segment) && Object.hasOwn(value, segment)
          ? value[segment]
          : undefined,
      source,
    );
}
