/*
 * Compares a parsed value with a JSON Schema or a sample value and returns the mismatches as texts
 * whose paths start at $. Each nested shape comes back to problems(), which decides anew whether
 * it is a schema or an example, so the two may be mixed. The depth is handed down and grows by one
 * with each nested shape. An empty list means that no mismatch was found.
 */
import { isLongNumber, isRecord, type JsonRecord } from '#shared/workflow/json-value';

const DEEPEST = 10;
const MOST_ITEMS = 100;

/**
 * What keeps a model's answer from having the shape that was asked for, as a JSON Schema or as an
 * example. What the model does not know is null: any field may be, unless a schema requires it.
 */
export function validateStructuredShape(value: unknown, schemaOrExample: unknown): string[] {
  return problems(value, schemaOrExample, '$', 0);
}

function problems(value: unknown, shape: unknown, path: string, depth: number): string[] {
  // A shape that is not an object asks for nothing, and neither does one nested more than ten
  // levels down. The limit also bounds the recursion.
  if (depth > DEEPEST || typeof shape !== 'object' || shape === null) return [];
  if (Array.isArray(shape)) return likeList(value, shape, path, depth);
  if (!isRecord(shape)) return [];
  return isSchema(shape)
    ? againstSchema(value, shape, path, depth)
    : likeRecord(value, shape, path, depth);
}

/**
 * Only these names mark a schema by its type: { type: 'integer' } is a schema, while { type:
 * 'invoice', total: 0 } is an example.
 */
const TYPES = ['null', 'boolean', 'object', 'array', 'number', 'integer', 'string'];

/** An example may have a field "type" of its own. */
const isSchema = ({ type, properties, required }: JsonRecord) =>
  namesOf(type).some((name) => TYPES.includes(name)) || Boolean(properties) || Boolean(required);

/** A schema may allow several types. */
const namesOf = (type: unknown): string[] => {
  // One name becomes a list of one. If any entry is not a text, there are no names at all, so an
  // object under "type" does not make an example look like a schema.
  const names: unknown[] = Array.isArray(type) ? type : [type];
  return names.every((name) => typeof name === 'string') ? names.map((name) => name.trim()) : [];
};

function againstSchema(value: unknown, schema: JsonRecord, path: string, depth: number): string[] {
  const types = namesOf(schema.type).filter(Boolean);
  const found: string[] = [];
  if (types.length > 0 && !types.some((type) => hasType(value, type))) {
    found.push(`${path} must be ${types.join(' or ')}`);
  }
  if (isRecord(value)) {
    const required: readonly unknown[] = Array.isArray(schema.required) ? schema.required : [];
    const missing = required.map(String).filter((key) => !Object.hasOwn(value, key));
    found.push(...missing.map((key) => `${path}.${key} is required`));
    const properties = isRecord(schema.properties) ? Object.entries(schema.properties) : [];
    for (const [key, property] of properties) {
      // An absent field is left to the check for required ones above. Null passes for an optional
      // field, but goes on to the type check for a required one: { id: null } gives "$.id must be
      // integer" when id is a required integer.
      if (!Object.hasOwn(value, key) || (value[key] === null && !required.includes(key))) continue;
      found.push(...problems(value[key], property, `${path}.${key}`, depth + 1));
    }
  }
  if (schema.items && Array.isArray(value)) {
    found.push(...eachItem(value, schema.items, path, depth));
  }
  return found;
}

const eachItem = (items: readonly unknown[], shape: unknown, path: string, depth: number) =>
  items
    .slice(0, MOST_ITEMS)
    .flatMap((item, index) => problems(item, shape, `${path}[${index}]`, depth + 1));

function hasType(value: unknown, type: string): boolean {
  switch (type) {
    case 'null':
      return value === null;
    case 'array':
      return Array.isArray(value);
    case 'object':
      return isRecord(value);
    // A number with too many digits is held as a text, such as '1234567890123456789', and still
    // has to count as a number.
    case 'integer':
      return Number.isInteger(value) || isLongNumber(value);
    case 'number':
      return Number.isFinite(value) || isLongNumber(value);
    default:
      return typeof value === type;
  }
}

function likeList(value: unknown, example: readonly unknown[], path: string, depth: number) {
  // Only the first item is compared, with the first item of the example. If either list is empty,
  // being a list is enough.
  if (!Array.isArray(value)) return [`${path} must be an array`];
  return example.length > 0 && value.length > 0
    ? likeField(value[0], example[0], `${path}[0]`, depth)
    : [];
}

function likeRecord(value: unknown, example: JsonRecord, path: string, depth: number): string[] {
  if (!isRecord(value)) return [`${path} must be an object`];
  return Object.entries(example).flatMap(([key, field]) =>
    Object.hasOwn(value, key)
      ? likeField(value[key], field, `${path}.${key}`, depth)
      : [`${path}.${key} is required`],
  );
}

function likeField(value: unknown, example: unknown, path: string, depth: number): string[] {
  // Null on either side fits. Without this, a null answer to an example field such as {} would be
  // reported as not being an object.
  if (value === null || example === null) return [];
  if (typeof example === 'object') return problems(value, example, path, depth + 1);
  return hasType(value, typeof example) ? [] : [`${path} must be ${typeof example}`];
}
