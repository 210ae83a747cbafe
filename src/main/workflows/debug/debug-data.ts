import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/** What the user may keep of a workflow, and give to one step. */

export const MAX_BYTES = 262_144;
const MAX_DEPTH = 16;

/** A copy of a record that holds nothing but plain JSON. The label begins the sentences of refusal. */
export function safeRecord(value: unknown, label: string): JsonRecord {
  if (!isRecord(value)) throw new Error(`${label} must be a JSON object.`);
  assertSafeValue(value, label, 0);
  return JSON.parse(JSON.stringify(value));
}

function assertSafeValue(value: unknown, label: string, depth: number): void {
  if (depth > MAX_DEPTH) {
    throw new Error(`${label} exceeds the maximum nesting depth of ${MAX_DEPTH}.`);
  }
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return;
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) throw new Error(`${label} contains a non-finite number.`);
    return;
  }
  if (Array.isArray(value)) {
    for (const item of value) assertSafeValue(item, label, depth + 1);
    return;
  }
  if (!isRecord(value)) throw new Error(`${label} must contain only JSON values.`);
  for (const [key, member] of Object.entries(value)) {
    assertSafeKey(key, label);
    assertSafeValue(member, label, depth + 1);
  }
}

export function assertSafeKey(key: string, label: string): void {
  if (unsafeVariableKeys.has(key)) throw new Error(`${label} contains the unsafe key "${key}".`);
}

/** Gives the JSON text, if it is not too long to be kept. */
export function debugJson(value: unknown): string {
  const json = JSON.stringify(value);
  const bytes = Buffer.byteLength(json);
  if (bytes <= MAX_BYTES) return json;
  throw new Error(`Debug data is ${bytes} bytes; the encrypted local limit is ${MAX_BYTES} bytes.`);
}
