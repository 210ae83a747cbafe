import { z } from 'zod';

import { oneOf } from '#shared/one-of';
import {
  isLongNumber,
  isRecord,
  parseExactJson,
  parseJson,
  plainText,
} from '#shared/workflow/json-value';

/** The rules by which a step turns earlier data into named results, and the layout they rely on. */

export const DATA_MAPPING_MAX_RULES = 500;
export const DATA_MAPPING_MAX_SCHEMA_FIELDS = 2000;
const MAX_PATH_LENGTH = 500;
const MAX_INFERENCE_DEPTH = 20;

export const MAPPING_TARGET_TYPES = [
  'auto',
  'string',
  'number',
  'boolean',
  'object',
  'array',
] as const;
export type MappingTargetType = (typeof MAPPING_TARGET_TYPES)[number];

export interface MappingRule {
  readonly key: string;
  readonly value: string;
  readonly type: MappingTargetType;
  readonly required: boolean;
  readonly defaultValue?: unknown;
  /** A table rule builds rows from a list; every other rule gives one value. */
  readonly kind?: 'rows';
  readonly source?: string;
  readonly columns?: readonly string[];
}

/** The layout of some source data: "$" is the root, dots lead into objects, "[]" into lists. */
export const mappingSchemaSchema = z.object({
  version: z.literal(1),
  fields: z
    .array(
      z.object({
        path: z.string().trim().min(1).max(MAX_PATH_LENGTH),
        type: z.enum(['string', 'number', 'boolean', 'object', 'array', 'null']),
        required: z.boolean(),
      }),
    )
    .max(DATA_MAPPING_MAX_SCHEMA_FIELDS),
});
export type MappingSchema = z.infer<typeof mappingSchemaSchema>;
type MappingField = MappingSchema['fields'][number];

export interface MappingSchemaComparison {
  readonly compatible: boolean;
  readonly breaking: readonly string[];
  readonly changes: readonly string[];
}

/** The rules of a list, or of an object of target key to value template. Anything else has none. */
export function normalizeMappingRules(value: unknown): MappingRule[] {
  if (Array.isArray(value)) return value.map(normalizeRule);
  if (!isRecord(value)) return [];
  return Object.entries(value).map(([key, template]) => ({
    key,
    value: plainText(template),
    type: 'auto',
    required: false,
  }));
}

function normalizeRule(element: unknown): MappingRule {
  const rule = isRecord(element) ? element : {};
  return {
    key: plainText(rule.key),
    value: plainText(rule.value),
    type: oneOf(rule.type, MAPPING_TARGET_TYPES, 'auto'),
    required: rule.required === true,
    ...(Object.hasOwn(rule, 'defaultValue') && { defaultValue: rule.defaultValue }),
    ...(rule.kind === 'rows' && {
      kind: rule.kind,
      source: plainText(rule.source),
      columns: Array.isArray(rule.columns) ? rule.columns.map(plainText) : [],
    }),
  };
}

/** A pinned layout from an object or its JSON text; null when any part of it is wrong. */
export function normalizeMappingSchema(value: unknown): MappingSchema | null {
  const schema = typeof value === 'string' ? parseJson(value) : value;
  return mappingSchemaSchema.safeParse(schema).data ?? null;
}

/**
 * Describes a sample, so that the layout can be pinned as it is found. Of each list only the first
 * element counts, so long lists cost nothing. Numbers whose digits are kept as a text are still
 * numbers where the layout that is already pinned has some.
 */
export function inferMappingSchema(value: unknown, pinned?: MappingSchema | null): MappingSchema {
  const numbers = new Set(
    pinned?.fields.filter(({ type }) => type === 'number').map(({ path }) => path),
  );
  const fields = new Map<string, MappingField>();

  function visit(value: unknown, path: string, depth: number): void {
    const name = path.trim() || '$';
    if (fields.has(name) || name.length > MAX_PATH_LENGTH) return;
    if (depth > MAX_INFERENCE_DEPTH || fields.size >= DATA_MAPPING_MAX_SCHEMA_FIELDS) return;
    const type = numbers.has(name) && isLongNumber(value) ? 'number' : kindOf(value);
    fields.set(name, { path: name, type, required: true });
    if (Array.isArray(value)) {
      if (value.length > 0) visit(value[0], `${path || '$'}[]`, depth + 1);
    } else if (isRecord(value)) {
      for (const [key, field] of Object.entries(value)) {
        visit(field, path ? `${path}.${key}` : key, depth + 1);
      }
    }
  }

  visit(value, '', 0);
  const sorted = [...fields.values()].sort((a, b) => a.path.localeCompare(b.path));
  return { version: 1, fields: sorted };
}

/** What changed in the source data since its layout was pinned. */
export function compareMappingSchemas(
  expected: MappingSchema | null | undefined,
  actual: MappingSchema,
): MappingSchemaComparison {
  if (!expected) return { compatible: true, breaking: [], changes: [] };
  const found = new Map(actual.fields.map((field) => [field.path, field.type]));
  const known = new Set(expected.fields.map((field) => field.path));
  const breaking = expected.fields.flatMap(({ path, type, required }) => {
    const actualType = found.get(path);
    if (!actualType) return required ? [`Required source field "${path}" is missing.`] : [];
    return type === 'null' || type === actualType
      ? []
      : [`Source field "${path}" changed type from ${type} to ${actualType}.`];
  });
  const changes = actual.fields
    .filter(({ path }) => !known.has(path))
    .map(({ path }) => `Source field "${path}" was added.`);
  return { compatible: breaking.length === 0, breaking, changes };
}

/** The value as the target's type. Throws a sentence that says what was expected. */
export function convertMappingValue(value: unknown, type: MappingTargetType): unknown {
  switch (type) {
    case 'auto':
      return value;
    case 'string':
      return typeof value === 'object' && value !== null ? JSON.stringify(value) : plainText(value);
    case 'number':
      return toNumber(value);
    case 'boolean':
      return toBoolean(value);
    case 'object':
      return structured(value, isRecord, 'Expected an object.');
    case 'array':
      return structured(value, Array.isArray, 'Expected an array.');
  }
}

function toNumber(value: unknown): number | string {
  const text = plainText(value).trim();
  // A long id would become that of another record.
  if (isLongNumber(text)) return text;
  const number = Number(typeof value === 'boolean' ? value : text);
  if (!text || !Number.isFinite(number)) throw new Error('Expected a number.');
  return number;
}

function toBoolean(value: unknown): boolean {
  const text = plainText(value).trim().toLowerCase();
  if (['true', '1', 'yes'].includes(text)) return true;
  if (['false', '0', 'no'].includes(text)) return false;
  throw new Error('Expected a boolean.');
}

function structured(
  value: unknown,
  fits: (value: unknown) => boolean,
  expectation: string,
): unknown {
  if (fits(value)) return value;
  const parsed = parseExactJson(plainText(value));
  if (parsed === undefined) throw new Error('Expected valid JSON.');
  if (!fits(parsed)) throw new Error(expectation);
  return parsed;
}

function kindOf(value: unknown): MappingField['type'] {
  if (value == null) return 'null';
  if (Array.isArray(value)) return 'array';
  const type = typeof value;
  return type === 'object' || type === 'number' || type === 'boolean' ? type : 'string';
}
